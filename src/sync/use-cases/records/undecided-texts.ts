import { asPlainObject, type PlainObject } from '@/lib/values.ts';
import { stampAfter } from '@/platform/clock.ts';
import type { Stores } from '@/store/types.ts';
import { isAboutTexts, type SyncConflictRecord, type VersionChoice } from '@/sync/model/conflict.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import {
  isText,
  listChangedParts,
  listCrossedTexts,
  type RecordParts,
  readPart,
  takeParts,
} from '@/sync/model/record-parts.ts';
import { addStamp, latestStamp, type StampedVersion } from '@/sync/model/version-stamps.ts';
import { CALLERS_TRANSACTION } from '../outbox/callers-transaction.ts';
import { SyncConflictStore } from '../outbox/conflict-store.ts';
import type { RecordStore } from './kind.ts';

interface KindOfRecord<Entity> {
  /** The server's for it. */
  name: string;
  parts: RecordParts;
  store: RecordStore<Entity>;
  read(record: PlainObject): Entity;
}

/**
 * Texts that two people wrote without knowing of each other. Until somebody has chosen, this device shows its own, and
 * all others the one that they know. Nothing else of the record waits.
 */
export class UndecidedTexts<Entity extends StampedVersion & { id: string }> {
  private readonly kind: KindOfRecord<Entity>;
  private readonly questions: SyncConflictStore;

  constructor(kind: KindOfRecord<Entity>, values: Stores['appStateKV']) {
    this.kind = kind;
    this.questions = new SyncConflictStore({ values, transaction: CALLERS_TRANSACTION });
  }

  async findQuestion(id: string): Promise<SyncConflictRecord | undefined> {
    const { name, parts } = this.kind;
    const question = parts.texts.length > 0 ? await this.questions.get(name, id) : undefined;
    return question && isAboutTexts(question) ? question : undefined;
  }

  list(own: Entity, servers: Entity, question: SyncConflictRecord | undefined): string[] {
    // What this device has sent since then makes its own text look read.
    const asked = this.listAsked(question).filter((name) => readPart(own, name) !== readPart(servers, name));
    return [...new Set([...asked, ...listCrossedTexts(own, servers, this.kind.parts)])];
  }

  /** The record as this device shows it; `known` is how all others do. */
  show(undecided: readonly string[], own: Entity, known: Entity): Entity {
    return undecided.length > 0 ? takeParts(own, known, undecided, this.kind.parts) : known;
  }

  async ask(shown: Entity, known: Entity): Promise<void> {
    await this.questions.record({
      aggregateType: this.kind.name,
      aggregateId: shown.id,
      localRecord: asPlainObject(shown),
      remoteRecord: asPlainObject(known),
    });
  }

  async forget({ aggregateType, aggregateId }: SyncConflictRecord): Promise<void> {
    await this.questions.resolve(aggregateType, aggregateId);
  }

  /** The waiting change as all others may read it. */
  async withhold(waiting: OutboxItem): Promise<OutboxItem> {
    const { payload, aggregateId } = waiting;
    const question = await this.findQuestion(aggregateId);
    if (!question) return waiting;
    // Somebody has written here what the others read.
    if (this.listAsked(await this.renew(question)).length === 0) await this.forget(question);
    const record = this.takeServers(question, this.kind.read(asPlainObject(payload.record)));
    return { ...waiting, payload: { ...payload, record } };
  }

  /** The two versions as they now are: whoever wrote on since then would be shown an old text. */
  async renew(question: SyncConflictRecord): Promise<SyncConflictRecord> {
    const own = await this.kind.store.getById(question.aggregateId);
    if (!own) return question;
    const servers = this.takeServers(question, own);
    return { ...question, localRecord: asPlainObject(own), remoteRecord: asPlainObject(servers) };
  }

  /** The record with the text that somebody chose who has read both. */
  settle(question: SyncConflictRecord, choice: VersionChoice, own: Entity): Entity {
    if (choice === 'acceptRemote') return this.takeServers(question, own);
    const { fieldHlc = {} } = own;
    const stamp = stampAfter(latestStamp(Object.values(fieldHlc)));
    return { ...own, fieldHlc: addStamp(fieldHlc, stamp, this.listAsked(question)) };
  }

  private takeServers(question: SyncConflictRecord, own: Entity): Entity {
    const servers = this.kind.read(asPlainObject(question.remoteRecord));
    return takeParts(servers, own, this.listAsked(question), this.kind.parts);
  }

  private listAsked(question: SyncConflictRecord | undefined): string[] {
    const { parts } = this.kind;
    const { localRecord = {}, remoteRecord } = question ?? {};
    return listChangedParts(localRecord, remoteRecord ?? {}, parts).filter((name) => isText(name, parts));
  }
}
