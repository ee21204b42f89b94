/*
 * Rewrites the stored encounters in one pass: the status 'draft' becomes 'quote', and the billing
 * fields are filled around what is already there. The entries of attachments go through
 * readOldAttachment one by one. A single timestamp, taken before the pass, marks the whole run.
 */
import { asPlainObject, isNonBlankText, isPlainObject, type PlainObject } from '@/lib/values.ts';
import { listOr, numberOr, textOr } from './stored-values.ts';
import type { UpgradeTransaction } from './transaction.ts';

/** Version 4: drafts became quotes; discount, distance and attachments became part of an encounter. */
export async function addEncounterBillingFields(transaction: UpgradeTransaction): Promise<void> {
  const now = new Date().toISOString();
  await transaction.table('encounters').rewrite((encounter) => ({
    ...encounter,
    status: encounter.status === 'draft' ? 'quote' : encounter.status,
    encounterNumber: encounter.encounterNumber || '',
    encounterDate: encounter.encounterDate || textOr(encounter.openedAt, now),
    vitalSigns: asPlainObject(encounter.vitalSigns),
    discountAmount: numberOr(encounter.discountAmount, 0),
    discountType: encounter.discountType || 'value',
    kmRidden: numberOr(encounter.kmRidden, 0),
    isBatchClose: encounter.isBatchClose === true,
    attachments: listOr(encounter.attachments).map(readOldAttachment),
    schemaVersion: 2,
    updatedAt: now,
  }));
}

function readOldAttachment(stored: unknown): unknown {
  if (!isPlainObject(stored)) return stored;
  const attachment: PlainObject = { ...stored };
  for (const field of ['content', 'localBlobKey', 'storageKey', 'publicUrl']) {
    if (typeof attachment[field] !== 'string') delete attachment[field];
  }
  // This must come after the loop: a storageKey that was not text has been deleted by now, so only
  // an attachment with a usable key counts as uploaded. A status that is already text stays.
  if (isNonBlankText(attachment['storageKey']) && typeof attachment['uploadStatus'] !== 'string') {
    attachment['uploadStatus'] = 'uploaded';
  }
  return attachment;
}
