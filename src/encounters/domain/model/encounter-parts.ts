import type { RecordParts } from '@/sync/model/record-parts.ts';

/** What a change of status writes. */
export const FIELDS_OF_STATUS = [
  'status',
  'completedAt',
  'cancelledAt',
  'financialSnapshot',
  'isBatchClose',
  'batchCloseGroupId',
  'raw',
] as const;

/** What two people can change in one visit without getting in each other's way. */
export const ENCOUNTER_PARTS: RecordParts = {
  entries: ['clinicalRecord', 'vitalSigns', 'attachments', 'animalIds', 'replacedAnimals', 'tags'],
  texts: ['clinicalRecord', 'locationNote'],
  together: [['animalIds', 'animalNames'], ['discountAmount', 'discountType'], FIELDS_OF_STATUS],
};
