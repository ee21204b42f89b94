/*
 * Gives an idempotency key to the outbox items that have none, and makes serverCursor a string on
 * every sync record. Items that already have a key are skipped without a write.
 */
import { randomId } from '@/lib/ids.ts';
import { asPlainObject, storedFields } from '@/lib/values.ts';
import { textOr } from './stored-values.ts';
import type { StoredRow, UpgradeTransaction } from './transaction.ts';

/** Version 13: without a key of its own a change that is sent twice would be applied twice. */
export async function fillIdempotencyKeys(transaction: UpgradeTransaction): Promise<void> {
  await transaction
    .table('outbox')
    .rewrite((item) =>
      isFilled(item.idempotencyKey) ? undefined : { ...item, idempotencyKey: keyOf(item) },
    );
  await transaction.table('syncRecords').rewrite((record) => {
    const { serverCursor } = storedFields<{ serverCursor: string }>(record);
    return { ...record, serverCursor: typeof serverCursor === 'string' ? serverCursor : '' };
  });
}

/**
 * Joins tenant, type, record, kind of change and the change's own id, as in
 * 'tenant-default:client:42:upsert:m1'. The last part keeps two changes to one record apart; it is
 * random only if neither the mutation nor the item has a usable id.
 */
function keyOf(item: StoredRow<'outbox'>): string {
  const metadata = asPlainObject(asPlainObject(item.payload)['metadata']);
  const mutationId = metadata['clientMutationId'];
  return [
    textOr(metadata['tenantId'], 'tenant-default'),
    textOr(item.aggregateType, 'generic'),
    textOr(item.aggregateId ?? item.id, 'unknown'),
    textOr(item.eventType).includes('delete') ? 'delete' : 'upsert',
    isFilled(mutationId) ? mutationId : textOr(item.id, randomId()),
  ].join(':');
}

function isFilled(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}
