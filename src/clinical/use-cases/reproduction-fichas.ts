/*
 * Creates, changes and removes fichas through one record writer, and answers with the stored ficha
 * or a refusal. `change` and `remove` share `store`, which normalizes the stored ficha before it
 * is changed.
 */
import { createId } from '@/lib/ids.ts';
import { answer, refuse, refuseErrors } from '@/lib/refusal.ts';
import type { RecordWriters } from '@/store/types.ts';
import { normalizeReproductionFicha, type ReproductionFicha } from '../model/reproduction.ts';
import { buildFicha, FICHA_NUMBERS, type FichaForm } from '../model/reproduction-forms.ts';
import { findUnreadableNumbers } from '../model/typed-numbers.ts';

/** The mares' seasons. Each change is made to the ficha as it is stored by then. */
export class ReproductionFichas {
  private readonly records: Pick<RecordWriters, 'reproductionFichas'>;

  constructor(records: Pick<RecordWriters, 'reproductionFichas'>) {
    this.records = records;
  }

  create(form: FichaForm) {
    return answer(async () => {
      // Collects the errors by field, so a missing mare and unreadable numbers are reported
      // together.
      refuseErrors({
        ...(!form.animalId && { animalId: 'Selecione a égua.' }),
        ...findUnreadableNumbers(form, FICHA_NUMBERS),
      });
      const id = createId('repro');
      // The id is new, so there is no stored ficha to look at and the callback ignores its
      // argument.
      return { ficha: await this.records.reproductionFichas.change(id, () => buildFicha(form, id)) };
    });
  }

  /** Deleted meanwhile, the ficha comes back: what was typed would vanish with it. */
  change(id: string, change: (ficha: ReproductionFicha) => ReproductionFicha) {
    // Looks at the stored `deletedAt` and is spread last, so it wins over what `change` returns.
    return this.store(id, (ficha) => ({ ...change(ficha), ...(ficha.deletedAt && { deletedAt: null }) }));
  }

  remove(id: string) {
    // Only marks the ficha; the row stays, which lets a later `change` bring it back.
    return this.store(id, (ficha) => ({ ...ficha, deletedAt: new Date().toISOString() }));
  }

  private store(id: string, change: (ficha: ReproductionFicha) => ReproductionFicha) {
    return answer(async () => {
      const ficha = await this.records.reproductionFichas.change(id, (stored) =>
        stored ? change(normalizeReproductionFicha(stored)) : refuse('Ficha reprodutiva não encontrada.'),
      );
      return { ficha };
    });
  }
}
