import { type PlainObject, readStringField } from '@/lib/values.ts';
import type { Stores, TransactionOver } from '@/store/types.ts';
import {
  type ConflictResolution,
  isAboutTexts,
  normalizeEntityTypeName,
  type SyncConflictRecord,
  type VersionChoice,
} from '@/sync/model/conflict.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import { isOfKind, sendAgain } from '@/sync/model/quarantine.ts';
import type { SyncConflictStore } from '../outbox/conflict-store.ts';
import { byEnqueueOrder } from '../outbox/enqueue-order.ts';
import type { SyncedEntity } from '../records/synced-entity.ts';

export interface ConflictResolutionDependencies {
  stores: Pick<Stores, 'outbox'>;
  conflicts: SyncConflictStore;
  entities: readonly SyncedEntity[];
  transactionOver: TransactionOver;
}

/** What a person decides about an edit that crossed a newer one of another device. */
export class ConflictResolutionService {
  private readonly deps: ConflictResolutionDependencies;

  constructor(deps: ConflictResolutionDependencies) {
    this.deps = deps;
  }

  /** Newest first. */
  async list(): Promise<SyncConflictRecord[]> {
    const held = await this.deps.conflicts.list();
    return Promise.all(held.map((conflict) => this.renew(conflict)));
  }

  /** What two people wrote in one place of this record, if somebody has yet to choose. */
  async findTexts(aggregateType: string, id: string): Promise<SyncConflictRecord | undefined> {
    const conflict = await this.deps.conflicts.get(aggregateType, id);
    return conflict && isAboutTexts(conflict) ? this.renew(conflict) : undefined;
  }

  /**
   * The local version stays; its change waits in the quarantine until the record is edited again. Texts can't be put aside
   * so: nothing would tell any more that this device shows another one than the others.
   */
  async dismiss(conflict: SyncConflictRecord): Promise<void> {
    if (isAboutTexts(conflict)) return;
    await this.deps.transactionOver('appState').run(async () => {
      await this.readHeld(conflict);
      await this.close(conflict, 'dismissed');
    });
  }

  keepLocal(seen: SyncConflictRecord): Promise<void> {
    return this.choose(seen, 'keepLocal');
  }

  acceptRemote(seen: SyncConflictRecord): Promise<void> {
    return this.choose(seen, 'acceptRemote');
  }

  /** Either version holds more than the server's. An edit that followed goes instead, and is judged by itself. */
  private async choose(seen: SyncConflictRecord, choice: VersionChoice): Promise<void> {
    const { stores, transactionOver } = this.deps;
    const { aggregateType } = seen;
    const entity = this.findEntity(seen);
    if (!entity?.sendChosen)
      throw new Error(`Tipo não suportado para aceitar versão remota: ${aggregateType}`);
    await transactionOver(...entity.tables, 'outbox', 'syncRecords', 'appState').run(async () => {
      const conflict = await this.readHeld(seen);
      // An earlier program also held the change of which only the texts had crossed.
      const laterEdits = await this.releaseChanges(conflict);
      if (isAboutTexts(conflict)) {
        await entity.settleTexts?.(conflict, choice);
        return this.close(conflict, choice);
      }
      const givenUp = laterEdits.filter(({ status }) => status === 'dead_letter');
      const now = new Date().toISOString();
      await stores.outbox.putMany(givenUp.map((item) => sendAgain(item, now)));
      const chosen = choice === 'keepLocal' ? conflict.localRecord : conflict.remoteRecord;
      if (laterEdits.length === 0 && chosen) await entity.sendChosen?.(withLaterTime(chosen, conflict));
      await this.close(conflict, choice);
    });
  }

  private async renew(conflict: SyncConflictRecord): Promise<SyncConflictRecord> {
    const entity = isAboutTexts(conflict) ? this.findEntity(conflict) : undefined;
    return (await entity?.renewQuestion?.(conflict)) ?? conflict;
  }

  private findEntity({ aggregateType }: SyncConflictRecord): SyncedEntity | undefined {
    return this.deps.entities.find(({ settledAs }) =>
      settledAs.some((name) => isSameKind(name, aggregateType)),
    );
  }

  /** The list on the screen may be older than a choice made in another window, or than a newer edit's arrival. */
  private async readHeld({ aggregateType, aggregateId }: SyncConflictRecord): Promise<SyncConflictRecord> {
    const conflict = await this.deps.conflicts.get(aggregateType, aggregateId);
    if (!conflict) throw new Error('Este conflito já foi resolvido.');
    return conflict;
  }

  /**
   * Deletes the held change: it heads the record's changes and would hold back every later one. Those before it
   * go too, as it holds the whole record. Gives the edits that followed.
   */
  private async releaseChanges({ aggregateType, aggregateId }: SyncConflictRecord): Promise<OutboxItem[]> {
    const { outbox } = this.deps.stores;
    const items = await outbox.listByAggregateId(aggregateId);
    const changes = items.filter((item) => item.status !== 'synced' && isOfKind(item, aggregateType));
    const held = changes.filter(({ status }) => status === 'conflict').sort(byEnqueueOrder);
    const latest = held.at(-1);
    const isLater = (item: OutboxItem) =>
      !held.includes(item) && (!latest || byEnqueueOrder(item, latest) >= 0);
    await outbox.deleteMany(changes.filter((item) => !isLater(item)).map(({ id }) => id));
    return changes.filter(isLater);
  }

  private async close(
    { aggregateType, aggregateId }: SyncConflictRecord,
    resolution: ConflictResolution,
  ): Promise<void> {
    await this.deps.conflicts.resolve(aggregateType, aggregateId);
    await this.deps.conflicts.recordResolution(resolution);
  }
}

/** The choice is later than both versions that were seen, yet earlier than any that was not. */
function withLaterTime(chosen: PlainObject, { localRecord, remoteRecord }: SyncConflictRecord): PlainObject {
  const times = [localRecord, remoteRecord ?? {}].map((record) => readStringField(record, 'updatedAt'));
  return { ...chosen, updatedAt: times.sort().at(-1) };
}

function isSameKind(name: string, other: string): boolean {
  return normalizeEntityTypeName(name) === normalizeEntityTypeName(other);
}
