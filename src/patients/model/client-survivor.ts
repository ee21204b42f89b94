import { isNonBlankText } from '@/lib/values.ts';
import { type Client, isNonEmptyId } from './client.ts';

const CONTACT_FIELDS = ['phone', 'email', 'city', 'street', 'stateCode'] as const;
const TELLING_FIELDS = ['name', 'tradeName', 'document', ...CONTACT_FIELDS, 'notes'] as const;

const byId = new Intl.Collator('pt-BR', { sensitivity: 'base' });

/**
 * Which of several entries of one client stays: the one with the most linked records, since these have to be
 * moved and sent; then the most complete, then the last changed. All devices must come to the same answer.
 */
export function pickCanonicalClient(
  members: readonly [Client, ...Client[]],
  linkCounts: ReadonlyMap<string, number>,
): Client {
  const linksOf = ({ id }: Client) => (isNonEmptyId(id) ? (linkCounts.get(id) ?? 0) : -1);
  const [first, ...others] = members;
  return others.reduce((best, client) => {
    const difference =
      linksOf(client) - linksOf(best) ||
      countFilledClientFields(client) - countFilledClientFields(best) ||
      parseTimestampMs(client.updatedAt) - parseTimestampMs(best.updatedAt) ||
      parseTimestampMs(client.createdAt) - parseTimestampMs(best.createdAt) ||
      byId.compare(best.id, client.id);
    return difference > 0 ? client : best;
  }, first);
}

function countFilledClientFields(client: Client): number {
  return TELLING_FIELDS.filter((field) => isNonBlankText(client[field])).length;
}

/** 0 for a time that can't be read. */
function parseTimestampMs(time: string): number {
  return Date.parse(time) || 0;
}
