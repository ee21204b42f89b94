import type { Stores } from '@/store/types.ts';
import type { OutboxEnqueueInput, OutboxItem, OutboxWriter } from '@/sync/model/outbox.ts';

const ORDERED_KINDS = ['clients', 'animals'];

/**
 * Numbers the changes of each client and animal, so that none is sent before an earlier one that waits for
 * another attempt: an edit would overtake its creation, and an undo the deletion that it takes back.
 */
export class OrderedOutbox implements OutboxWriter {
  private readonly outbox: OutboxWriter;
  private readonly items: Pick<Stores['outbox'], 'listByAggregateId'>;

  constructor(outbox: OutboxWriter, items: Pick<Stores['outbox'], 'listByAggregateId'>) {
    this.outbox = outbox;
    this.items = items;
  }

  async enqueue(input: OutboxEnqueueInput): Promise<OutboxItem> {
    if (!ORDERED_KINDS.includes(input.aggregateType)) return this.outbox.enqueue(input);
    return this.outbox.enqueue({ ...input, causalSequence: await this.nextPlace(input) });
  }

  private async nextPlace({ aggregateType, aggregateId, baseRevision }: OutboxEnqueueInput): Promise<number> {
    const items = await this.items.listByAggregateId(aggregateId);
    const taken = items
      .filter((item) => item.status !== 'synced' && item.causalKey === `${aggregateType}:${aggregateId}`)
      .map(({ causalSequence = 0 }) => causalSequence);
    return Math.max(Number(baseRevision) || 0, ...taken) + 1;
  }
}
