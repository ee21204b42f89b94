/*
 * Rewrites the stored encounters with a list of tags and passes the vital signs of each animal
 * through withNewSigns. Vital signs that are no plain object stay untouched, as do single entries
 * of that kind.
 */
import { isPlainObject } from '@/lib/values.ts';
import { listOr } from './stored-values.ts';
import type { UpgradeTransaction } from './transaction.ts';

/** Version 7: tags, and three more vital signs per animal. */
export async function addEncounterTags(transaction: UpgradeTransaction): Promise<void> {
  const now = new Date().toISOString();
  await transaction.table('encounters').rewrite((encounter) => ({
    ...encounter,
    tags: listOr(encounter.tags),
    vitalSigns: isPlainObject(encounter.vitalSigns)
      ? Object.fromEntries(
          Object.entries(encounter.vitalSigns).map(([animalId, signs]) => [animalId, withNewSigns(signs)]),
        )
      : encounter.vitalSigns,
    updatedAt: now,
  }));
}

function withNewSigns(signs: unknown): unknown {
  if (!isPlainObject(signs)) return signs;
  // Text already stored is kept; a missing or non-text sign becomes an empty string.
  const textOrEmpty = (field: string) => (typeof signs[field] === 'string' ? signs[field] : '');
  return {
    ...signs,
    pulso: textOrEmpty('pulso'),
    abdome: textOrEmpty('abdome'),
    weightVariation: textOrEmpty('weightVariation'),
  };
}
