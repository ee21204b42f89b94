/*
 * Takes a product out by marking it as deleted, after checking permission and, for a product with
 * movements, the password. The record itself stays in the store with the moment of its deletion,
 * so past sales can still point to it.
 */
import { can } from '@/identity/model/permission-checks.ts';
import type { ActingUser } from '@/identity/model/user.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';

interface Dependencies {
  stores: Pick<Stores, 'products'>;
  records: Pick<RecordWriters, 'products'>;
  /** Whether it is the password of the person who is signed in. */
  confirmPassword: (password: string) => Promise<boolean>;
}

export interface DeleteProductInput {
  productId: string;
  password: string;
  user: ActingUser;
}

/** What visits have sold is only deleted against the password. */
export class DeleteProductUseCase {
  private readonly deps: Dependencies;

  constructor(deps: Dependencies) {
    this.deps = deps;
  }

  execute({ productId, password, user }: DeleteProductInput) {
    return answer(async () => {
      const { stores, records, confirmPassword } = this.deps;
      if (!can(user, 'catalogo.produto.delete')) {
        refuse('Permissão insuficiente: catalogo.produto.delete necessária.');
      }
      // The password is asked for just when there are movements; without them the second check
      // doesn't run and whatever was typed is ignored. The refusal names the field so that a form
      // can show it there.
      if ((await stores.products.hasMovements(productId)) && !(await confirmPassword(password))) {
        refuse('Senha master inválida.', { errors: { password: 'Senha master inválida.' } });
      }
      const now = new Date().toISOString();
      // An unknown id is refused here, after the checks, and nothing is marked.
      await records.products.change(productId, (stored) => {
        if (!stored) refuse('Produto não encontrado para exclusão.');
        return { ...stored, deletedAt: now, updatedAt: now };
      });
      return { productId };
    });
  }
}
