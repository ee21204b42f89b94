import { keepEveryEntry, type RecordParts } from '@/sync/model/record-parts.ts';
import type { ReproductionFicha } from './reproduction.ts';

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

export function keepWhatWasRecorded(
  merged: ReproductionFicha,
  { own }: { own: ReproductionFicha },
): ReproductionFicha {
  return {
    ...merged,
    ...(own.parto && !merged.parto && { parto: own.parto, status: own.status }),
    coberturas: keepEveryEntry(merged.coberturas, own.coberturas),
    exames: keepEveryEntry(merged.exames, own.exames),
    protocolosHormonais: keepEveryEntry(merged.protocolosHormonais, own.protocolosHormonais),
  };
}
