/*
 * Takes a quantity out of a product's lots and records why. Permission and quantity are checked
 * before the product is read; the lots are then chosen inside the product writer's callback, which
 * returns the changed product, one movement for each allocation and the reason for the audit. The
 * choice of lots has two ways, one for the product as a whole and one for a single location.
 */
import { can } from '@/identity/model/permission-checks.ts';
import type { ActingUser } from '@/identity/model/user.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import { getPhysicalStock } from '../model/batch-quantities.ts';
import { ensureLegacyBaselineBatch } from '../model/batches.ts';
import { allocateStockDecreaseFefo } from '../model/fefo.ts';
import type { Product } from '../model/product-record.ts';
import { STOCK_QUANTITY_EPSILON } from '../model/quantity.ts';
import { getProductUnitCost } from '../model/sale-units.ts';
import { type AdjustedStock, applyStockDecrease } from '../model/stock-adjustment.ts';
import { buildWriteOffMovement } from '../model/stock-movements.ts';
import { WRITE_OFF_REASON_LABELS, type WriteOffReason } from '../model/stock-vocabulary.ts';
import { availableQuantityAtLocation } from '../model/transfer.ts';
import type { ProductWriter } from './product-writer.ts';

export interface WriteOffStockInput {
  productId: string;
  quantity: number;
  reasonCode: WriteOffReason;
  note: string;
  /** Empty: whatever expires first. */
  batchNumber: string;
  /** Empty: wherever the product lies. */
  locationId: string;
  user: ActingUser;
}

/** Takes lost, broken or expired goods out of the stock. */
export class WriteOffStockUseCase {
  private readonly products: ProductWriter;

  constructor(products: ProductWriter) {
    this.products = products;
  }

  execute(input: WriteOffStockInput) {
    return answer(async () => {
      const { user, quantity, reasonCode, locationId } = input;
      if (!can(user, 'catalogo.produto.stock.adjust')) {
        refuse('Permissão catalogo.produto.stock.adjust necessária para dar baixa em estoque.');
      }
      // Written as a negation so that NaN is refused too; quantity <= 0 would let it pass.
      if (!(quantity > 0)) refuse('Informe uma quantidade de baixa maior que zero.');
      const now = new Date().toISOString();
      const note = input.note.trim();
      const product = await this.products.change(input.productId, user, (stored) => {
        if (!stored) refuse('Produto não encontrado para baixa.');
        const base = ensureLegacyBaselineBatch(stored, now, 'catalog-write-off');
        const taken = takeFromLots(base, input, now);
        if (taken.allocations.length === 0) refuse('Nenhum lote disponível para a baixa solicitada.');
        // Both stock figures are the product's total over its locations: 2.5 written off in a
        // truck that holds 5 of 10 goes from 10 to 7.5.
        const operation = {
          product: taken.product,
          occurredAt: now,
          correlationId: `write-off:${stored.id}:${now}`,
          previousStock: base.stockQuantity,
          nextStock: taken.product.stockQuantity,
        };
        // The reason ends after the label when the trimmed note is empty: "Baixa (Quebra)" alone,
        // or "Baixa (Quebra): Caiu no piso".
        return {
          product: { ...taken.product, updatedAt: now },
          movements: taken.allocations.map((allocation) =>
            buildWriteOffMovement(allocation, { reasonCode, note, locationId }, operation),
          ),
          stockAudit: {
            reason: `Baixa (${WRITE_OFF_REASON_LABELS[reasonCode]})${note && `: ${note}`}`,
            previousStock: base.stockQuantity,
          },
        };
      });
      return { product };
    });
  }
}

/**
 * Chooses the lots and returns the product without the goods, saving nothing. It may refuse, so it
 * has to be called inside answer.
 */
function takeFromLots(product: Product, input: WriteOffStockInput, occurredAt: string): AdjustedStock {
  const { quantity, reasonCode, batchNumber, locationId } = input;
  // Shared by both ways below, so that a requested lot and the preference for expired goods hold
  // with or without a location.
  const decrease = {
    quantityToDecrease: quantity,
    requestedBatchNumber: batchNumber,
    expiredFirst: reasonCode === 'expiry',
    occurredAt,
  };
  if (!locationId) return applyStockDecrease({ ...decrease, product, unitCost: getProductUnitCost(product) });
  const available = availableQuantityAtLocation(product.batches, locationId);
  // The tolerance keeps a tiny rounding error in summed fractions from refusing a write-off of all
  // that is there. With 5 in the truck, 5.5 is still refused.
  if (quantity > available + STOCK_QUANTITY_EPSILON) {
    refuse(`Quantidade acima do disponível no local selecionado (disponível: ${available}).`);
  }
  const { batches, allocations } = allocateStockDecreaseFefo({
    ...decrease,
    batches: product.batches,
    locationId,
  });
  // The total is worked out again from the changed lots, since the allocation at a location
  // returns only lots and allocations.
  return {
    product: { ...product, batches, stockQuantity: getPhysicalStock({ ...product, batches }) },
    allocations,
  };
}
