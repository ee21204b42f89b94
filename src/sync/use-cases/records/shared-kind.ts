import { joinedRecords } from './joined-records.ts';
import type { SharedRecord } from './kind.ts';
import { KindWriter } from './kind-writer.ts';
import type { SyncedEntity } from './synced-entity.ts';
import { recordsOf } from './table-records.ts';

/** A kind of record that all devices of the clinic have: people change it here, and what others changed arrives. */
export class SharedKind<Entity extends SharedRecord> extends KindWriter<Entity> {
  receive(): SyncedEntity {
    const { kind, rules, surroundings } = this;
    const usual = rules ? joinedRecords(kind, rules, surroundings) : recordsOf(kind);
    return kind.receive?.(usual) ?? usual;
  }
}
