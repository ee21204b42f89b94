/*
 * Saves a product form against the record as it stands in the store, not as it stood when the form
 * opened. The form is validated first. Then the callback given to `ProductWriter.change` applies
 * it, sets the counted stock and checks the permissions, so a refusal there comes before the
 * product is written. What the callback returns tells the writer which movements, cost correction
 * and audit events to store along with the product. Files are deleted last, once the change has
 * gone through.
 */
import { can } from '@/identity/model/permission-checks.ts';
import type { ActingUser } from '@/identity/model/user.ts';
import { answer, refuse, refuseErrors } from '@/lib/refusal.ts';
import { pickFields } from '@/lib/values.ts';
import { logger } from '@/platform/log.ts';
import { applyProductForm, type EditedProduct, readCountedStock } from '../model/edited-product.ts';
import { isOneMistyped } from '../model/mistyped-costs.ts';
import { changesPrices, PRICES_LOCKED } from '../model/price-changes.ts';
import {
  changedIdentityFields,
  describeIdentityEdit,
  describeLockedIdentity,
  IDENTITY_LOCKED,
  IDENTITY_NEEDS_CONFIRMATION,
} from '../model/product-identity.ts';
import type { Product, ProductAsset } from '../model/product-record.ts';
import { validateProductForm } from '../model/product-validation.ts';
import { STOCK_QUANTITY_EPSILON } from '../model/quantity.ts';
import { getProductUnitCost } from '../model/sale-units.ts';
import { applyManualStockAdjustment, openStock } from '../model/stock-adjustment.ts';
import { buildManualAdjustmentMovement } from '../model/stock-movements.ts';
import type { InventoryMovement } from '../model/stock-types.ts';
import type { ProductChange, ProductWriter } from './product-writer.ts';

export interface SaveProductInput {
  edited: EditedProduct;
  /** Those that the screen lists: no two have the same barcode. */
  products: readonly Product[];
  user: ActingUser;
  /** The user knows that past sales will show the new name, and has given the password. */
  isIdentityConfirmed?: boolean;
}

const IDENTITY_REASON = 'Edição de identidade de produto com histórico, confirmada por Administrador/Master.';

export class SaveProductUseCase {
  private readonly products: ProductWriter;
  private readonly deleteFile: (key: string) => Promise<void>;

  constructor(products: ProductWriter, deleteFile: (key: string) => Promise<void>) {
    this.products = products;
    this.deleteFile = deleteFile;
  }

  execute({ edited, products, user, isIdentityConfirmed = false }: SaveProductInput) {
    return answer(async () => {
      const { id } = edited.typed;
      refuseErrors(validateProductForm(edited, products));
      // One moment for the whole save: the product, its movements and their correlation id all use
      // it.
      const now = new Date().toISOString();
      // Set inside the callback, since after the change the store no longer tells which files the
      // product had or whether it existed at all.
      let before: Product | undefined;
      const record = await this.products.change(id, user, (stored, isSold, counts) => {
        before = stored;
        const product = applyProductForm(stored, edited, now);
        const counted = countStock({ stored, product, counts }, edited, user, now);
        // `product` must stay last: it replaces the one spread in from `counted`. The conditions
        // that fail spread nothing, so their keys are absent and the writer skips those steps.
        return {
          ...counted,
          ...(stored &&
            isCostCorrected(stored, product) && {
              correctedCost: { mistyped: stored.lastCost, unitCost: product.lastCost },
            }),
          ...(stored && isSold && guardIdentity(stored, product, user, isIdentityConfirmed)),
          product: guardPrices(stored, counted.product, user),
        };
      });
      await this.deleteDroppedFiles(before?.assets ?? [], record.assets);
      return { record, isNew: !before };
    });
  }

  /** Only now: a form that was left without a save still shows them. */
  private async deleteDroppedFiles(before: readonly ProductAsset[], kept: readonly ProductAsset[]) {
    const keptKeys = kept.map(({ localBlobId }) => localBlobId);
    for (const { localBlobId } of before) {
      // With files a and b before, and b and c kept, only a is deleted. An asset without a local
      // key has no file here to remove.
      if (!localBlobId || keptKeys.includes(localBlobId)) continue;
      // By now the product is saved, so a file that can't be removed is logged and must not turn
      // the save into a failure.
      await this.deleteFile(localBlobId).catch((error: unknown) =>
        logger
          .module('catalog')
          .warn('Falha ao remover arquivo local do produto.', { localBlobId, error: String(error) }),
      );
    }
  }
}

/** Whether what was taken so far cost something else, too. */
function isCostCorrected(stored: Product, { lastCost, stockUnit }: Product): boolean {
  // A bottle that was taken costs no less once the others are counted in millilitres.
  if (stored.lastCost === 0 || stockUnit !== stored.stockUnit) return false;
  // Dearer by a little, it is what the supplier asks from now on: visits that wait for their batch cost what they did.
  return lastCost < stored.lastCost || isOneMistyped(lastCost, stored.lastCost);
}

/**
 * `stored` gives the stock before the count. `product` is the same record with the form already
 * applied, but not yet the counted stock.
 */
interface CountedProduct {
  stored: Product | undefined;
  product: Product;
  counts: readonly InventoryMovement[];
}

/** Sets what somebody counted against the stock as it stands now. */
function countStock(
  { stored, product, counts }: CountedProduct,
  edited: EditedProduct,
  user: ActingUser,
  now: string,
): ProductChange {
  // A new product counts from 0, so any stock typed for it is an adjustment with a movement and a
  // reason.
  const previousStock = stored?.stockQuantity ?? 0;
  // Without a count the stock stays as stored. `??` lets a counted 0 through, which `||` would
  // take for no count.
  const counted = readCountedStock(edited) ?? previousStock;
  // Differences within the tolerance are no adjustment. Returning before the checks lets a user
  // without the stock permission save other fields.
  if (Math.abs(counted - previousStock) <= STOCK_QUANTITY_EPSILON) return { product };
  const { stockAdjustmentReason, stockAdjustmentBatchNumber } = edited.typed;
  const reason = stockAdjustmentReason.trim();
  // Both errors are gathered before refusing, so the form can show them together; `undefined`
  // means that the field is fine.
  refuseErrors({
    stockQuantity: can(user, 'catalogo.produto.stock.adjust')
      ? undefined
      : 'Permissão catalogo.produto.stock.adjust necessária para ajustar estoque manualmente.',
    stockAdjustmentReason: reason ? undefined : 'Informe o motivo do ajuste manual de estoque.',
  });
  // Taken from the product with the form applied, so a cost typed in the same save also values the
  // counted units.
  const unitCost = getProductUnitCost(product);
  // A new product has no batches to adjust, so its stock is opened instead, and the typed batch
  // number isn't used.
  const adjusted = stored
    ? applyManualStockAdjustment(product, counted, now, unitCost, stockAdjustmentBatchNumber, counts)
    : openStock(product, counted, now, unitCost);
  // Read from the adjusted product rather than from `counted`, so the movements state the stock
  // that is really stored.
  const nextStock = adjusted.product.stockQuantity;
  const operation = {
    product: adjusted.product,
    occurredAt: now,
    correlationId: `manual-adjustment:${product.id}:${now}`,
    previousStock,
    nextStock,
  };
  // Each allocation becomes one movement: a count spread over two batches gives two, tied together
  // by one correlation id. The writer audits each of them with the same reason.
  return {
    product: adjusted.product,
    movements: adjusted.allocations.map((allocation) =>
      buildManualAdjustmentMovement(allocation, reason, operation),
    ),
    stockAudit: { reason, previousStock },
  };
}

/**
 * Runs only for products that have been sold. An empty object means that no identity field changed
 * and nothing needs an audit event.
 */
function guardIdentity(stored: Product, product: Product, user: ActingUser, isConfirmed: boolean) {
  const fields = changedIdentityFields(stored, product);
  if (fields.length === 0) return {};
  if (!can(user, 'catalogo.produto.identity.edit')) {
    refuse(describeLockedIdentity(stored, fields), { code: IDENTITY_LOCKED });
  }
  if (!isConfirmed) refuse(describeIdentityEdit(stored, fields), { code: IDENTITY_NEEDS_CONFIRMATION });
  // Both sides hold just the changed fields; the writer reads the list of changed fields from the
  // keys of `before`.
  return {
    identityAudit: {
      before: pickFields(stored, fields),
      after: pickFields(product, fields),
      reason: IDENTITY_REASON,
    },
  };
}

/**
 * Refuses or hands the product back as it came, so the call can stand in the returned object.
 * Prices are compared with the stored record, and the permission matters only if they differ.
 */
function guardPrices(stored: Product | undefined, product: Product, user: ActingUser): Product {
  if (changesPrices(stored, product) && !can(user, 'catalogo.produto.price.edit')) {
    refuse(PRICES_LOCKED);
  }
  return product;
}
