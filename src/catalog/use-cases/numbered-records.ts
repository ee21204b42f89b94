import { createId } from '@/lib/ids.ts';
import { answer } from '@/lib/refusal.ts';
import type { TransactionRunner } from '@/store/types.ts';
import type { RecordWriter } from '@/sync/model/record-writer.ts';
import { normalizeServiceCode } from '../model/billable-codes.ts';

interface Numbered {
  id: string;
  code: string;
  deletedAt?: string;
}

/** What differs between services and exams. */
interface Kind<Entity, Form> {
  /** "service" */
  idPrefix: string;
  store: { list(): Promise<Entity[]> };
  records: RecordWriter<Entity>;
  transaction: TransactionRunner;
  nextCode: (all: readonly Entity[]) => string;
  applyForm: (stored: Entity | undefined, changes: Partial<Form>, id: string) => Entity;
}

/** Records that the clinic numbers itself. */
export class NumberedRecords<Entity extends Numbered, Form> {
  private readonly kind: Kind<Entity, Form>;

  constructor(kind: Kind<Entity, Form>) {
    this.kind = kind;
  }

  /** For a form that opens; only the save decides. */
  async proposeCode(): Promise<string> {
    return this.kind.nextCode(await this.kind.store.list());
  }

  /**
   * Two devices may number alike while offline. Then a save takes the next free code: refused, neither of the two
   * records could ever be edited again. `newCode` is one that the form didn't show.
   */
  save({ id, changes, shownCode }: { id?: string | undefined; changes: Partial<Form>; shownCode: string }) {
    const { idPrefix, store, records, transaction, nextCode, applyForm } = this.kind;
    return answer(() =>
      transaction.run(async () => {
        const recordId = id ?? createId(idPrefix);
        const all = await store.list();
        const taken = all
          .filter((other) => other.id !== recordId && !other.deletedAt)
          .map((other) => normalizeServiceCode(other.code));
        let isNew = true;
        const record = await records.change(recordId, (stored) => {
          isNew = !stored;
          const changed = applyForm(stored, changes, recordId);
          const code = normalizeServiceCode(changed.code || shownCode);
          return { ...changed, code: !code || taken.includes(code) ? nextCode(all) : code };
        });
        const isRenumbered = shownCode !== '' && record.code !== normalizeServiceCode(shownCode);
        return { record, isNew, newCode: isRenumbered ? record.code : null };
      }),
    );
  }
}
