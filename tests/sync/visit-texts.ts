import { normalizeEncounter } from '@/encounters/domain/model/encounter.ts';
import type { PlainObject } from '@/lib/values.ts';
import type { WrittenField } from './installation/work.ts';

/** The fields of a visit into which the people of the stories write. */
export function readTexts(visit: PlainObject): WrittenField[] {
  const { locationNote, clinicalRecord } = normalizeEncounter(visit);
  return [
    { field: 'locationNote', text: locationNote ?? '' },
    { field: 'anamnesis', text: clinicalRecord.anamnesis },
  ];
}

/** What several people find in the same horse. The later of two findings stands, but an empty one replaces none. */
export const SIGNS = ['pulso', 'mucosas', 'motility'] as const;

export function readSigns(visit: PlainObject): WrittenField[] {
  const signs = normalizeEncounter(visit).vitalSigns['estrela'];
  return SIGNS.map((sign) => ({ field: `${sign} of Estrela`, text: signs?.[sign] ?? '' }));
}

/** All else that a visit says, in an order that doesn't depend on its writer. */
export function listWithoutTexts(visit: PlainObject): string {
  const {
    locationNote: _note,
    clinicalRecord: _record,
    updatedAt: _time,
    fieldHlc: _stamps,
    ...rest
  } = visit;
  const files = normalizeEncounter(visit).attachments.map(({ id }) => id);
  const fields = Object.entries({ ...rest, attachments: files }).filter(([, value]) => value !== undefined);
  return JSON.stringify(fields.sort(([a], [b]) => (a < b ? -1 : 1)));
}
