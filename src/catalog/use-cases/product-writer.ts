import type { AuditCaptureInput, AuditWriter } from '@/audit/model/event.ts';
import { isOpenEncounterStatus } from '@/encounters/domain/model/status.ts';
import type { ActingUser } from '@/identity/model/user.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import type { MovementLedger } from '../model/movement-ledger.ts';
import type { Product } from '../model/product-record.ts';
import { roundQuantity } from '../model/quantity.ts';
import type { InventoryMovement } from '../model/stock-types.ts';

export interface ProductWriterDependencies {
  stores: Pick<Stores, 'products' | 'inventoryMovements' | 'encounters'>;
  records: Pick<RecordWriters, 'products' | 'inventoryMovements'>;
  ledger: MovementLedger;
  auditService: AuditWriter;
  transaction: TransactionRunner;
}

/** What an operation makes of a product. */
export interface ProductChange {
  product: Product;
  /** They explain each change of the stock. */
  movements?: readonly InventoryMovement[];
  /** Of one stock unit, typed over a mistyped one. */
  correctedCost?: { mistyped: number; unitCost: number };
  /** For stock that somebody changed by hand: why, and how much there was before. */
  stockAudit?: { reason: string; previousStock: number };
  identityAudit?: { before: Partial<Product>; after: Partial<Product>; reason: string };
}

/** Stores a product with its movements and the traces of who changed it: all of it, or nothing. */
export class ProductWriter {
  private readonly deps: ProductWriterDependencies;

  constructor(deps: ProductWriterDependencies) {
    this.deps = deps;
  }

  /**
   * `decide` is given the product as it now stands. A copy from when a form or dialog was opened would bring back
   * stock that was sold meanwhile.
   */
  async change(
    id: string,
    user: ActingUser,
    decide: (
      stored: Product | undefined,
      isSold: boolean,
      counts: readonly InventoryMovement[],
    ) => ProductChange,
  ): Promise<Product> {
    const { stores, records, ledger, transaction } = this.deps;
    return transaction.run(async () => {
      const isSold = await stores.products.hasMovements(id);
      const counts = await stores.inventoryMovements.listCounted(id);
      let change: Omit<ProductChange, 'product'> = {};
      const product = await records.products.change(id, (stored) => {
        const { product: changed, ...rest } = decide(stored, isSold, counts);
        change = rest;
        return changed;
      });
      await ledger.record(change.movements ?? [], product.updatedAt);
      if (change.correctedCost) await this.correctOpenVisits(id, change.correctedCost);
      await this.audit(product, user, change);
      return product;
    });
  }

  /** What they have taken already bears the mistyped cost, and would be sold at a loss. Closed visits keep their profit. */
  private async correctOpenVisits(
    productId: string,
    { mistyped, unitCost }: NonNullable<ProductChange['correctedCost']>,
  ) {
    const { stores, records } = this.deps;
    const ofProduct = await stores.inventoryMovements.listByProductId(productId);
    const moved = ofProduct.filter((movement) => movement.unitCost === mistyped);
    const visits = await stores.encounters.getMany(moved.map(({ encounterId }) => encounterId));
    for (const movement of moved) {
      const visit = visits.get(movement.encounterId);
      if (visit && isOpenEncounterStatus(visit.status))
        await records.inventoryMovements.put({ ...movement, unitCost });
    }
  }

  private async audit(product: Product, user: ActingUser, change: Omit<ProductChange, 'product'>) {
    const { movements = [], stockAudit, identityAudit } = change;
    if (stockAudit) {
      for (const movement of movements)
        await this.capture(product, user, describeStock(movement, stockAudit, product));
    }
    if (identityAudit) {
      const { before, after, reason } = identityAudit;
      await this.capture(product, user, {
        eventType: 'catalog.product.identity.edited',
        payload: { productId: product.id, changedFields: Object.keys(before), reason },
        before,
        after,
      });
    }
  }

  private capture(
    { id }: Product,
    user: ActingUser,
    event: Pick<AuditCaptureInput, 'eventType'> & Partial<AuditCaptureInput>,
  ) {
    return this.deps.auditService.capture({
      entityName: 'product',
      entityId: id,
      aggregateId: id,
      actor: { id: user?.id ?? 'unknown-user', login: user?.login, role: user?.role },
      module: 'catalogo',
      syncStatus: 'queued',
      retentionClass: 'regulated',
      ...event,
    });
  }
}

/** Each carries the stock before and after the whole operation. */
function describeStock(
  movement: InventoryMovement,
  { reason, previousStock }: NonNullable<ProductChange['stockAudit']>,
  product: Product,
) {
  const nextStock = product.stockQuantity;
  const isIncrease = nextStock >= previousStock;
  const change = roundQuantity(isIncrease ? movement.quantity : -movement.quantity);
  return {
    eventType: 'catalog.product.stock.adjusted',
    occurredAt: movement.occurredAt,
    correlationId: movement.correlationId,
    causationId: movement.id,
    payload: {
      productId: product.id,
      productName: product.name,
      movementId: movement.id,
      idempotencyKey: movement.idempotencyKey,
      batchNumber: movement.batchNumber,
      direction: isIncrease ? 'increase' : 'decrease',
      reason,
      sourceType: movement.sourceType,
    },
    before: { stockQuantity: previousStock },
    after: { stockQuantity: nextStock },
    diff: {
      stockQuantity: { before: previousStock, after: nextStock },
      adjustmentQuantity: { before: 0, after: change },
    },
  };
}
