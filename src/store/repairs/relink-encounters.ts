/*
 * Points encounters from superseded closings and charges to their successors. The duplicate groups
 * are flattened into one map from old id to new, which serves both kinds of reference, and the
 * encounters of the groups' clients are looked up in it. An encounter is saved if at least one of
 * its two references has a successor.
 */
import type { BatchCloseDuplicateGroup } from '@/finance/model/batch-close-duplicates.ts';
import { asPlainObject } from '@/lib/values.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { UpgradeTransaction } from '../upgrades/transaction.ts';
import { saveRepairedRecord } from './repaired-record.ts';

/** Encounters that name a superseded closing, or its charge, get the one that stands in its place. */
export async function relinkEncounters(
  transaction: UpgradeTransaction,
  groups: readonly BatchCloseDuplicateGroup[],
  now: string,
): Promise<void> {
  const successors = new Map(groups.flatMap(listSuccessors));
  const clientIds = groups.map(({ canonicalBatchClose }) => textOr(canonicalBatchClose.clientId));
  const encounters = await transaction.table('encounters').whereAnyOf('clientId', clientIds);
  for (const encounter of encounters) {
    const snapshot = asPlainObject(encounter.financialSnapshot);
    const batchCloseId = successors.get(textOr(encounter.batchCloseGroupId));
    const chargeId = successors.get(textOr(snapshot['chargeId']));
    // Undefined means that nothing was superseded. Null is a real successor: a group without a
    // canonical charge clears the charge in the snapshot.
    if (batchCloseId === undefined && chargeId === undefined) continue;
    const relinked = {
      ...encounter,
      ...(batchCloseId !== undefined && { batchCloseGroupId: batchCloseId }),
      ...(chargeId !== undefined && { financialSnapshot: { ...snapshot, chargeId } }),
      updatedAt: justAfter(encounter.updatedAt),
    };
    await saveRepairedRecord(transaction, 'encounters', relinked, now);
  }
}

function listSuccessors(group: BatchCloseDuplicateGroup): [id: string, successor: string | null][] {
  const canonicalId = textOr(group.canonicalBatchClose.id);
  return [
    ...group.supersededBatchCloses.map(({ id }): [string, string] => [textOr(id), canonicalId]),
    ...group.supersededCharges.map(({ id }): [string, string | null] => [
      textOr(id),
      group.canonicalChargeId,
    ]),
  ];
}

/** Stamped with the time of the repair, notes of a device long offline would replace newer ones. */
function justAfter(time: unknown): unknown {
  // One millisecond is enough to be newer than the row it replaces: 10:00:00.000 becomes
  // 10:00:00.001. A time that cannot be parsed stays as it was.
  const instant = Date.parse(textOr(time));
  return Number.isNaN(instant) ? time : new Date(instant + 1).toISOString();
}
