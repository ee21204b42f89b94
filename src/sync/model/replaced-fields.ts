import { asPlainObject, type PlainObject } from '@/lib/values.ts';
import type { OutboxItem } from './outbox.ts';

/**
 * Where a record differs from what everybody else has while changes of it wait: those fields as the others have them. Null for
 * a record that nobody else has. What an earlier program queued names none.
 */
export type ReplacedFields = PlainObject | null;

export function listReplaced(others: object, own: object): PlainObject {
  const [before, after] = [asPlainObject(others), asPlainObject(own)];
  const changed = Object.keys({ ...before, ...after }).filter(
    (field) => JSON.stringify(before[field]) !== JSON.stringify(after[field]),
  );
  return Object.fromEntries(changed.map((field) => [field, before[field]]));
}

/** For an edit of the stored record, which may differ from the others' by what still waits. */
export function addReplaced(
  stored: { readonly deletedAt?: string | null | undefined } | undefined,
  edited: object,
  latest: OutboxItem | undefined,
): ReplacedFields | undefined {
  if (latest && !latest.replaced) return latest.replaced;
  // A deleted one is gone for all: what follows from its deletion alone may not come back either.
  if (!stored || (stored.deletedAt && !latest)) return null;
  return { ...listReplaced(stored, edited), ...latest?.replaced };
}
