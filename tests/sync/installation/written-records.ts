import type { FoundationContainer } from '@/container/foundation-container.ts';
import { createFoundation } from '@/container/foundation-container.ts';
import { createId } from '@/lib/ids.ts';
import type { RecordWriters } from '@/store/types.ts';
import type { RecordWriter } from '@/sync/model/record-writer.ts';
import { editOf, type Work } from './work.ts';

interface StoredRecord {
  id: string;
  updatedAt: string;
}

interface WrittenKind<Entity extends StoredRecord> {
  name: keyof RecordWriters;
  store: {
    list(): Promise<Entity[]>;
    getById(id: string): Promise<Entity | undefined>;
  };
  /** Asked before the transaction opens: files lie in a database of their own. */
  prepareChange(id: string, text: string, variety: number): Promise<(stored: Entity | undefined) => Entity>;
  readText(record: Entity): string;
  isBased?: boolean;
  /** Written once and never edited. */
  isFinal?: boolean;
}

export function workOnRecords<Entity extends StoredRecord>(
  container: FoundationContainer,
  { name, store, prepareChange, readText, isFinal = false }: WrittenKind<Entity>,
): Work {
  const writers = createFoundation(container).createRecordWriters();
  const writer = writers[name] as unknown as RecordWriter<Entity>;
  const noted = (record: Entity) => ({ ...record, notes: readText(record) });
  return {
    listIds: async () => (isFinal ? [] : (await store.list()).map(({ id }) => id)),
    async save(id, text, variety) {
      const recordId = id ?? createId(name);
      const change = await prepareChange(recordId, text, variety);
      let before: Entity | undefined;
      const after = await writer.change(recordId, (stored) => {
        before = stored;
        return change(stored);
      });
      const readNote = (record: any) => record?.clinicalRecord?.anamnesis ?? '';
      return { ...editOf(before && noted(before), noted(after)), note: [readNote(before), readNote(after)] };
    },
    async delete(id) {
      const before = await store.getById(id);
      const after = await writer.delete(id);
      return before && after ? editOf(noted(before), noted(after)) : null;
    },
  };
}

/** For records with a field for notes. */
export function workOnNotes<Entity extends StoredRecord & { notes: string }>(
  container: FoundationContainer,
  name: WrittenKind<Entity>['name'],
  store: WrittenKind<Entity>['store'],
  create: (known: { id: string }) => Entity,
  options: Partial<WrittenKind<Entity>> = {},
): Work {
  return workOnRecords(container, {
    name,
    store,
    readText: ({ notes }) => notes,
    prepareChange: async (id, notes) => (stored) => ({ ...(stored ?? create({ id })), notes }),
    ...options,
  });
}
