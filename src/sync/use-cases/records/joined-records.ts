import { isPlainObject, type PlainObject, readStringField } from '@/lib/values.ts';
import { getOrCreateDeviceId } from '@/platform/device-values.ts';
import type { Stores } from '@/store/types.ts';
import type { SyncConflictRecord, VersionChoice } from '@/sync/model/conflict.ts';
import { justAfter } from '@/sync/model/edit-time.ts';
import { type JoinedVersions, type MergeRules, NO_REVISION } from '@/sync/model/merge-rules.ts';
import type { OutboxWriter } from '@/sync/model/outbox.ts';
import {
  isText,
  listChangedParts,
  mergeVersions,
  type RecordParts,
  readPart,
  withoutStampsOf,
} from '@/sync/model/record-parts.ts';
import type { RecordSyncStatus } from '@/sync/model/record-sync-status.ts';
import { buildRecordUpsert } from '@/sync/model/record-upsert.ts';
import { addReplaced, listReplaced, type ReplacedFields } from '@/sync/model/replaced-fields.ts';
import { addStamp, hasSeenAllOf, hasSeenAny, keepStamps, latestStamp } from '@/sync/model/version-stamps.ts';
import { listWaitingChanges } from '../outbox/record-queue.ts';
import type { Kind, SharedRecord } from './kind.ts';
import { stampOfSaving } from './kind-writer.ts';
import type { SyncedEntity } from './synced-entity.ts';
import { recordsOf } from './table-records.ts';
import { UndecidedTexts } from './undecided-texts.ts';

type LaterWrite = (() => Promise<void>) | undefined;

interface JoinSurroundings {
  stores: Pick<Stores, 'syncRecords' | 'outbox' | 'appStateKV'>;
  /** Without an audit trail: nobody acted. */
  outbox: OutboxWriter;
}

/** Of two devices' versions neither wins, they are merged. */
export function joinedRecords<Entity extends SharedRecord>(
  kind: Kind<Entity>,
  rules: MergeRules<Entity>,
  surroundings: JoinSurroundings,
): SyncedEntity {
  const joining = new Joining(kind, rules, surroundings);
  return {
    ...recordsOf(kind),
    whileUnsent: 'apply',
    tables: [kind.table, 'syncRecords'],
    storePulled: (records) => joining.joinAll(records, false),
    storeServerVersion: (record) => joining.joinAll([record], false),
    // The server refused a change that no longer waits, and yet it must not be lost.
    join: (record) => joining.joinAll([record], true),
    prepare: (waiting) => joining.texts.withhold(waiting),
    sendChosen: (version) => joining.sendChosen(version),
    renewQuestion: (question) => joining.texts.renew(question),
    settleTexts: (question, choice) => joining.settleTexts(question, choice),
    markSynced: (id) => joining.markSynced(id),
  };
}

class Joining<Entity extends SharedRecord> {
  readonly texts: UndecidedTexts<Entity>;
  private readonly kind: Kind<Entity>;
  private readonly name: string;
  private readonly rules: MergeRules<Entity>;
  private readonly surroundings: JoinSurroundings;

  constructor(kind: Kind<Entity>, rules: MergeRules<Entity>, surroundings: JoinSurroundings) {
    this.kind = kind;
    this.name = kind.name ?? kind.table;
    this.rules = rules;
    this.surroundings = surroundings;
    const read = (record: PlainObject) => this.read(record);
    const texts = { name: this.name, parts: rules, store: kind.store, read };
    this.texts = new UndecidedTexts(texts, surroundings.stores.appStateKV);
  }

  async joinAll(records: readonly PlainObject[], wasRefused: boolean): Promise<void> {
    const questions = await Promise.all(records.map((record) => this.join(record, wasRefused)));
    // One value holds them all: written side by side, they would replace each other.
    for (const writeDown of questions) await writeDown?.();
  }

  /** Gives what is left to write down about a question that somebody has to answer, or no longer. */
  private async join(record: PlainObject, wasRefused: boolean): Promise<LaterWrite> {
    const { rules, texts } = this;
    const { store } = this.kind;
    const { outbox } = this.surroundings.stores;
    const own = await this.findOwn(record);
    if (!own) {
      await store.upsert(this.read(record));
      return undefined;
    }
    const waiting = await listWaitingChanges(outbox, this.name, own.id);
    const versions = this.readVersions(own, record, wasRefused || waiting.length > 0);
    const isDecided = rules.isDecided?.(versions) ?? false;
    const held = waiting.filter(({ status }) => status === 'conflict');
    // An earlier program left somebody the choice between two whole versions.
    if (held.length > 0 && !versions.areStamped && !isDecided) return undefined;
    if (held.length > 0) await outbox.deleteMany(held.map(({ id }) => id));

    const question = await texts.findQuestion(own.id);
    const undecided = isDecided ? [] : texts.list(versions.own, versions.servers, question);
    const merged = this.merge({ ...versions, own: withoutStampsOf(undecided, versions.own, rules) });
    // Somebody who put a record back as it was has decided so: others have to hear of that as well.
    const isUnheard = wasRefused && !hasSeenAllOf(versions.servers, versions.own);
    const isNews = waiting.length > 0 || isUnheard || this.saysMore(merged, versions.servers);
    // As the server has it, stamps included: two devices would otherwise send each other the same for ever.
    const known = isNews ? merged : this.complete(versions.servers, versions);
    const shown = texts.show(undecided, versions.own, known);
    await (isNews ? this.send(shown, versions) : store.upsert(shown));
    if (undecided.length > 0) return () => texts.ask(shown, known);
    return question && (() => texts.forget(question));
  }

  async settleTexts(question: SyncConflictRecord, choice: VersionChoice): Promise<void> {
    const own = await this.kind.store.getById(question.aggregateId);
    if (!own) return;
    const chosen = this.texts.settle(question, choice, own);
    const others = this.texts.settle(question, 'acceptRemote', own);
    const waiting = await listWaitingChanges(this.surroundings.stores.outbox, this.name, own.id);
    const replaced = addReplaced(others, chosen, waiting.at(-1));
    await this.send(chosen, { own, servers: own, areStamped: true }, replaced);
  }

  async sendChosen(version: PlainObject): Promise<void> {
    const own = await this.findOwn(version);
    if (!own) return;
    const versions = { own, servers: this.readBeside(own, version), areStamped: true };
    // What an earlier program held is two whole versions: whoever chose one chose all of it.
    const isWhole = !hasSeenAny(versions.servers);
    await this.send(isWhole ? this.complete(versions.servers, versions) : this.merge(versions), versions);
  }

  /** For records whose screens show whether the server has them. */
  async markSynced(id: string): Promise<void> {
    const stored = await this.kind.store.getById(id);
    if (stored && 'syncStatus' in stored) await this.kind.store.upsert(withSyncStatus(stored, 'synced'));
  }

  /** An earlier program's deletion names little more than the record. In a whole one, what is missing is missing. */
  private readBeside(own: Entity, record: PlainObject): Entity {
    const isWhole = !record['deletedAt'] || isPlainObject(record['fieldHlc']);
    return this.read(isWhole ? record : { ...own, ...record });
  }

  private read(record: PlainObject): Entity {
    return withSyncStatus(keepStamps(this.kind.read)(record), 'synced');
  }

  private findOwn(record: PlainObject): Promise<Entity | undefined> {
    return this.kind.store.getById(readStringField(record, 'id'));
  }

  private readVersions(own: Entity, record: PlainObject, isUnsent: boolean): JoinedVersions<Entity> {
    const { rules } = this;
    const servers = this.readBeside(own, record);
    const areStamped = hasSeenAny(own) && hasSeenAny(servers);
    // Earlier programs don't say whose changes they have seen: what they wrote would never get here, and a mere copy of it
    // would count as somebody's text that crossed a correction.
    if (!isUnsent) return { own: areStamped ? own : { ...own, fieldHlc: {} }, servers, areStamped };
    return {
      areStamped,
      own: dateChanges(own, servers, rules, getOrCreateDeviceId()),
      servers: dateChanges(servers, own, rules),
    };
  }

  private merge(versions: JoinedVersions<Entity>): Entity {
    const merged = mergeVersions(versions.own, versions.servers, this.rules);
    return this.complete({ ...merged, deletedAt: this.mergeDeletion(merged, versions) }, versions);
  }

  private mergeDeletion(merged: Entity, versions: JoinedVersions<Entity>): string | null {
    // Whoever edits another part of the record than its deletion belongs to doesn't bring it back.
    const isOfPart = this.rules.together.some((names) => names.includes('deletedAt'));
    if (isOfPart) return merged.deletedAt ?? null;
    const isKept = !this.rules.takesLaterDeletion && isDeletedBlindly(versions);
    return isKept ? null : (findLastDecided(versions).deletedAt ?? null);
  }

  private complete(merged: Entity, versions: JoinedVersions<Entity>): Entity {
    return this.rules.complete?.(merged, versions) ?? merged;
  }

  private saysMore(merged: Entity, servers: Entity): boolean {
    const [ours, theirs] = [merged, servers].map((version) => ({
      ...(this.rules.readShared?.(version) ?? version),
      deletedAt: Boolean(version.deletedAt),
    }));
    return listChangedParts(ours ?? {}, theirs ?? {}, this.rules).length > 0;
  }

  private async send(
    merged: Entity,
    versions: JoinedVersions<Entity>,
    replaced?: ReplacedFields,
  ): Promise<void> {
    const finished = this.rules.finish?.(merged, versions) ?? merged;
    // At the same time the server would take it for a repetition.
    const updatedAt = justAfter(laterOf(versions));
    const record = { ...withSyncStatus(finished, 'pending_update'), updatedAt };
    await this.kind.store.upsert(record);
    await this.queue(record, replaced ?? listReplaced(versions.servers, record));
  }

  private async queue(record: Entity, replaced: ReplacedFields): Promise<void> {
    const { stores, outbox } = this.surroundings;
    const known = await stores.syncRecords.getByEntity(this.name, record.id);
    const baseRevision = known?.remoteRevision ?? NO_REVISION;
    const change = this.kind.buildChange?.(record, baseRevision, record);
    await outbox.enqueue({ ...(change ?? buildRecordUpsert(this.name, record, baseRevision)), replaced });
  }
}

function isDeletedBlindly<Entity extends SharedRecord>({ own, servers, areStamped }: JoinedVersions<Entity>) {
  const [deleted, living] = own.deletedAt ? [own, servers] : [servers, own];
  return areStamped && Boolean(deleted.deletedAt) && !living.deletedAt && !hasSeenAllOf(deleted, living);
}

function laterOf<Entity extends SharedRecord>({ own, servers }: JoinedVersions<Entity>): Entity {
  return own.updatedAt > servers.updatedAt ? own : servers;
}

/** What only follows from another change may be saved later than a deletion, and yet must not undo it: its stamp is earlier. */
function findLastDecided<Entity extends SharedRecord>(versions: JoinedVersions<Entity>): Entity {
  const { own, servers, areStamped } = versions;
  const [deleted, living] = own.deletedAt ? [own, servers] : [servers, own];
  const deletion = deleted.fieldHlc?.['deletedAt'];
  // Of a deleted appointment a device keeps only the time.
  if (!areStamped || !deletion || living.deletedAt) return laterOf(versions);
  return deletion > latestStamp(Object.values(living.fieldHlc ?? {})) ? deleted : living;
}

function withSyncStatus<Entity extends object>(record: Entity, syncStatus: RecordSyncStatus): Entity {
  return 'syncStatus' in record ? { ...record, syncStatus } : record;
}

/**
 * For a version without a single device's stamp: it is stamped for all that it says otherwise. Earlier programs noted
 * when each field of a client or an animal was changed: what this version never changed, or the other one later, it only
 * hadn't heard of, unless it has words there.
 */
function dateChanges<Entity extends SharedRecord>(
  version: Entity,
  other: Entity,
  parts: RecordParts,
  deviceId?: string,
): Entity {
  if (hasSeenAny(version)) return version;
  const created = version.fieldHlc?.['createdAt'];
  const isOutdated = (name: string) => {
    const [own = '', others = ''] = [version.fieldHlc?.[name], other.fieldHlc?.[name]];
    const isOlder = own !== '' && (own < others || own === created);
    return isOlder && !(isText(name, parts) && readPart(version, name));
  };
  const names = listChangedParts(other, version, parts).filter(
    (name) => readPart(version, name) !== undefined && !isOutdated(name),
  );
  return { ...version, fieldHlc: addStamp({}, stampOfSaving(version, deviceId), names) };
}
