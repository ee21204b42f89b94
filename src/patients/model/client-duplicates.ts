import { groupBy } from '@/lib/group-by.ts';
import { foldSearchText } from '@/lib/search-text.ts';
import { onlyDigits } from '@/lib/tax-numbers.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { isAnonymizedClient } from './anonymized-client.ts';
import { type Client, clientDuplicateKey, hasClientName, isNonEmptyId } from './client.ts';

/** Every load and every save asks about five thousand clients: only namesakes are compared any closer. */
const foldedNames = new WeakMap<Client, string>();

/**
 * The clients in groups, each one person or company. Whoever might be somebody else stays alone: joining two
 * people would hand the animals and bills of one to the other. The user can still join them by hand.
 */
export function groupSameClients(clients: readonly Client[]): Client[][] {
  const known = clients.filter(isRecognisable);
  const unknown = clients.filter((client) => !isRecognisable(client));
  const groups = [...groupBy(known, foldedNameOf).values()]
    .flatMap((namesakes) =>
      namesakes.length > 1 ? [...groupBy(namesakes, clientDuplicateKey).values()] : [namesakes],
    )
    .flatMap(separateNamesakes);
  return [...groups, ...unknown.map((client) => [client])];
}

/** The client that a new one was entered for a second time, if any. */
export function findSameClient(clients: readonly Client[], entered: Client): Client | undefined {
  const name = foldedNameOf(entered);
  const namesakes = clients.filter(
    (client) => foldedNameOf(client) === name && client.id !== entered.id && isNonEmptyId(client.id),
  );
  const group = groupSameClients([entered, ...namesakes]).find((members) => members.includes(entered));
  return group?.find((client) => client !== entered);
}

function isRecognisable(client: Client): boolean {
  return hasClientName(client) && !isAnonymizedClient(client);
}

/** Without document and e-mail, two people of the same name and city are told apart by their phones, or else their streets. */
function separateNamesakes(group: Client[]): Client[][] {
  const [first] = group;
  if (!first || group.length === 1 || isNonBlankText(first.document) || isNonBlankText(first.email)) {
    return [group];
  }
  return separateBy(group, [({ phone }) => onlyDigits(phone), ({ street }) => foldSearchText(street)]);
}

function separateBy(group: Client[], [trait, ...others]: ((client: Client) => string)[]): Client[][] {
  if (!trait) return [group];
  const byTrait = groupBy(group, trait);
  const unknown = byTrait.get('') ?? [];
  byTrait.delete('');
  // Which of several the ones without it are, nobody knows.
  if (byTrait.size > 1) return [...byTrait.values(), ...unknown.map((client) => [client])];
  return unknown.length === 0 ? [group] : separateBy(group, others);
}

function foldedNameOf(client: Client): string {
  const folded = foldedNames.get(client) ?? foldSearchText(client.name);
  foldedNames.set(client, folded);
  return folded;
}
