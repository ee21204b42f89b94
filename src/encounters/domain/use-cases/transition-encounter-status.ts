/*
 * Moves a visit from one status to another within one transaction and, on a step back, settles
 * what becomes of its bill. `execute` turns away targets that have their own operation, reads the
 * visit, checks the step against the stored status and the user's rights, and then picks one of
 * two paths. A single visit has its bill put aside if need be, its stock reconciled, and is then
 * stored and audited. Several visits closed in one batch are reopened together, with their charge
 * and stock left alone. Both paths leave a reopened financial context in the visit's `raw`, which
 * carries the earlier payments over to the next bill.
 */
import type { Charge } from '@/finance/model/charge.ts';
import type { ChargeRecords } from '@/finance/model/charge-balance.ts';
import { listEffectivePayments, sumEffectivePayments } from '@/finance/model/receivable-rules.ts';
import { refuse } from '@/lib/refusal.ts';
import { presentFields } from '@/lib/stored-values.ts';
import { isNonBlankText, type PlainObject } from '@/lib/values.ts';
import type { Encounter } from '../model/encounter.ts';
import { stockModeOf } from '../model/inventory-state.ts';
import { EncounterLifecycle } from '../model/lifecycle.ts';
import {
  createReopenedFinancialContext,
  type ReopenedFinancialContext,
  readReopenedFinancialContext,
} from '../model/reopened-financials.ts';
import {
  type EncounterStatus,
  isEncounterStatusTransitionAllowed,
  isStatusRevertTransition,
} from '../model/status.ts';
import { mayStepBack } from '../model/status-rights.ts';
import { describeStatusDeficit } from '../model/stock-alert-texts.ts';
import { summarizeAlerts } from '../model/stock-reconciliation.ts';
import { answerStored, type EncounterActor } from './encounter-records.ts';
import type { EncounterSurroundings } from './surroundings.ts';

export interface StatusTransitionInput {
  encounterId: string;
  target: EncounterStatus;
  /** Asked for on every step back. */
  reason?: string | undefined;
  /** Dates a quote that becomes a visit by the moment at which it begins. */
  stampOpenedAtNow?: boolean | undefined;
  actor: EncounterActor;
  /**
   * Looked at only for steps back; a step forward passes whatever is listed here.
   */
  userPermissions: readonly string[];
}

/**
 * `encounter` is the visit as it was before the change, and `now` is the one moment that all
 * writes and audit entries of the operation share.
 */
interface Transition extends StatusTransitionInput {
  encounter: Encounter;
  now: string;
}

/** These have operations of their own. */
const REFUSED_TARGETS: Partial<Record<EncounterStatus, { code: string; message: string }>> = {
  completed: {
    code: 'COMPLETED_USE_FINALIZE_USECASE',
    message: 'Use FinalizeEncounterUseCase para finalizar atendimentos.',
  },
  cancelled: {
    code: 'CANCEL_USE_CANCEL_USECASE',
    message: 'Use CancelEncounterUseCase para cancelar atendimentos.',
  },
  batch_finalized: {
    code: 'BATCH_TRANSITION_RESTRICTED',
    message: 'Transição para Em Lote Finalizado deve ser executada pelo BatchCloseUseCase.',
  },
};

/** Starts visits, queues them for a batch, and reopens what was billed: its charge is put aside, no payment is lost. */
export class TransitionEncounterStatusUseCase {
  private readonly deps: EncounterSurroundings;

  constructor(deps: EncounterSurroundings) {
    this.deps = deps;
  }

  /**
   * The target alone decides the first refusal, so it comes before the transaction is opened. All
   * other checks depend on the stored visit and run inside it.
   */
  execute(input: StatusTransitionInput) {
    return answerStored('Erro ao transicionar o status', async () => {
      const refused = REFUSED_TARGETS[input.target];
      if (refused) refuse(refused.message, { code: refused.code });
      return this.deps.transaction.run(async () => {
        const encounter = await this.deps.encounterRecords.find(input.encounterId);
        refuseForbidden(encounter.status, input);
        const transition = { ...input, encounter, now: new Date().toISOString() };
        // A group of three goes to `reopenBatch`. With none, or with this visit as the only one,
        // the ordinary path applies, and there `putBillAside` still spares a charge that belongs
        // to a batch.
        const group = await this.findBatchGroup(transition);
        return group.length > 1 ? this.reopenBatch(transition, group) : this.transition(transition);
      });
    });
  }

  private async transition(transition: Transition) {
    const { stores, encounterRecords, inventory } = this.deps;
    const { encounter, target, now, actor, reason = null } = transition;
    const isRevert = isStatusRevertTransition(encounter.status, target);
    const isStart = encounter.status === 'quote' && target === 'in_progress';
    const isStamped = isStart && transition.stampOpenedAtNow === true;
    // The bill is put aside while these changes are being put together, so the charge is written
    // before the visit is; the transaction holds the two together. `putBillAside` gets the old
    // visit, whose snapshot still has the payment method and condition that are cleared here. The
    // moment of opening is stamped only on a quote that starts, and only when asked for.
    const moved = EncounterLifecycle.transitionStatus(encounter, target, {
      updatedAt: now,
      ...(target === 'in_progress' && { completedAt: null }),
      ...(isStamped && { openedAt: now, encounterDate: now }),
      ...(isRevert && {
        batchCloseGroupId: null,
        isBatchClose: false,
        financialSnapshot: null,
        raw: { ...encounter.raw, reopenedFinancialContext: await this.putBillAside(transition) },
      }),
    });
    // Stock follows the status the visit is moving to, hence `moved` for the mode. Deficits that
    // come back as alerts don't stop the move: they go into the audit entry and, as texts, to the
    // caller.
    const { alerts } = await inventory.reconcile(await stores.encounterItems.listByEncounter(encounter.id), {
      mode: stockModeOf(moved),
      locationId: encounter.consumptionLocationId,
      now,
    });
    const stored = await encounterRecords.storeWithChildren(moved);
    await encounterRecords.audit(actor, now, {
      entityName: 'encounter',
      entityId: encounter.id,
      eventType: 'status_transition',
      payload: {
        from: encounter.status,
        to: target,
        reason,
        encounterNumber: encounter.encounterNumber,
        clientName: encounter.clientName,
        ...(isStamped && { openedAtStamped: { from: encounter.encounterDate, to: now } }),
        stockAlerts: summarizeAlerts(alerts),
      },
    });
    return { encounter: stored, stockAlerts: alerts.map(describeStatusDeficit) };
  }

  /** The visits that were closed together with this one and still are. */
  private async findBatchGroup({ encounter, target }: Transition): Promise<Encounter[]> {
    const groupId = encounter.batchCloseGroupId;
    // Any other step, a visit without a group, or a batch that can't be found gives an empty list,
    // and `execute` then treats the visit by itself.
    if (encounter.status !== 'batch_finalized' || target !== 'batch_pending' || !groupId) return [];
    const batch = await this.deps.stores.batchCloses.getById(groupId);
    return batch ? this.deps.charges.listClosedIn(batch) : [];
  }

  /** All visits of a batch come back to the queue together; its charge stands until they are closed anew. */
  private async reopenBatch(transition: Transition, group: readonly Encounter[]) {
    const { charges, encounterRecords } = this.deps;
    const { encounter, now, actor, reason = null } = transition;
    const reopened: Encounter[] = [];
    for (const member of group) {
      // Looked up for each visit, as one may have no active charge. It then gets a null context,
      // which also overwrites one left in `raw` by an earlier reopening.
      const charge = await charges.findActive(member);
      const context = charge && this.rememberBill(member, await charges.complete(charge), now);
      // The batch named by the charge comes first; the visit's own group id stands in when the
      // charge names none.
      const previousBatchCloseId = charge?.batchCloseId ?? member.batchCloseGroupId;
      const reopenedFinancialContext = context ? { ...context, previousBatchCloseId } : null;
      // Unlike in `transition`, neither the group id nor the financial snapshot is among the
      // changes, because the batch's charge stays in force.
      const moved = EncounterLifecycle.transitionStatus(member, 'batch_pending', {
        updatedAt: now,
        completedAt: null,
        raw: { ...member.raw, reopenedFinancialContext },
      });
      reopened.push(await encounterRecords.storeWithChildren(moved));
      if (charge && context) {
        // The member takes the place of the selected visit, so that the entry shows this member's
        // number and former status.
        await this.auditPreservedCharge({ ...transition, encounter: member }, charge, {
          batchCloseId: previousBatchCloseId,
          preservationReason: 'batch_reopen',
          effectivePaymentIds: context.preservedPaymentIds,
          effectivePaidAmount: context.preservedPaidAmount,
        });
      }
    }
    // One more entry for the batch as a whole, filed under the visit the user picked. With three
    // billed visits that makes four entries: three for the charge and this one.
    await encounterRecords.audit(actor, now, {
      entityName: 'encounter',
      entityId: encounter.id,
      eventType: 'batch_status_reopened',
      payload: {
        from: 'batch_finalized',
        to: 'batch_pending',
        reason,
        batchCloseGroupId: encounter.batchCloseGroupId,
        selectedEncounterId: encounter.id,
        selectedEncounterNumber: encounter.encounterNumber,
        reopenedEncounterIds: reopened.map(({ id }) => id),
        reopenedEncounterNumbers: reopened.map(({ encounterNumber }) => encounterNumber),
        financialMutation: 'none',
      },
    });
    // Should the batch's list lack the picked visit, the caller gets it back as it was read. There
    // are no alerts because this path reconciles no stock.
    const selected = reopened.find(({ id }) => id === encounter.id) ?? encounter;
    return { encounter: selected, stockAlerts: [] };
  }

  /** Takes a bill out of use until the visit is billed again, and gives what the visit has to remember of it. */
  private async putBillAside(transition: Transition): Promise<ReopenedFinancialContext | null> {
    const { charges } = this.deps;
    const { encounter, now } = transition;
    // Three kinds of active charge part ways below. One split among owners and one from a batch
    // are only audited and stay as they are; an ordinary one is cancelled with its installments.
    // In each case the visit remembers the bill.
    const active = await charges.findActive(encounter);
    if (!active) {
      // Paid, reopened, sent to a batch and taken back: the money still counts for the next bill.
      const earlier = await charges.findReopened(encounter);
      // Without a reopened charge there is nothing to carry over, and the context becomes null
      // even if `raw` still held one.
      return (earlier && readReopenedFinancialContext(encounter)) ?? null;
    }
    // Comes before the reversal, since both the reversal and the remembered context take their
    // payments from these records.
    const records = await charges.keepOpeningPayment(await charges.complete(active), now);
    if (active.ownerSplitGroupId) {
      // Cancelled here, one owner's share would be billed to another: that is for Finance to undo.
      for (const charge of await charges.listLive(encounter.id))
        await this.auditPreservedCharge(transition, charge);
    } else if (active.batchCloseId) await this.auditPreservedCharge(transition, active);
    else await this.reverseCharge(transition, records);
    return this.rememberBill(encounter, records, now);
  }

  private rememberBill(
    { financialSnapshot }: Encounter,
    { charge, payments }: ChargeRecords,
    now: string,
  ): ReopenedFinancialContext {
    // A visit without a snapshot leaves both values undefined.
    const { paymentMethod: previousPaymentMethod, paymentCondition: previousPaymentCondition } =
      financialSnapshot ?? {};
    return {
      ...createReopenedFinancialContext(charge, listEffectivePayments(payments), now),
      ...presentFields({ previousPaymentMethod, previousPaymentCondition }),
    };
  }

  private async reverseCharge(transition: Transition, records: ChargeRecords): Promise<void> {
    const { now, actor } = transition;
    const { charge, payments } = records;
    // Installments cancelled earlier keep their own date and reason, and don't count in the audit
    // entry: of three with one already cancelled, two are cancelled here and
    // `installmentsCancelled` is 2.
    const installments = records.installments.filter(({ status }) => status !== 'cancelled');
    const reversal = {
      cancelledAt: now,
      cancellationReason: 'Reversão auditada por reabertura de atendimento com financeiro gerado.',
    };
    // Charge and installments get the same moment and reason. Payments aren't passed along; the
    // entry below lists the effective ones by id and sum.
    await this.deps.charges.cancelWith(charge, reversal, installments, reversal);
    await this.deps.encounterRecords.audit(actor, now, {
      entityName: 'charge',
      entityId: charge.id,
      eventType: 'charge_reversed_by_status_reopen',
      payload: {
        ...describeReclassification(transition, charge),
        batchCloseId: null,
        effectivePaymentIds: listEffectivePayments(payments).map(({ id }) => id),
        effectivePaidAmount: sumEffectivePayments(payments),
        financialMutation: 'charge_and_installments_reversed',
        paymentsMutation: 'preserved_for_refinalization',
        installmentsCancelled: installments.length,
      },
    });
  }

  private async auditPreservedCharge(
    transition: Transition,
    charge: Charge,
    details: PlainObject = {},
  ): Promise<void> {
    // `details` is spread last and so wins over the fields before it: `reopenBatch` replaces
    // `batchCloseId` that way with the id it worked out.
    await this.deps.encounterRecords.audit(transition.actor, transition.now, {
      entityName: 'charge',
      entityId: charge.id,
      eventType: 'charge_preserved_by_status_reclassification',
      payload: {
        ...describeReclassification(transition, charge),
        batchCloseId: charge.batchCloseId,
        financialMutation: 'none',
        ...details,
      },
    });
  }
}

/**
 * Needs the visit from before the change, or the previous status would be the new one.
 */
function describeReclassification({ encounter, target }: Transition, charge: Charge): PlainObject {
  return {
    encounterId: encounter.id,
    encounterNumber: encounter.encounterNumber,
    totalAmount: charge.totalAmount,
    chargeStatus: charge.status,
    previousEncounterStatus: encounter.status,
    nextEncounterStatus: target,
  };
}

/**
 * The checks run from general to particular and count on `refuse` not returning: first whether the
 * step exists at all, then, for steps back only, the right to take it, and last the reason.
 * Someone without the right is thus never asked for a reason.
 */
function refuseForbidden(from: EncounterStatus, input: StatusTransitionInput): void {
  const { target, reason, userPermissions: permissions } = input;
  if (!isEncounterStatusTransitionAllowed(from, target)) {
    refuse(`Transição inválida: ${from} → ${target}.`, { code: 'INVALID_TRANSITION' });
  }
  if (!isStatusRevertTransition(from, target)) return;
  if (!mayStepBack(from, permissions)) {
    refuse(
      from === 'batch_pending'
        ? 'Você não tem permissão para reclassificar um atendimento em lote pendente.'
        : 'Você não tem permissão para regredir o status deste atendimento.',
      { code: 'PERMISSION_DENIED' },
    );
  }
  if (!isNonBlankText(reason))
    refuse('Informe o motivo da alteração de status.', { code: 'REASON_REQUIRED' });
}
