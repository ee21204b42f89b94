/*
 * Moves a quantity of one product between two locations. The permission is checked first; then the
 * plan, the changed lots and the ledger movements are all worked out inside the callback given to
 * the product writer, from the product as stored. A refusal at any step ends the work, and the
 * caller gets an answer without success.
 */
import { can } from '@/identity/model/permission-checks.ts';
import type { ActingUser } from '@/identity/model/user.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import { ensureLegacyBaselineBatch } from '../model/batches.ts';
import { buildTransferMovements } from '../model/stock-movements.ts';
import { planStockTransfer } from '../model/transfer.ts';
import type { ProductWriter } from './product-writer.ts';

export interface TransferStockInput {
  productId: string;
  fromLocationId: string;
  toLocationId: string;
  quantity: number;
  user: ActingUser;
}

/** Moves stock from one place to another; the clinic has as much as before. */
export class TransferStockUseCase {
  private readonly products: ProductWriter;

  constructor(products: ProductWriter) {
    this.products = products;
  }

  execute({ productId, user, ...transfer }: TransferStockInput) {
    return answer(async () => {
      if (!can(user, 'catalogo.produto.stock.adjust')) {
        refuse('Permissão catalogo.produto.stock.adjust necessária para transferir estoque.');
      }
      // Taken once, so that lots, movements, updatedAt and correlationId bear the same instant.
      const now = new Date().toISOString();
      const product = await this.products.change(productId, user, (stored) => {
        if (!stored) refuse('Produto não encontrado para transferência.');
        const base = ensureLegacyBaselineBatch(stored, now, 'catalog-stock-transfer');
        const plan = planStockTransfer({ ...transfer, batches: base.batches, now });
        if (!plan.ok) refuse(plan.error);
        const route = {
          ...transfer,
          product: base,
          occurredAt: now,
          correlationId: `transfer:${productId}:${now}`,
        };
        // The lots come from the plan, which was made on base and not on stored, so base is what
        // has to be saved. Its stockQuantity stays untouched.
        return {
          product: { ...base, batches: plan.batches, updatedAt: now },
          movements: plan.lines.flatMap((line) => buildTransferMovements(line, route)),
        };
      });
      return { product };
    });
  }
}
