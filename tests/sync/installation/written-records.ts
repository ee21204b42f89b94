/*
 * Turns a description of one kind of record into work that can list, save and delete such records.
 * Saving and deleting both go through `write`, which catches the stored record inside the writer's
 * callback and compares it with the result. From the two it builds the Edit: texts, times and
 * files before and after. workOnNotes supplies the usual answers for records with notes.
 */
import { createId } from '@/lib/ids.ts';
import { asPlainObject, type PlainObject } from '@/lib/values.ts';
import type { RecordWriter } from '@/sync/model/record-writer.ts';
import { editOf, type Work, type WrittenField } from './work.ts';

interface StoredRecord {
  id: string;
  updatedAt: string;
}

interface WrittenKind<Entity extends StoredRecord> {
  writer: RecordWriter<Entity>;
  store: { list(): Promise<Entity[]> };
  /** Asked before the transaction opens: files lie in a database of their own. */
  prepareChange(id: string, text: string, variety: number): Promise<(stored: Entity | undefined) => Entity>;
  readText(record: Entity): string;
  /** The fields in which nobody's words may vanish unread. */
  readTexts?(record: PlainObject): WrittenField[];
  listFiles?(record: PlainObject): string[];
  /** Written once and never edited. */
  isFinal?: boolean;
}

export function workOnRecords<Entity extends StoredRecord>({
  writer,
  store,
  prepareChange,
  readText,
  readTexts = () => [],
  listFiles = () => [],
  isFinal = false,
}: WrittenKind<Entity>): Work {
  const write = async (id: string, change: (stored: Entity | undefined) => Entity) => {
    let before: Entity | undefined;
    // The earlier version is taken inside the callback, so it is the one that the change was
    // really made to.
    const after = await writer.change(id, (stored) => {
      before = stored;
      return change(stored);
    });
    const noted = (record: Entity) => ({ ...record, notes: readText(record) });
    const earlier = readTexts(asPlainObject(before));
    // Fields are paired by position, not by name, so readTexts must list them in a steady order. A
    // position that the earlier record lacks counts as empty.
    const texts = readTexts(asPlainObject(after)).map(({ field, text }, index) => {
      return { field, before: earlier[index]?.text ?? '', after: text };
    });
    const files = { before: listFiles(asPlainObject(before)), after: listFiles(asPlainObject(after)) };
    return { ...editOf(before && noted(before), noted(after)), texts, files };
  };
  return {
    // Final records are left out, so that nobody picks one to edit.
    listIds: async () => (isFinal ? [] : (await store.list()).map(({ id }) => id)),
    async save(id, text, variety) {
      const recordId = id ?? createId('record');
      return write(recordId, await prepareChange(recordId, text, variety));
    },
    // The record is marked with deletedAt and stays in the store; its other fields keep their
    // contents.
    delete: (id) =>
      write(id, (stored) => {
        if (!stored) throw new Error(`${id} vanished while it was being deleted.`);
        return { ...stored, deletedAt: new Date().toISOString() };
      }),
  };
}

/** For records with a field for notes. */
export function workOnNotes<Entity extends StoredRecord & { notes: string }>(
  writer: RecordWriter<Entity>,
  store: WrittenKind<Entity>['store'],
  create: (known: { id: string }) => Entity,
  options: Partial<WrittenKind<Entity>> = {},
): Work {
  // The options are spread last, so a caller's prepareChange replaces the one given here.
  return workOnRecords({
    writer,
    store,
    readText: ({ notes }) => notes,
    prepareChange: async (id, notes) => (stored) => ({ ...(stored ?? create({ id })), notes }),
    ...options,
  });
}
