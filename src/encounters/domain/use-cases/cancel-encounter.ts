/*
 * Checks whether a visit may be cancelled, then undoes what hangs on it, all within one
 * transaction run. Status, reason and permission are tested first, then payments on live charges,
 * then money left on a charge from before a reopening. The refusals written here come before the
 * first write made here. After them the leftover money is turned into credit through
 * EncounterBilling, and cancel releases the stock, cancels the unpaid charges, stores the visit
 * and writes the audit entry.
 */
import type { Charge } from '@/finance/model/charge.ts';
import { hasReceivedMoney } from '@/finance/model/charge-balance.ts';
import { hasEffectivePayments } from '@/finance/model/receivable-rules.ts';
import { refuse } from '@/lib/refusal.ts';
import { isNonBlankText, isOneOf } from '@/lib/values.ts';
import { computeBillableTotal } from '../model/batch-amounts.ts';
import type { Encounter } from '../model/encounter.ts';
import type { EncounterItem } from '../model/item.ts';
import { readEncounterItemStockState } from '../model/item-stock-state.ts';
import { EncounterLifecycle } from '../model/lifecycle.ts';
import { isEncounterStatusTransitionAllowed, targetStockModeForStatus } from '../model/status.ts';
import { EncounterBilling } from './encounter-billing.ts';
import { answerStored, type EncounterActor, requirePermission } from './encounter-records.ts';
import type { EncounterSurroundings } from './surroundings.ts';

/**
 * The reason must hold more than blanks. The actor is the one named in the audit entries, while
 * userPermissions is what the permission checks read.
 */
export interface CancelEncounterInput {
  encounterId: string;
  reason: string;
  actor: EncounterActor;
  userPermissions: readonly string[];
}

/**
 * Ends a visit that isn't billed: its stock goes back to the shelf. While it costs something and holds money it can't be
 * cancelled.
 */
export class CancelEncounterUseCase {
  private readonly deps: EncounterSurroundings;
  private readonly billing: EncounterBilling;

  constructor(deps: EncounterSurroundings) {
    this.deps = deps;
    this.billing = new EncounterBilling(deps);
  }

  execute(input: CancelEncounterInput) {
    return answerStored('Erro ao cancelar o atendimento', () =>
      this.deps.transaction.run(async () => {
        // Read inside the transaction callback, so the status tested next belongs to the same
        // record that the later steps build on.
        const encounter = await this.deps.encounterRecords.find(input.encounterId);
        refuseForbidden(encounter, input);
        // Listed before creditPayments stores its charge. A list read afterwards could contain
        // that charge too, and cancel would then take it for an unpaid one.
        const unpaid = await this.findUnpaidCharges(encounter);
        const creditAmount = await this.creditPayments(encounter, input);
        return { encounter: await this.cancel(encounter, unpaid, input), creditAmount };
      }),
    );
  }

  private async cancel(encounter: Encounter, unpaid: readonly Charge[], input: CancelEncounterInput) {
    const { stores, encounterRecords, inventory, charges } = this.deps;
    const now = new Date().toISOString();
    // held keeps the lines as they were before the release; the audit entry below needs them to
    // tell what went back.
    const held = await stores.encounterItems.listByEncounter(encounter.id);
    const { items } = await inventory.reconcile(held, { mode: targetStockModeForStatus('cancelled'), now });
    for (const charge of unpaid) await charges.cancel(charge);

    // The snapshots get the trimmed reason, the audit entry the text as it was typed: " erro " is
    // noted as "erro". Spread last, the note wins over fields of the same name in a snapshot.
    const note = { cancelledAt: now, cancellationReason: input.reason.trim() };
    const snapshots = Object.entries(encounter.animalClinicalSnapshots);
    const cancelled = await encounterRecords.storeWithChildren({
      ...EncounterLifecycle.cancel(encounter, now),
      animalClinicalSnapshots: Object.fromEntries(
        snapshots.map(([animalId, snapshot]) => [animalId, { ...snapshot, ...note }]),
      ),
    });
    // Works on the visit as storeWithChildren returned it, so it has to come after that call.
    await this.deps.vaccinations.settle(cancelled, now);
    // Built from the visit as it was read, because previousStatus must show the status before the
    // cancellation. inventoryReleased compares by reference: a line counts as released when
    // reconcile handed back another object in its place, and it is described from the old one.
    await encounterRecords.audit(input.actor, now, {
      entityName: 'encounter',
      entityId: encounter.id,
      eventType: 'encounter_cancelled',
      payload: {
        encounterNumber: encounter.encounterNumber,
        previousStatus: encounter.status,
        reason: input.reason,
        chargesCancelled: unpaid.map(({ id }) => id),
        inventoryReleased: held.filter((item) => !items.includes(item)).map(describeReleased),
        clinicalSnapshotsMarkedCancelled: snapshots.map(([animalId]) => animalId),
      },
    });
    return cancelled;
  }

  /** What the visit still owes, by itself or with its batch. */
  private async findUnpaidCharges(encounter: Encounter): Promise<Charge[]> {
    const { stores, charges } = this.deps;
    // Charges of the visit itself come first. Without one, the active charge is looked up, which
    // may belong to a batch. So active stays undefined as soon as there is a charge of its own,
    // and the batch test at the end is skipped.
    const own = await charges.listLive(encounter.id);
    const active = own.length > 0 ? undefined : await charges.findActive(encounter);
    const owed = active ? [active] : own;
    for (const charge of owed) {
      const payments = await stores.payments.listByCharge(charge.id);
      // Another device may have stored the charge without knowing of the payment.
      if (isPaid(charge) || hasEffectivePayments(payments)) {
        // One paid charge is enough to refuse the whole cancellation, before any charge of the
        // list is cancelled.
        refuse(
          'O título financeiro deste atendimento tem pagamento registrado. Estorne o pagamento no módulo Financeiro antes de cancelar.',
          { code: 'CHARGE_PAID_BLOCKS_CANCEL' },
        );
      }
    }
    if (active?.batchCloseId) await this.refuseSharedBatch(encounter, active.batchCloseId);
    return owed;
  }

  /**
   * What was paid before the visit was reopened lies on a charge that is out of use. Emptied since, the visit can't be
   * billed again, and nobody could give the money back: it becomes the client's credit.
   */
  private async creditPayments(encounter: Encounter, input: CancelEncounterInput): Promise<number> {
    const { stores, charges } = this.deps;
    const reopened = await charges.findReopened(encounter);
    // Without a reopened charge, or with one that received no money, there is nothing to credit
    // and no further permission is asked.
    if (!reopened || !hasReceivedMoney(reopened)) return 0;
    const items = await stores.encounterItems.listByEncounter(encounter.id);
    // Past this test the visit bills nothing and the old charge has no batch. Otherwise the visit
    // has to be finalized again, so that the payment can be reversed on a charge in use.
    if (reopened.charge.batchCloseId || computeBillableTotal(encounter, items) > 0) {
      refuse(
        'Este atendimento foi reaberto com pagamento registrado. Finalize-o de novo e estorne o pagamento no módulo Financeiro antes de cancelar.',
        { code: 'CHARGE_PAID_BLOCKS_CANCEL' },
      );
    }
    const denial = 'Você não tem permissão para transformar em haver o que foi pago neste atendimento.';
    requirePermission(input.userPermissions, 'atendimentos.finalize.execute', denial);
    const now = new Date().toISOString();
    // A bill of zero without installments: measured against it, the whole payment is too much.
    // With 80 paid and a new total of 0, the credit is 80.
    const nothing = { installments: [], grossAmount: 0, discountAmount: 0, netAmount: 0, notes: '' };
    const terms = { paymentMethod: 'other', settlementMode: 'manual' } as const;
    const kept = await charges.keepOpeningPayment(reopened, now);
    // billOnKept and not rebuildWithExistingCharge, which would also consume stock and mark the
    // visit completed just before it is cancelled. It gets the records that keepOpeningPayment
    // returned, not those first found.
    const { credit } = await this.billing.billOnKept(
      { ...nothing, ...terms, encounter, actor: input.actor, now },
      kept,
    );
    return credit?.amount ?? 0;
  }

  /** Cancelled with one visit, the charge of a batch would no longer ask for the others. */
  private async refuseSharedBatch(encounter: Encounter, batchCloseId: string): Promise<void> {
    const batch = await this.deps.stores.batchCloses.getById(batchCloseId);
    const billed = batch ? await this.deps.charges.listClosedIn(batch) : [];
    // A batch that isn't found blocks nothing, nor does one that bills no visit, since every is
    // true for an empty list. If it bills e1 and e2, cancelling e1 is refused; if it bills e1
    // alone, it passes.
    if (!batch || billed.every(({ id }) => id === encounter.id)) return;
    const message = `O lote ${batch.batchNumber} ainda cobra outros atendimentos. Reabra-os antes de cancelar este.`;
    refuse(message, { code: 'INVALID_STATUS' });
  }
}

/**
 * Tests in the order status, reason, permission, so a user without the permission first hears of a
 * wrong status or an absent reason. A quote or a visit in progress needs no permission beyond this
 * point; any other status that may still change to cancelled needs the one for reverting.
 */
function refuseForbidden({ status }: Encounter, { reason, userPermissions }: CancelEncounterInput): void {
  if (!isEncounterStatusTransitionAllowed(status, 'cancelled')) {
    const message = `Não é possível cancelar um atendimento com status "${status}". Reabra o atendimento antes de cancelar.`;
    refuse(message, { code: 'INVALID_STATUS' });
  }
  if (!isNonBlankText(reason)) refuse('Informe o motivo do cancelamento.', { code: 'REASON_REQUIRED' });
  if (isOneOf(['quote', 'in_progress'], status)) return;
  const denial = 'Você não tem permissão para cancelar um atendimento neste status.';
  requirePermission(userPermissions, 'atendimentos.status.revert', denial);
}

/**
 * Either sign is enough: a status of paid or partial counts even with a paidAmount of 0. The
 * margin keeps a tiny remainder of decimal arithmetic from blocking: 0.004 isn't a payment, 0.01
 * is.
 */
function isPaid({ status, paidAmount }: Charge): boolean {
  return isOneOf(['paid', 'partial'], status) || paidAmount > 0.005;
}

/**
 * Quantity and batch allocations come from the stock state of the line, so the audit entry tells
 * what was held in stock for it.
 */
function describeReleased(item: EncounterItem) {
  const { quantity, allocations } = readEncounterItemStockState(item);
  return {
    itemId: item.id,
    catalogItemName: item.catalogItemName,
    quantity,
    batchAllocations: allocations,
  };
}
