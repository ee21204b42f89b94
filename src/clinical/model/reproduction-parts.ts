import { joinTexts, keepEveryEntry, listCrossedTexts, type RecordParts } from '@/sync/model/record-parts.ts';
import { stampJoinedPart } from '@/sync/model/version-stamps.ts';
import type { ReproductionFicha } from './reproduction.ts';
import { lastFinding } from './reproduction-forms.ts';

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
  const joined = joinNotes(joinFoalings(merged, versions), versions);
  const recorded = {
    ...joined,
    ...(own.parto && !merged.parto && { parto: own.parto, status: own.status }),
    coberturas: keepEveryEntry(joined.coberturas, own.coberturas),
    exames: keepEveryEntry(joined.exames, own.exames),
    protocolosHormonais: keepEveryEntry(joined.protocolosHormonais, own.protocolosHormonais),
  };
  return joinFindings(recorded, versions);
}

/** Found in foal in the stable while the office entered the cover of last month, a mare is in foal. */
function joinFindings(merged: ReproductionFicha, { own, servers }: FichaVersions): ReproductionFicha {
  const status = lastFinding(merged)?.status;
  // A status that somebody chose stands.
  const isFound = [own, servers].every((version) => version.status === lastFinding(version)?.status);
  if (!status || !isFound || status === merged.status) return merged;
  return { ...merged, status, fieldHlc: stampJoinedPart(merged.fieldHlc ?? {}, 'status') };
}

/** Two people wrote something into one cover, scan or protocol. */
function joinNotes(merged: ReproductionFicha, { own, servers }: FichaVersions): ReproductionFicha {
  const crossed = listCrossedTexts(own, servers, { ...FICHA_PARTS, texts: FICHA_PARTS.entries });
  if (crossed.length === 0) return merged;
  let fieldHlc = merged.fieldHlc ?? {};
  function join<Entry extends { id: string }>(
    list: 'coberturas' | 'exames' | 'protocolosHormonais',
    note: keyof Entry & string,
    [entries, ...versions]: readonly [readonly Entry[], ...(readonly Entry[])[]],
  ): Entry[] {
    return entries.map((entry) => {
      const part = `${list}.${entry.id}.${note}`;
      if (!crossed.includes(part)) return entry;
      fieldHlc = stampJoinedPart(fieldHlc, part);
      const written = versions.flat().filter(({ id }) => id === entry.id);
      return { ...entry, [note]: written.map((version) => String(version[note])).reduce(joinTexts) };
    });
  }
  const inAll = <Name extends keyof ReproductionFicha>(name: Name) =>
    [merged[name], own[name], servers[name]] as const;
  const coberturas = join('coberturas', 'observacoes', inAll('coberturas'));
  const exames = join('exames', 'observacoes', inAll('exames'));
  const protocolosHormonais = join('protocolosHormonais', 'resultado', inAll('protocolosHormonais'));
  return { ...merged, coberturas, exames, protocolosHormonais, fieldHlc };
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
