/*
 * Pins down the key that marks a repeated closing, the search for a batch to reuse, and how stored
 * batches are read. The literal keys stand for data that is already stored elsewhere, so a failure
 * there means that old and new keys no longer match. The search gets its records through the
 * normalizers, which fill in what each case leaves out.
 */
import { describe, expect, it } from 'vitest';
import { appendNoteLine, type BatchClose, batchCloseFromServer, normalizeBatchClose } from './batch-close.ts';
import {
  buildBatchCloseIdempotencyKey,
  findReusableBatchClose,
  fnv1aBase36,
} from './batch-close-identity.ts';
import { normalizeCharge } from './charge.ts';

describe('the key that recognises a batch closed twice', () => {
  // Ids are trimmed, freed of blanks and duplicates, and sorted before hashing, so these four come
  // down to e1 and e2.
  const closing = {
    clientId: 'c1',
    encounterIds: ['e2', ' e1', 'e2', ''],
    netAmount: 10.9,
    installments: [
      { amount: 1, dueAt: '2026-05-10', feeAmount: 0.5 },
      { amount: 9, dueAt: '2026-04-10' },
      { amount: 0.9, dueAt: '2026-04-10' },
    ],
  };

  it('is the one that other devices and stored batches have', () => {
    // The hash fills only six base-36 digits here; the leading 0 is padding.
    expect(fnv1aBase36('abc')).toBe('07aigaz');
    // One emoji is two UTF-16 code units, so this fails if the hash runs over code points or UTF-8
    // bytes.
    expect(fnv1aBase36('😀')).toBe('1kdnhdk');
    expect(buildBatchCloseIdempotencyKey(closing)).toBe('batch-close:0wbnvdh');
  });

  it('changes with a cent, not with the order', () => {
    const key = buildBatchCloseIdempotencyKey(closing);
    const reordered = {
      ...closing,
      encounterIds: ['e1', 'e2'],
      installments: closing.installments.toReversed(),
    };
    expect(buildBatchCloseIdempotencyKey(reordered)).toBe(key);
    expect(buildBatchCloseIdempotencyKey({ ...closing, netAmount: 10.91 })).not.toBe(key);
  });
});

describe('looking for a batch that already closes the same work', () => {
  const aBatch = (fields: Partial<BatchClose>) =>
    normalizeBatchClose({ clientId: 'c1', encounterIds: ['e2', 'e1'], totalAmount: 100, ...fields });
  // Its total of 90 isn't the 100 searched for, so only the key matches; the next one has no key
  // and matches by signature alone.
  const byKey = aBatch({ id: 'key', idempotencyKey: 'k', totalAmount: 90, createdAt: '2026-02-01' });
  const bySignature = aBatch({ id: 'signature', createdAt: '2026-01-01' });
  const cancelled = aBatch({
    id: 'cancelled',
    idempotencyKey: 'k',
    status: 'cancelled',
    createdAt: '2025-01-01',
  });
  const find = (batchCloses: BatchClose[], charges: unknown[] = []) =>
    findReusableBatchClose({
      batchCloses,
      charges: charges.map(normalizeCharge),
      clientId: 'c1',
      encounterIds: ['e1', 'e2'],
      netAmount: 100,
      idempotencyKey: 'k',
    });

  it('takes the oldest live one, by key or by what it bills', () => {
    // The cancelled one is the oldest and has the key, yet is out of the running; January then
    // beats February.
    expect(find([cancelled, byKey, bySignature])).toEqual({ batchClose: bySignature, charge: null });
    expect(find([cancelled, aBatch({ totalAmount: 99 })])).toBeNull();
  });

  it('passes over one whose charge was cancelled', () => {
    const charges = [
      { id: 'ch1', batchCloseId: 'signature', status: 'cancelled' },
      { id: 'ch2', batchCloseId: 'key', status: 'partial' },
    ];
    // The older batch drops out with its charge, so the newer one wins.
    expect(find([byKey, bySignature], charges)).toMatchObject({
      batchClose: { id: 'key' },
      charge: { id: 'ch2' },
    });
  });
});

it('dates a batch without a time of execution only when it arrives from the server', () => {
  expect(normalizeBatchClose({}).executedAt).toBe('');
  expect(batchCloseFromServer({}).executedAt).toMatch(/^\d{4}-/);
  expect(batchCloseFromServer({ executedAt: '2026-01-01' }).executedAt).toBe('2026-01-01');
});

it.each([
  [null, 'linha'],
  ['  ', 'linha'],
  ['antes ', 'antes \nlinha'],
])('appends a line to the notes %j', (notes, result) => {
  // Blank notes are replaced, while real ones keep even their trailing space.
  expect(appendNoteLine(notes, 'linha')).toBe(result);
});
