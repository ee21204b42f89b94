import type { OutboxItem } from './outbox.ts';

const PUSH_BATCH_MAX_EVENTS = 2;
/** Counted as characters of the payloads' JSON. */
const PUSH_BATCH_MAX_PAYLOAD_BYTES = 49_152;

/** Small requests in the order given; an item larger than the limit travels alone. */
export function* splitIntoPushBatches(items: readonly OutboxItem[]): Generator<OutboxItem[]> {
  let batch: OutboxItem[] = [];
  let batchSize = 0;
  for (const item of items) {
    const size = payloadSize(item);
    const isFull = batch.length >= PUSH_BATCH_MAX_EVENTS || batchSize + size > PUSH_BATCH_MAX_PAYLOAD_BYTES;
    if (batch.length > 0 && isFull) {
      yield batch;
      batch = [];
      batchSize = 0;
    }
    batch.push(item);
    batchSize += size;
  }
  if (batch.length > 0) yield batch;
}

function payloadSize({ payload }: OutboxItem): number {
  return JSON.stringify(payload)?.length ?? 0;
}
