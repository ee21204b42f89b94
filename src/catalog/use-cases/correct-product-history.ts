/*
 * Corrects sales that were booked under a wrong name or on a wrong product. A request is checked
 * for permission and reason, then runs in one transaction: find both products and the matching
 * lines, work out the new lines, move stock if the products differ, write, and record an audit
 * event. When source and target are the same product, only names change and stock is left alone.
 * The audit event also serves as memory, because a repeated request that would change nothing is
 * answered with the earlier event.
 */
import type { AuditWriter } from '@/audit/model/event.ts';
import {
  HISTORY_CORRECTED_EVENT,
  type HistoryCorrection,
  historyCorrectionDedupeKey,
  moveHeldStock,
} from '@/encounters/domain/model/history-correction.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import {
  isSoldProduct,
  nameOfSoldItem,
  normalizeItemNameKey,
} from '@/encounters/domain/model/misnamed-items.ts';
import { can } from '@/identity/model/permission-checks.ts';
import type { ActingUser } from '@/identity/model/user.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import { ensureLegacyBaselineBatch } from '../model/batches.ts';
import type { MovementLedger } from '../model/movement-ledger.ts';
import type { Product } from '../model/product-record.ts';
import type { InventoryMovement } from '../model/stock-types.ts';

interface Dependencies {
  stores: Pick<Stores, 'products' | 'encounterItems' | 'inventoryMovements' | 'audit'>;
  records: Pick<RecordWriters, 'products' | 'encounterItems'>;
  ledger: MovementLedger;
  auditService: AuditWriter;
  transaction: TransactionRunner;
}

export interface CorrectProductHistoryInput {
  fromProductId: string;
  /** The same product: only names are put right. */
  toProductId: string;
  /** Only sales under this name; empty for all. */
  historicalNameFilter: string;
  /**
   * Must hold more than blanks; it is trimmed before use and kept in the audit event.
   */
  reason: string;
  user: ActingUser;
}

/** What changes hands while a line is given to the right product. */
interface Moved {
  source: Product;
  target: Product;
  /**
   * Reversals give stock back to the source, outs take it from the target.
   */
  reversals: InventoryMovement[];
  outs: InventoryMovement[];
  /**
   * The lines as they will be stored, except for their time of change, which is set on writing.
   */
  items: EncounterItem[];
}

/** Gives past sales the right name, or the right product together with the stock that they used. */
export class CorrectProductHistoryUseCase {
  private readonly deps: Dependencies;

  constructor(deps: Dependencies) {
    this.deps = deps;
  }

  /**
   * Permission and reason are checked before the transaction opens, so a request refused for
   * either reads no records.
   */
  execute(input: CorrectProductHistoryInput) {
    return answer(() => {
      if (!can(input.user, 'catalogo.produto.correct-history')) {
        refuse('Permissão insuficiente: catalogo.produto.correct-history necessária.', {
          code: 'PERMISSION_DENIED',
        });
      }
      const reason = input.reason.trim();
      if (!reason) {
        refuse('Motivo obrigatório para correção de histórico de produto.', { code: 'REASON_REQUIRED' });
      }
      // Lines, movements, both products and the audit event belong together, so they share one
      // transaction.
      return this.deps.transaction.run(() => this.correct({ ...input, reason }));
    });
  }

  private async correct(input: CorrectProductHistoryInput): Promise<HistoryCorrection> {
    // One moment is used for the records, the movements and the audit event of a correction.
    const now = new Date().toISOString();
    const source = await this.findProduct(input.fromProductId, 'origem', 'FROM_PRODUCT_NOT_FOUND');
    const target = await this.findProduct(input.toProductId, 'destino', 'TO_PRODUCT_NOT_FOUND');
    const items = await this.listMatchingItems(input);
    const isSameProduct = source.id === target.id;
    // Within one product the name is worked out for each line, since a line sold in another unit
    // may bear that unit's name. A line that goes to another product takes that product's plain
    // name and code.
    const renamed = items.map((item) => ({
      ...item,
      catalogItemId: target.id,
      ...(isSameProduct
        ? nameOfSoldItem(target, item)
        : { catalogItemName: target.name, catalogItemCode: target.code }),
    }));
    // Built from both products and the ids of the lines, so the same request over the same lines
    // gives the same key, whatever their names are by now.
    const dedupeKey = historyCorrectionDedupeKey(
      source.id,
      target.id,
      items.map(({ id }) => id),
    );
    // Spreading a line keeps the order of its existing keys, so an unchanged line gives the same
    // text and can be compared as JSON.
    const wouldChange = renamed.some((item, place) => JSON.stringify(item) !== JSON.stringify(items[place]));
    // The key alone doesn't prove a repetition: a line may have been moved back, or its product
    // renamed, since that event. An earlier event is therefore looked up just when no line would
    // change. If none is found, the correction goes on and is recorded.
    const earlier = wouldChange ? undefined : await this.findEarlier(dedupeKey);
    // With empty lists the counts come out as 0, while the stocks are those of the products as
    // they are now.
    if (earlier) return describe({ source, target, reversals: [], outs: [], items: [] }, earlier, false);

    const moved = isSameProduct
      ? { source, target, reversals: [], outs: [], items: renamed }
      : await this.moveStock(source, target, renamed, now);
    await this.write(moved, now);
    // Gets the products as they were read as well as the moved ones, so that the event can show
    // stock before and after.
    const event = await this.audit(input, { source, target }, moved, dedupeKey, now);
    return describe(moved, event.id, true);
  }

  private async findProduct(id: string, role: string, code: string): Promise<Product> {
    const product = await this.deps.stores.products.getById(id);
    return product ?? refuse(`Produto de ${role} "${id}" não encontrado.`, { code });
  }

  private async listMatchingItems(input: CorrectProductHistoryInput): Promise<EncounterItem[]> {
    // Both names are normalised before they are compared, so ' dipirona ' finds Dipirona. A filter
    // that normalises to nothing lets every sold product line through.
    const wanted = normalizeItemNameKey(input.historicalNameFilter);
    const sold = await this.deps.stores.encounterItems.listByCatalogItem(input.fromProductId);
    const items = sold
      .filter(isSoldProduct)
      .filter((item) => !wanted || normalizeItemNameKey(item.catalogItemName) === wanted);
    // Finding no line is refused, so a mistyped filter doesn't pass for a finished correction.
    if (items.length === 0) {
      refuse('Nenhum item de atendimento corresponde aos critérios de correção.', {
        code: 'NO_ITEMS_AFFECTED',
      });
    }
    return items;
  }

  private async findEarlier(dedupeKey: string): Promise<string | undefined> {
    const events = await this.deps.stores.audit.listByType(HISTORY_CORRECTED_EVENT);
    // An event without a payload simply doesn't match.
    return events.find(({ payload }) => payload?.['dedupeKey'] === dedupeKey)?.id;
  }

  /** Exactly what the lines hold goes back to its lots, and the same leaves those of the right product. */
  private async moveStock(
    source: Product,
    target: Product,
    items: readonly EncounterItem[],
    now: string,
  ): Promise<Moved> {
    // Read once for the source product; each line then picks its own movements that aren't
    // deleted.
    const ledger = await this.deps.stores.inventoryMovements.listByProductId(source.id);
    const moved: Moved = {
      source: ensureLegacyBaselineBatch(source, now, 'correction-from'),
      target: ensureLegacyBaselineBatch(target, now, 'correction-to'),
      reversals: [],
      outs: [],
      items: [],
    };
    for (const item of items) {
      const movements = ledger.filter(
        ({ sourceItemId, deletedAt }) => sourceItemId === item.id && !deletedAt,
      );
      // Every step starts from the products as the step before left them. If the first line takes
      // the last unit of a lot, the second has to draw on another; starting each from the stored
      // products would hand out that unit twice.
      const step = moveHeldStock(moved, { item, movements, now });
      moved.source = step.source;
      moved.target = step.target;
      // The lists gather the movements of all lines, so they can be recorded in one go after the
      // last step.
      moved.reversals.push(...step.reversals);
      moved.outs.push(...step.outs);
      moved.items.push(step.item);
    }
    return moved;
  }

  /**
   * Nothing is written until the stock for all lines has been worked out, so a refusal for one
   * line comes before the first write.
   */
  private async write({ source, target, items, reversals, outs }: Moved, now: string): Promise<void> {
    const { records, ledger } = this.deps;
    await Promise.all(items.map((item) => records.encounterItems.put({ ...item, updatedAt: now })));
    await ledger.record([...reversals, ...outs], now);
    // For a mere renaming both are the same product and no stock has moved, so the product itself
    // isn't touched.
    if (source.id === target.id) return;
    // Read a moment ago in this very transaction.
    await records.products.put({ ...source, updatedAt: now });
    await records.products.put({ ...target, updatedAt: now });
  }

  private audit(
    { user, historicalNameFilter, reason }: CorrectProductHistoryInput,
    before: Pick<Moved, 'source' | 'target'>,
    moved: Moved,
    dedupeKey: string,
    now: string,
  ) {
    const { source, target, items, reversals, outs } = moved;
    // These keys become the names in the diff, each going from 0 to the length of its list. One
    // line taken from one lot and given from two shows 1 reversed movement and 2 new outs.
    const counted = { reappointedItems: items, reversedMovements: reversals, newOuts: outs };
    return this.deps.auditService.capture({
      eventType: HISTORY_CORRECTED_EVENT,
      entityName: 'product',
      entityId: source.id,
      aggregateId: source.id,
      actor: { id: user?.id ?? 'unknown-user', login: user?.login, role: user?.role },
      occurredAt: now,
      module: 'catalogo',
      payload: {
        dedupeKey,
        fromProductId: source.id,
        toProductId: target.id,
        historicalNameFilter: historicalNameFilter.trim() || null,
        reason,
        reappointedItemIds: items.map(({ id }) => id),
        reversalMovementIds: reversals.map(({ id }) => id),
        newOutMovementIds: outs.map(({ id }) => id),
      },
      before: stocksOf(before),
      after: stocksOf(moved),
      diff: Object.fromEntries(
        Object.entries(counted).map(([name, list]) => [name, { before: 0, after: list.length }]),
      ),
      syncStatus: 'queued',
      retentionClass: 'regulated',
    });
  }
}

/**
 * Serves both sides of the audit event: the products as read, and the products after the move.
 */
function stocksOf({ source, target }: Pick<Moved, 'source' | 'target'>) {
  return { fromProductStock: source.stockQuantity, toProductStock: target.stockQuantity };
}

/**
 * Counts come from the lists and stocks from the products, so the same function answers for a
 * fresh correction and for a repeated one, whose lists are empty.
 */
function describe(
  { source, target, items, reversals, outs }: Moved,
  auditEventId: string,
  applied: boolean,
): HistoryCorrection {
  return {
    applied,
    reappointedItems: items.length,
    reversedMovements: reversals.length,
    newOuts: outs.length,
    fromProductStockAfter: source.stockQuantity,
    toProductStockAfter: target.stockQuantity,
    auditEventId,
  };
}
