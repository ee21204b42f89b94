import { onlyDigits } from '@/lib/tax-numbers.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { isAnonymizedClient } from './anonymized-client.ts';
import { type Client, clientDuplicateKey, hasClientName, isNonEmptyId } from './client.ts';
import { groupRecords } from './group-records.ts';

/** Folding the texts of five thousand clients takes long enough to be felt, and every save asks again. */
const preparedKeys = new WeakMap<Client, string>();

/**
 * The clients in groups, each one person or company. Whoever might be somebody else stays alone: joining two
 * people would hand the animals and bills of one to the other. The user can still join them by hand.
 */
export function groupSameClients(clients: readonly Client[]): Client[][] {
  const known = clients.filter(isRecognisable);
  const unknown = clients.filter((client) => !isRecognisable(client));
  const groups = [...groupRecords(known, preparedKeyOf).values()];
  return [...groups.flatMap(separateNamesakes), ...unknown.map((client) => [client])];
}

/** The client that a new one was entered for a second time, if any. */
export function findSameClient(clients: readonly Client[], entered: Client): Client | undefined {
  const alike = clients.filter(
    (client) =>
      client.id !== entered.id && isNonEmptyId(client.id) && preparedKeyOf(client) === preparedKeyOf(entered),
  );
  const group = groupSameClients([entered, ...alike]).find((members) => members.includes(entered));
  return group?.find((client) => client !== entered);
}

function isRecognisable(client: Client): boolean {
  return hasClientName(client) && !isAnonymizedClient(client);
}

/** Without document and e-mail only the phone tells two people of the same name and city apart. */
function separateNamesakes(group: Client[]): Client[][] {
  const [first] = group;
  if (!first || group.length === 1 || isNonBlankText(first.document) || isNonBlankText(first.email)) {
    return [group];
  }
  const byPhone = groupRecords(group, ({ phone }) => onlyDigits(phone));
  const withoutPhone = byPhone.get('') ?? [];
  byPhone.delete('');
  if (byPhone.size <= 1) return [group];
  // Which of them the ones without a phone are, nobody knows.
  return [...byPhone.values(), ...withoutPhone.map((client) => [client])];
}

function preparedKeyOf(client: Client): string {
  const prepared = preparedKeys.get(client) ?? clientDuplicateKey(client);
  preparedKeys.set(client, prepared);
  return prepared;
}
