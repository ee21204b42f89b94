import { compareCodeUnits } from '@/lib/sorting.ts';
import { asPlainObject } from '@/lib/values.ts';
import type { OutboxItem, OutboxPayload } from './outbox.ts';

const OUT_OF_ORDER_MESSAGE = 'Evento fora de ordem causal aguardando revisão anterior do mesmo agregado.';

/** Purchase documents pass times as revisions; the server counts in digits and would refuse them. */
export function readRevision(value: unknown): string | undefined {
  return typeof value === 'string' && /^\d+$/.test(value.trim()) ? value.trim() : undefined;
}

/** Without a sequence the change waits for no other; changes then go out in the order of their saves. */
export function deriveCausalSequence(baseRevision: unknown, payload: OutboxPayload): number | undefined {
  const revision = readRevision(baseRevision);
  if (revision !== undefined) return Number(revision) + 1;
  const revisionNumbers = [payload.record, payload.metadata].map(
    (source) => asPlainObject(source)['revisionNumber'],
  );
  return positiveInteger(revisionNumbers.find((revision) => typeof revision === 'number'));
}

export function positiveInteger(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) && value >= 1 ? Math.trunc(value) : undefined;
}

/** Lets only the first open change of each chain be sent. Gives the rows that this changes. */
export function alignCausalOrder(items: readonly OutboxItem[], now: string): OutboxItem[] {
  return openChains(items).flatMap((chain) => {
    const [head, ...followers] = chain.toSorted(byCausalSequence);
    return [
      ...(head?.status === 'parked' ? [release(head, now)] : []),
      ...followers.filter(({ status }) => status !== 'parked').map((item) => park(item, now)),
    ];
  });
}

function openChains(items: readonly OutboxItem[]): OutboxItem[][] {
  const chains = new Map<string, OutboxItem[]>();
  for (const item of items) {
    // What was given up holds nothing back: a corrected record would otherwise never leave the device.
    const isOpen = item.status !== 'synced' && item.status !== 'dead_letter';
    if (!item.causalKey || !item.causalSequence || !isOpen) continue;
    const chain = chains.get(item.causalKey);
    if (chain) chain.push(item);
    else chains.set(item.causalKey, [item]);
  }
  return [...chains.values()];
}

function byCausalSequence(a: OutboxItem, b: OutboxItem): number {
  return (a.causalSequence ?? 0) - (b.causalSequence ?? 0) || compareCodeUnits(a.createdAt, b.createdAt);
}

function release(
  { errorMessage: _message, failureKind: _kind, ...item }: OutboxItem,
  now: string,
): OutboxItem {
  return { ...item, status: 'pending', updatedAt: now };
}

function park({ nextRetryAt: _retry, ...item }: OutboxItem, now: string): OutboxItem {
  return {
    ...item,
    status: 'parked',
    updatedAt: now,
    errorMessage: item.errorMessage || OUT_OF_ORDER_MESSAGE,
  };
}
