import { groupBy } from '@/lib/group-by.ts';
import { foldSearchText } from '@/lib/search-text.ts';
import { compareAlphaNumeric } from '@/lib/sorting.ts';
import { type Client, normalizeClient } from '@/patients/model/client.ts';
import { normalizeClientSearch } from '../old-rows.ts';

/** Of two names used equally often, the one from the source with the higher rank is taken. */
const SOURCE_RANKS = { encounters: 3, animals: 2, charges: 1 } as const;

/** A record that names a client. */
export interface ClientReference {
  readonly clientId: string;
  readonly clientName: string;
  readonly source: keyof typeof SOURCE_RANKS;
  readonly sourceId: string;
}

/** Where the rebuilt client comes from. */
export interface ClientOrigin {
  readonly sourceTables: string[];
  readonly sourceEntityIds: { table: string; id: string }[];
}

export function describeOrigin(references: readonly ClientReference[]): ClientOrigin {
  return {
    sourceTables: [...new Set(references.map(({ source }) => source))],
    sourceEntityIds: references.map(({ source, sourceId }) => ({ table: source, id: sourceId })),
  };
}

export function rebuildClient(id: string, name: string, origin: ClientOrigin, now: string): Client {
  return normalizeClient({
    id,
    name,
    // Nobody said that this person can be reached there.
    whatsapp: false,
    notes:
      'Cadastro reconstruído automaticamente a partir de vínculo histórico de atendimento/animal/financeiro. Revisar dados cadastrais.',
    normalizedSearch: normalizeClientSearch({ name }),
    raw: { source: 'missing-client-reference-repair', ...origin },
    createdAt: now,
    updatedAt: now,
  });
}

/** The name that most records use, as the first of them writes it; empty when none can be read. */
export function chooseBackfillClientName(references: readonly ClientReference[]): string {
  const spellings = groupBy(references, ({ clientName }) => foldSearchText(clientName));
  spellings.delete('');
  const [chosen] = [...spellings.values()]
    .map((group) => ({
      name: group[0]?.clientName ?? '',
      count: group.length,
      rank: Math.max(...group.map(({ source }) => SOURCE_RANKS[source])),
    }))
    .sort((a, b) => b.count - a.count || b.rank - a.rank || compareAlphaNumeric(a.name, b.name));
  return chosen?.name ?? '';
}
