/*
 * Checks how waiting changes are cut into requests: by number, by size, and with an oversized one
 * on its own.
 */
import { expect, it } from 'vitest';
import type { OutboxItem } from './outbox.ts';
import { splitIntoPushBatches } from './push-batches.ts';

/**
 * The id carries the size, so that batches can be read back as numbers. The JSON around the text
 * adds 13 characters to each payload.
 */
function changeOf(size: number): OutboxItem {
  return {
    id: String(size),
    type: '',
    payload: { record: 'x'.repeat(size) },
    status: 'pending',
    createdAt: '',
    updatedAt: '',
    retryCount: 0,
    aggregateType: '',
    aggregateId: '',
    eventType: '',
    idempotencyKey: '',
    dedupeKey: '',
    correlationId: '',
  };
}

it.each([
  [
    [100, 101, 102],
    [[100, 101], [102]],
  ],
  [
    [30_000, 30_001, 10_000],
    [[30_000], [30_001, 10_000]],
  ],
  [
    [100, 60_000, 101],
    [[100], [60_000], [101]],
  ],
  [[], []],
])('sends changes of %j characters as %j', (sizes, batches) => {
  const split = [...splitIntoPushBatches(sizes.map(changeOf))];
  expect(split.map((batch) => batch.map(({ id }) => Number(id)))).toEqual(batches);
});
