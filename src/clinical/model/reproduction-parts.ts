/*
 * Settles what a merge of two copies of one ficha leaves open. `FICHA_PARTS` tells the sync code
 * which fields merge by entry, by text or together, and `keepWhatWasRecorded` then works on the
 * merged result. It joins texts written on both sides, puts back the births and list entries that
 * only the own copy holds, and last works out status and dates again. Each step returns a ficha
 * and passes its `fieldHlc` stamps on to the next.
 */
import { compareCodeUnits } from '@/lib/sorting.ts';
import { isOneOf } from '@/lib/values.ts';
import {
  joinTexts,
  keepEveryEntry,
  listCrossedTexts,
  type RecordParts,
  readPart,
} from '@/sync/model/record-parts.ts';
import { hasSeenAllOf, stampJoinedPart } from '@/sync/model/version-stamps.ts';
import type { ReproductionFicha } from './reproduction.ts';
import {
  countFromCovers,
  findAttempt,
  isRegisteredInFoal,
  lastFinding,
  NOT_IN_FOAL,
} from './reproduction-forms.ts';

/**
 * Also passed as the `texts` when `joinNotes` looks for crossed notes, and the source of the list
 * names that its `join` accepts.
 */
const LISTS = ['coberturas', 'exames', 'protocolosHormonais'] as const;

/** What two vets can write about one mare without getting in each other's way. */
export const FICHA_PARTS: RecordParts = {
  // One weighs the foal while another names it.
  entries: [...LISTS, 'parto'],
  lines: LISTS,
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
  // The joins run one inside the other because both add to `fieldHlc`: the notes must start from
  // the stamps that the foaling left.
  const joined = joinNotes(joinFoalings(merged, versions), versions);
  // A birth missing from the merged ficha comes back together with the own status, so that the two
  // still agree.
  const recorded = {
    ...joined,
    ...(own.parto && !merged.parto && { parto: own.parto, status: own.status }),
    coberturas: keepEveryEntry(joined.coberturas, own.coberturas),
    exames: keepEveryEntry(joined.exames, own.exames),
    protocolosHormonais: keepEveryEntry(joined.protocolosHormonais, own.protocolosHormonais),
  };
  // Last, because the finding and the covers are read from the lists, which must have their
  // entries back by now.
  return joinFindings(recorded, versions);
}

/** Found in foal in the stable while the office entered the cover of last month, a mare is in foal. */
function joinFindings(merged: ReproductionFicha, { own, servers }: FichaVersions): ReproductionFicha {
  // When one side already knew everything of the other, nothing was entered in parallel and the
  // merged status and dates stand.
  if (hasSeenAllOf(own, servers) || hasSeenAllOf(servers, own)) return merged;
  const season = readSeason(merged, [own, servers]);
  // Only what the new reading really changes gets a new stamp; stamping the rest would make
  // untouched fields look edited.
  const changed = Object.entries(season).filter(([part, value]) => readPart(merged, part) !== value);
  const fieldHlc = changed.reduce((stamps, [part]) => stampJoinedPart(stamps, part), merged.fieldHlc ?? {});
  return { ...merged, ...season, fieldHlc };
}

/** What all that was entered says about the mare. A status that somebody chose stands until something else is found. */
function readSeason(merged: ReproductionFicha, versions: readonly ReproductionFicha[]) {
  const last = lastFinding(merged);
  // A status counts as chosen when it differs from what that version's own last finding gives, or
  // from "vazia" without findings. "gestante" over a last finding of "coberta" is chosen, for
  // example. Of two chosen ones the later stamp wins; with none, `merged` stands in.
  const [chosen = merged] = versions
    .filter((version) => version.status !== (lastFinding(version)?.status ?? 'vazia'))
    .sort((a, b) => compareCodeUnits(chosenAt(b), chosenAt(a)));
  // Both are needed: the chooser's copy lacks the part, and its stamp is later than the choice. A
  // part without a stamp compares as '' and so is never later.
  const isEnteredSince = (part: string) =>
    !readPart(chosen, part) && (merged.fieldHlc?.[part] ?? '') > chosenAt(chosen);
  const isFound = last && (chosen === merged || isEnteredSince(last.part));
  // A cover that the chosen version already counts as in foal is no news, so it can't turn her
  // status back to "coberta".
  const isOfBefore = last?.status === 'coberta' && isRegisteredInFoal(chosen, last);
  const status = isFound && !isOfBefore ? last.status : chosen.status;
  // Without a cover, its dates came from elsewhere.
  if (merged.coberturas.length === 0) return { status };
  const attempts = versions.map(findAttempt).sort(compareCodeUnits);
  // After a choice that says she isn't in foal, a cover entered since begins a new attempt, and
  // the dates count from it. Otherwise they count from the last attempt of the two versions.
  const next = isOneOf(NOT_IN_FOAL, chosen.status)
    ? merged.coberturas.find(({ id }) => isEnteredSince(`coberturas.${id}`))
    : undefined;
  return { status, ...countFromCovers(merged, next?.dataCobertura ?? attempts.at(-1) ?? '') };
}

function chosenAt({ fieldHlc }: ReproductionFicha): string {
  return fieldHlc?.['status'] ?? '';
}

/** Two people wrote something into one cover, scan or protocol. */
function joinNotes(merged: ReproductionFicha, { own, servers }: FichaVersions): ReproductionFicha {
  const crossed = listCrossedTexts(own, servers, { ...FICHA_PARTS, texts: LISTS });
  if (crossed.length === 0) return merged;
  // Shared by the three `join` calls below, each of which adds its stamps; it may be read only
  // after the last of them.
  let fieldHlc = merged.fieldHlc ?? {};
  function join<Entry extends { id: string }>(
    list: (typeof LISTS)[number],
    note: keyof Entry & string,
    [entries, ...versions]: readonly [readonly Entry[], ...(readonly Entry[])[]],
  ): Entry[] {
    return entries.map((entry) => {
      const part = `${list}.${entry.id}.${note}`;
      if (!crossed.includes(part)) return entry;
      fieldHlc = stampJoinedPart(fieldHlc, part);
      // The merged entry is left out, since it already holds one of the two texts. `reduce` has no
      // starting value, so a crossed part needs its entry in at least one version.
      const written = versions.flat().filter(({ id }) => id === entry.id);
      return { ...entry, [note]: written.map((version) => String(version[note])).reduce(joinTexts) };
    });
  }
  // `join` relies on this order: the first list is the one rebuilt, the others only supply texts,
  // the own one first.
  const inAll = <Name extends keyof ReproductionFicha>(name: Name) =>
    [merged[name], own[name], servers[name]] as const;
  const coberturas = join('coberturas', 'observacoes', inAll('coberturas'));
  const exames = join('exames', 'observacoes', inAll('exames'));
  const protocolosHormonais = join('protocolosHormonais', 'resultado', inAll('protocolosHormonais'));
  return { ...merged, coberturas, exames, protocolosHormonais, fieldHlc };
}

const TROUBLES = 'parto.intercorrencias';

/** Two people recorded the birth of one foal: each may have seen another trouble. */
function joinFoalings(merged: ReproductionFicha, { own, servers }: FichaVersions): ReproductionFicha {
  const { parto, fieldHlc = {} } = merged;
  const crossed = listCrossedTexts(own, servers, { ...FICHA_PARTS, texts: ['parto'] });
  // Both births must exist and their troubles must cross; the other fields of the birth stay as
  // merged.
  if (!crossed.includes(TROUBLES) || !parto || !own.parto || !servers.parto) return merged;
  const intercorrencias = joinTexts(own.parto.intercorrencias, servers.parto.intercorrencias);
  return {
    ...merged,
    parto: { ...parto, intercorrencias },
    fieldHlc: stampJoinedPart(fieldHlc, TROUBLES),
  };
}
