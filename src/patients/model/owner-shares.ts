import { foldSearchText } from '@/lib/search-text.ts';
import { isNonBlankText, roundTo } from '@/lib/values.ts';
import type { Animal, OwnerShare } from './animal.ts';
import { validateOwnerSplit } from './owner-split.ts';

/** Who pays for the animal, and how much of it: never empty. A flawed split falls to the main owner alone. */
export function resolveOwnerShares({
  ownerShares = [],
  clientId,
  clientName,
}: Pick<Animal, 'ownerShares' | 'clientId' | 'clientName'>): OwnerShare[] {
  const shares = ownerShares.filter((share) => isNonBlankText(share.clientId) && share.percent > 0);
  return validateOwnerSplit(shares).valid ? shares : [{ clientId, clientName, percent: 100 }];
}

interface Owner {
  readonly id: string;
  readonly name: string;
}

/** Whether the client is the main owner or shares the bills. */
export function isOwnedBy(
  { clientId, ownerShares = [] }: Pick<Animal, 'clientId' | 'ownerShares'>,
  id: string,
): boolean {
  return clientId === id || ownerShares.some((share) => share.clientId === id);
}

/** Sold since, or entered for the wrong one. Of an animal without an owner nobody can tell. */
export function isOfAnotherClient(animal: Pick<Animal, 'clientId' | 'ownerShares'>, id: string): boolean {
  return isNonBlankText(animal.clientId) && !isOwnedBy(animal, id);
}

/** Whether the animal still calls this owner by another name. */
export function isOwnerMisnamed(
  { clientId, clientName, ownerShares = [] }: Animal,
  { id, name }: Owner,
): boolean {
  return [{ clientId, clientName }, ...ownerShares].some(
    (owner) => owner.clientId === id && owner.clientName !== name,
  );
}

/** The animal once its former owner is another client, or goes by another name. */
export function withOwner(animal: Animal, formerId: string, owner: Owner): Animal {
  const { ownerShares, ...rest } = animal;
  const shares = joinShares((ownerShares ?? []).map((share) => passOn(share, formerId, owner)));
  const passed = {
    ...rest,
    ...(animal.clientId === formerId && { clientId: owner.id, clientName: owner.name }),
    // One owner left is no split.
    ...(shares.length > 1 && { ownerShares: shares }),
  };
  return { ...passed, normalizedSearch: animalSearchText(passed) };
}

export function animalSearchText(
  animal: Pick<Animal, 'name' | 'clientName' | 'species' | 'breed' | 'coat' | 'microchip' | 'passport'>,
): string {
  const { name, clientName, species, breed, coat, microchip, passport } = animal;
  return foldSearchText([name, clientName, species, breed, coat, microchip, passport].join(' '));
}

function passOn(share: OwnerShare, formerId: string, { id, name }: Owner): OwnerShare {
  return share.clientId === formerId ? { ...share, clientId: id, clientName: name } : share;
}

/** A client who already had a share now has both. */
function joinShares(shares: readonly OwnerShare[]): OwnerShare[] {
  const joined = new Map<string, OwnerShare>();
  for (const share of shares) {
    const held = joined.get(share.clientId);
    const percent = held ? roundTo(held.percent + share.percent, 4) : share.percent;
    joined.set(share.clientId, { ...share, percent });
  }
  return [...joined.values()];
}
