import { joinTexts, keepEveryEntry, listCrossedTexts, type RecordParts } from '@/sync/model/record-parts.ts';
import { stampJoinedPart } from '@/sync/model/version-stamps.ts';
import type { ReproductionFicha } from './reproduction.ts';

/** What two vets can write about one mare without getting in each other's way. */
export const FICHA_PARTS: RecordParts = {
  entries: ['coberturas', 'exames', 'protocolosHormonais'],
  lines: ['coberturas', 'exames', 'protocolosHormonais'],
  texts: ['observacoes'],
  together: [
    ['dataOvulacao', 'dataPrevistaParto'],
    ['animalId', 'animalNome'],
    ['proprietarioId', 'proprietarioNome'],
  ],
};

interface FichaVersions {
  own: ReproductionFicha;
  servers: ReproductionFicha;
}

export function keepWhatWasRecorded(merged: ReproductionFicha, versions: FichaVersions): ReproductionFicha {
  const { own } = versions;
  return {
    ...joinFoalings(merged, versions),
    ...(own.parto && !merged.parto && { parto: own.parto, status: own.status }),
    coberturas: keepEveryEntry(merged.coberturas, own.coberturas),
    exames: keepEveryEntry(merged.exames, own.exames),
    protocolosHormonais: keepEveryEntry(merged.protocolosHormonais, own.protocolosHormonais),
  };
}

/** Two people recorded the birth of one foal: each may have seen another trouble. */
function joinFoalings(merged: ReproductionFicha, { own, servers }: FichaVersions): ReproductionFicha {
  const { parto, fieldHlc = {} } = merged;
  const isCrossed = listCrossedTexts(own, servers, { ...FICHA_PARTS, texts: ['parto'] }).length > 0;
  if (!isCrossed || !parto || !own.parto || !servers.parto) return merged;
  const intercorrencias = joinTexts(own.parto.intercorrencias, servers.parto.intercorrencias);
  return {
    ...merged,
    parto: { ...parto, intercorrencias },
    fieldHlc: stampJoinedPart(fieldHlc, 'parto'),
  };
}
