/*
 * Fills the derived fields of clients, charges and users, one table after the other, so that older
 * rows can be found through the indexes. All three share writeTimes, which also completes their
 * timestamps.
 */
import { onlyDigits } from '@/lib/tax-numbers.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { normalizeBoolean, normalizeClientSearch } from '../old-rows.ts';
import { localeNumberOr, textOr } from './stored-values.ts';
import type { UpgradeTransaction } from './transaction.ts';

/** Version 11: fills the fields that the new indexes of clients, charges and users read. */
export async function fillIndexFields(transaction: UpgradeTransaction): Promise<void> {
  const now = new Date().toISOString();

  await transaction.table('clients').rewrite((stored) => {
    const documentDigits = onlyDigits(textOr(stored.documentDigits ?? stored.document));
    // The digits are added before the search text is made, because normalizeClientSearch is given
    // the completed client.
    const client = { ...stored, documentDigits };
    return {
      ...client,
      normalizedSearch: normalizeClientSearch(client),
      ...writeTimes(client, now),
      schemaVersion: localeNumberOr(client.schemaVersion, 1),
    };
  });

  await transaction.table('charges').rewrite((charge) => ({
    ...charge,
    dueAt: charge.dueAt ?? null,
    ...writeTimes(charge, now),
  }));

  await transaction.table('users').rewrite((user) => {
    const isActive = normalizeBoolean(user.isActive, true);
    // IndexedDB cannot use a boolean as a key, so the index needs the flag as 1 or 0.
    return { ...user, isActive, isActiveKey: isActive ? 1 : 0, ...writeTimes(user, now) };
  });
}

function writeTimes(record: { updatedAt?: unknown; createdAt?: unknown }, now: string) {
  const updatedAt = isNonBlankText(record.updatedAt) ? record.updatedAt : now;
  // A record without either time gets the same moment for both; one with only updatedAt takes that
  // as its createdAt.
  return { updatedAt, createdAt: isNonBlankText(record.createdAt) ? record.createdAt : updatedAt };
}
