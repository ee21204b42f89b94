import type { RecordParts } from '@/sync/model/record-parts.ts';

/** What two vets can write about one mare without getting in each other's way. */
export const FICHA_PARTS: RecordParts = {
  entries: ['coberturas', 'exames', 'protocolosHormonais'],
  texts: ['observacoes'],
  together: [
    ['dataOvulacao', 'dataPrevistaParto'],
    ['animalId', 'animalNome'],
    ['proprietarioId', 'proprietarioNome'],
  ],
};
