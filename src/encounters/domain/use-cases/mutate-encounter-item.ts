/*
 * Runs each change to a visit's lines through the same frame, `changeLine`: one transaction that
 * reads the visit, refuses a closed one, applies the change and then settles the vaccinations.
 * Adding, updating and merging go on through `store`, which respects what is already stored of the
 * line. Deleting goes straight to `storeWithStock`, where the stock is reconciled and the line
 * written. What comes back is the line as stored, with texts for the stock alerts.
 */
import { roundQuantity } from '@/catalog/model/quantity.ts';
import { createId } from '@/lib/ids.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import { pickFields } from '@/lib/values.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import { roundToTwoDecimals } from '../model/amounts.ts';
import type { Encounter } from '../model/encounter.ts';
import { stockModeOf } from '../model/inventory-state.ts';
import type { EncounterItem } from '../model/item.ts';
import { withStockOf } from '../model/item-stock-state.ts';
import { isOpenEncounterStatus } from '../model/status.ts';
import { describeItemDeficit } from '../model/stock-alert-texts.ts';
import { lineTotal } from '../model/visit-totals.ts';
import type { EncounterInventoryReconciler } from './encounter-inventory.ts';
import { type EncounterActor, type EncounterRecords, requirePermission } from './encounter-records.ts';
import type { VisitVaccinations } from './visit-vaccinations.ts';

interface MutateItemDependencies {
  stores: Pick<Stores, 'encounterItems'>;
  /**
   * Written here only where the reconciler hands back the very line it was given.
   */
  records: Pick<RecordWriters, 'encounterItems'>;
  encounterRecords: EncounterRecords;
  inventory: EncounterInventoryReconciler;
  vaccinations: VisitVaccinations;
  transaction: TransactionRunner;
}

interface ActingPerson {
  actor: EncounterActor;
  userPermissions: readonly string[];
}

interface ConsumptionPlace {
  /** Where the line's stock is taken from; without it, from where the stored visit says. */
  consumptionLocationId?: string | undefined;
}

/** Adds, changes and removes the lines of an open visit; products bring their stock with them, or give it back. */
export class MutateEncounterItemUseCase {
  private readonly deps: MutateItemDependencies;

  constructor(deps: MutateItemDependencies) {
    this.deps = deps;
  }

  /**
   * The item names its own visit, and the rest of the input is only the place its stock comes
   * from.
   */
  addItem({ item, ...place }: ConsumptionPlace & { item: EncounterItem }) {
    return this.changeLine(item.encounterId, (encounter) => this.store(encounter, item, place));
  }

  updateItem(input: ConsumptionPlace & ActingPerson & { next: EncounterItem }) {
    const { next, actor, userPermissions, ...place } = input;
    return this.changeLine(next.encounterId, async (encounter) => {
      // Read before `store` writes: afterwards the old price would be gone, both for the
      // permission and for the audit event.
      const previous = await this.deps.stores.encounterItems.getById(next.id);
      if (previous && previous.unitPrice !== next.unitPrice) {
        const denial = 'Somente admin/master pode alterar valor ou desconto do item.';
        requirePermission(userPermissions, 'atendimentos.item.value.edit', denial);
      }
      const outcome = await this.store(encounter, next, place);
      // Compared with the line that was really stored, and within the same transaction, so a
      // failure here undoes the price change too.
      if (previous) await this.auditManualPriceChange(previous, outcome.item, actor);
      return outcome;
    });
  }

  /** Adds the quantity and discount of a new line to one that is already there. */
  mergeItems(input: ConsumptionPlace & { existing: EncounterItem; incoming: EncounterItem }) {
    const { existing, incoming, ...place } = input;
    return this.changeLine(existing.encounterId, async (encounter) => {
      // The stored line wins over the caller's copy, which may be out of date; the copy serves
      // only where nothing is stored.
      const stored = (await this.deps.stores.encounterItems.getById(existing.id)) ?? existing;
      const quantity = roundQuantity(stored.quantity + incoming.quantity);
      const discountAmount = roundToTwoDecimals(stored.discountAmount + incoming.discountAmount);
      const added = pickFields(incoming, ['id', 'quantity', 'discountAmount']);
      // All but quantity, discount and additions stays as on the stored line, its unit price too.
      // With 2 and a discount of 5.00 stored, an incoming 1 with 2.50 gives 3 and 7.50, and
      // `additions` gains an entry with the incoming id, 1 and 2.50.
      const merged = { ...stored, quantity, discountAmount, additions: [...(stored.additions ?? []), added] };
      // The total is worked out from the merged line, since the one spread from the stored line
      // still belongs to the old quantity.
      return this.store(encounter, { ...merged, totalPrice: lineTotal(merged) }, place);
    });
  }

  deleteItem(input: ActingPerson & { item: Pick<EncounterItem, 'id' | 'encounterId'> }) {
    const { item, actor, userPermissions } = input;
    return this.changeLine(item.encounterId, async ({ encounterNumber }) => {
      // Whoever began a draft may throw it away with all its lines.
      if (encounterNumber) {
        const denial = 'Somente admin/master pode excluir itens lançados.';
        requirePermission(userPermissions, 'atendimentos.item.delete', denial);
      }
      const now = new Date().toISOString();
      const stored = await this.deps.stores.encounterItems.getById(item.id);
      // Deleting twice succeeds without effect: no second reconciling of stock and no second audit
      // event. For a line that was never stored, `item` is undefined.
      if (!stored || stored.deletedAt) return { item: stored, stockAlerts: [] };
      // The stored line is marked as deleted, not erased, and reconciled with mode `none`,
      // whatever mode the visit itself would call for.
      const removed = await this.storeWithStock({ ...stored, deletedAt: now }, { mode: 'none', now });
      if (stored.type === 'product') await this.auditItemRemoval(stored, actor, now);
      return removed;
    });
  }

  private changeLine<Outcome extends object>(
    encounterId: string,
    change: (encounter: Encounter) => Promise<Outcome>,
  ) {
    return answer(() =>
      this.deps.transaction.run(async () => {
        // Read inside the transaction, so the status is checked on the visit that the change then
        // works with.
        const encounter = await this.deps.encounterRecords.find(encounterId);
        if (!isOpenEncounterStatus(encounter.status)) {
          refuse('Este atendimento já foi encerrado e não aceita mudanças nos itens.');
        }
        // The change has to be finished before `settle` runs, which looks at the vaccinations in
        // the light of the lines as they now are.
        const outcome = await change(encounter);
        // An animal whose line is gone counted as vaccinated until the visit was saved.
        await this.deps.vaccinations.settle(encounter, new Date().toISOString());
        return outcome;
      }),
    );
  }

  private async store(
    encounter: Encounter,
    item: EncounterItem,
    { consumptionLocationId }: ConsumptionPlace,
  ) {
    // Needed three times below: for the line's stock state, for a deletion to keep, and for
    // following a vaccination.
    const stored = await this.deps.stores.encounterItems.getById(item.id);
    const line = withStockOf(item, stored);
    // An edit doesn't bring back a line deleted meanwhile: it keeps its `deletedAt` and takes mode
    // `none`. Otherwise the visit decides the mode, and a place given with the call goes before
    // the visit's own.
    const outcome = await this.storeWithStock(
      stored?.deletedAt ? { ...line, deletedAt: stored.deletedAt } : line,
      {
        mode: stored?.deletedAt ? 'none' : stockModeOf(encounter),
        locationId: consumptionLocationId ?? encounter.consumptionLocationId,
        now: new Date().toISOString(),
      },
    );
    // A new line has no earlier state to follow from. The outcome's item is passed, not the typed
    // one, as reconciling may have replaced it.
    if (stored) await this.deps.vaccinations.followLine(encounter, stored, outcome.item);
    return outcome;
  }

  private async storeWithStock(
    line: EncounterItem,
    target: Parameters<EncounterInventoryReconciler['reconcile']>[1],
  ) {
    const { items, alerts } = await this.deps.inventory.reconcile([line], target);
    // The reconciler takes a list, but is given one line here; if it returns none, the line passed
    // in stands.
    const [item = line] = items;
    // Whose stock has moved is stored with it.
    if (item === line) await this.deps.records.encounterItems.put(line);
    return { item, stockAlerts: alerts.map(describeItemDeficit) };
  }

  private async auditManualPriceChange(previous: EncounterItem, next: EncounterItem, actor: EncounterActor) {
    // Changes of quantity or discount alone leave no event of this kind.
    if (previous.unitPrice === next.unitPrice) return;
    await this.deps.encounterRecords.audit(actor, next.updatedAt, {
      entityName: 'encounterItem',
      entityId: previous.id,
      eventType: 'atendimento_item_preco_alterado',
      payload: {
        encounterId: previous.encounterId,
        itemId: previous.id,
        catalogItemId: previous.catalogItemId,
        catalogItemName: previous.catalogItemName,
        previousUnitPrice: previous.unitPrice,
        newUnitPrice: next.unitPrice,
        quantity: next.quantity,
      },
    });
  }

  private async auditItemRemoval(item: EncounterItem, actor: EncounterActor, now: string) {
    // The event has no record of its own to point to, so one new id serves as both `entityId` and
    // the payload's `id`.
    const id = createId('inventory-event');
    await this.deps.encounterRecords.audit(actor, now, {
      entityName: 'inventoryEvent',
      entityId: id,
      eventType: 'inventory.item_removed',
      payload: {
        id,
        productId: item.catalogItemId,
        quantity: roundQuantity(item.quantity),
        type: 'ITEM_REMOVED',
        referenceId: item.encounterId,
        createdAt: now,
        encounterItemId: item.id,
        catalogItemName: item.catalogItemName,
      },
    });
  }
}
