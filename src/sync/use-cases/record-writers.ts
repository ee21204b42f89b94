import { ENCOUNTER_PARTS } from '@/encounters/domain/model/encounter-parts.ts';
import { defaultFieldClock } from '@/platform/clock.ts';
import type { RecordWriters, StoreName, Stores, TransactionOver } from '@/store/types.ts';
import { timeOfEdit } from '../model/edit-time.ts';
import type { OutboxItem, OutboxWriter } from '../model/outbox.ts';
import { buildRecordChange, keyedByVersion } from '../model/record-change.ts';
import {
  deviceOf,
  latestStamp,
  listChangedParts,
  type RecordParts,
  WHOLE_FIELDS,
} from '../model/record-parts.ts';
import type { RecordWriter } from '../model/record-writer.ts';

interface SharedRecord {
  id: string;
  updatedAt: string;
  deletedAt?: string | null | undefined;
  fieldHlc?: Readonly<Record<string, string>>;
}

interface Surroundings {
  stores: Stores;
  outbox: OutboxWriter;
  transactionOver: TransactionOver;
}

/** What differs from kind to kind. */
interface Kind<Entity> {
  table: StoreName;
  store: {
    getById(id: string): Promise<Entity | undefined>;
    upsert(record: Entity): Promise<void>;
  };
  /** For records that remember when each of their parts was last changed. */
  parts?: RecordParts;
}

export function createRecordWriters(surroundings: Surroundings): RecordWriters {
  const { stores } = surroundings;
  const write = <Entity extends SharedRecord>(kind: Kind<Entity>) => new KindWriter(kind, surroundings);
  return {
    clients: write({ table: 'clients', store: stores.clients, parts: WHOLE_FIELDS }),
    animals: write({ table: 'animals', store: stores.animals, parts: WHOLE_FIELDS }),
    encounters: write({ table: 'encounters', store: stores.encounters, parts: ENCOUNTER_PARTS }),
    encounterItems: write({ table: 'encounterItems', store: stores.encounterItems }),
    vaccineRecords: write({ table: 'vaccineRecords', store: stores.vaccineRecords }),
    prescriptions: write({ table: 'prescriptions', store: stores.prescriptions }),
    products: write({ table: 'products', store: stores.products }),
    serviceRecords: write({ table: 'serviceRecords', store: stores.serviceRecords }),
    exams: write({ table: 'exams', store: stores.exams }),
    inventoryMovements: write({ table: 'inventoryMovements', store: stores.inventoryMovements }),
    purchaseOrders: write({ table: 'purchaseOrders', store: stores.purchaseOrders }),
    suppliers: write({ table: 'suppliers', store: stores.suppliers }),
    payableTitles: write({ table: 'payableTitles', store: stores.payableTitles }),
    charges: write({ table: 'charges', store: stores.charges }),
    payments: write({ table: 'payments', store: stores.payments }),
    installments: write({ table: 'installments', store: stores.installments }),
    batchCloses: write({ table: 'batchCloses', store: stores.batchCloses }),
    clientCredits: write({ table: 'clientCredits', store: stores.clientCredits }),
    notasFiscais: write({ table: 'notasFiscais', store: stores.notasFiscais }),
    notasFiscaisItems: write({ table: 'notasFiscaisItems', store: stores.notasFiscaisItems }),
  };
}

class KindWriter<Entity extends SharedRecord> implements RecordWriter<Entity> {
  private readonly kind: Kind<Entity>;
  private readonly surroundings: Surroundings;

  constructor(kind: Kind<Entity>, surroundings: Surroundings) {
    this.kind = kind;
    this.surroundings = surroundings;
  }

  async change(id: string, change: (stored: Entity | undefined) => Entity): Promise<Entity> {
    return this.run(async () => {
      const stored = await this.kind.store.getById(id);
      return this.write(change(stored), stored);
    });
  }

  async carryOver(id: string, change: (stored: Entity) => Entity): Promise<void> {
    await this.run(async () => {
      const stored = await this.kind.store.getById(id);
      const isHeld = (await this.listWaiting(id)).some(({ status }) => status === 'conflict');
      if (stored && isHeld) await this.kind.store.upsert(change(stored));
      else if (stored) await this.write(change(stored), stored);
    });
  }

  private run<Result>(work: () => Promise<Result>): Promise<Result> {
    return this.surroundings
      .transactionOver(this.kind.table, 'outbox', 'syncRecords', 'auditEvents')
      .run(work);
  }

  private async write(changed: Entity, stored: Entity | undefined): Promise<Entity> {
    const { table, store, parts } = this.kind;
    const { stores, outbox } = this.surroundings;
    const hasOwnTime = changed.updatedAt !== stored?.updatedAt;
    const dated = { ...changed, updatedAt: timeOfEdit(stored, hasOwnTime ? changed.updatedAt : undefined) };
    const record = parts ? { ...dated, fieldHlc: stampChanges(stored, dated, parts) } : dated;
    await store.upsert(record);
    const known = (await stores.syncRecords.getByEntity(table, record.id))?.remoteRevision;
    const baseRevision = known ?? (parts?.entries.length ? '0' : undefined);
    const sent = buildRecordChange(table, operationOf(record, stored), record, baseRevision);
    const causalSequence = await this.nextPlace(record.id, baseRevision);
    await outbox.enqueue({ ...keyedByVersion(sent, record), causalSequence });
    return record;
  }

  /** After every change that still waits: an edit would overtake its creation, an undo the deletion. */
  private async nextPlace(id: string, baseRevision: string | undefined): Promise<number> {
    const taken = (await this.listWaiting(id)).map(({ causalSequence = 0 }) => causalSequence);
    return Math.max(Number(baseRevision) || 0, ...taken) + 1;
  }

  private async listWaiting(id: string): Promise<OutboxItem[]> {
    const items = await this.surroundings.stores.outbox.listByAggregateId(id);
    return items.filter((item) => item.status !== 'synced' && item.causalKey === `${this.kind.table}:${id}`);
  }
}

function operationOf(record: SharedRecord, stored: SharedRecord | undefined) {
  if (!stored) return 'create';
  return record.deletedAt && !stored.deletedAt ? 'delete' : 'upsert';
}

function stampChanges(stored: SharedRecord | undefined, changed: SharedRecord, parts: RecordParts) {
  const { fieldHlc: _outdated, ...after } = changed;
  const { fieldHlc: stamps, ...before }: Partial<SharedRecord> = stored ?? {};
  const now = stampAfter(defaultFieldClock.stamp(), Object.values(stamps ?? {}));
  return {
    ...stamps,
    ...Object.fromEntries(listChangedParts(before, after, parts).map((part) => [part, now])),
    ...(parts.texts.length > 0 && { [deviceOf(now)]: now }),
  };
}

/** Above all that the record bears: what was typed on a device whose clock is behind came later than what it changed. */
function stampAfter(stamp: string, earlier: readonly string[]): string {
  const latest = latestStamp(earlier);
  if (stamp > latest) return stamp;
  const [physical = '', logical = ''] = latest.split(':');
  const nodeId = stamp.split(':').slice(2).join(':');
  return [physical, String(Number(logical) + 1).padStart(logical.length, '0'), nodeId].join(':');
}
