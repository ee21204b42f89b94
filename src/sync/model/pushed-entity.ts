import type { OutboxItem } from './outbox.ts';
import type { SyncedEntity } from './synced-entity.ts';

export interface PushedEntity extends SyncedEntity {
  /** For records whose screens show whether the server has them. */
  markSynced?(id: string): Promise<void>;
}

export function findPushedEntity(
  entities: readonly PushedEntity[],
  { aggregateType }: OutboxItem,
): PushedEntity | undefined {
  return entities.find(({ settledAs }) => settledAs.includes(aggregateType));
}
