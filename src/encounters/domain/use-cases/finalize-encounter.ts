import { type ChargeRecords, hasReceivedMoney } from '@/finance/model/charge-balance.ts';
import { findRedundantEncounterCharges, listEffectivePayments } from '@/finance/model/receivables.ts';
import { createId } from '@/lib/ids.ts';
import { fromCents, toCents } from '@/lib/money.ts';
import { refuse } from '@/lib/refusal.ts';
import { isNonBlankText, isOneOf } from '@/lib/values.ts';
import type { OwnerShare } from '@/patients/model/animal.ts';
import type { DiscountType, PlannedInstallment, SettlementMode } from '../model/charge.ts';
import type { Encounter } from '../model/encounter.ts';
import type { FinalizeFinancialsInput } from '../model/finalize-financials.ts';
import type { EncounterItem } from '../model/item.ts';
import { EncounterLifecycle } from '../model/lifecycle.ts';
import { checkMarginProtection } from '../model/margin-protection.ts';
import { buildOwnerSplitFinancialGroups } from '../model/owner-billing.ts';
import { type BillingTerms, sumPlanned } from '../model/planned-installments.ts';
import { buildRefinalization, type RefinalizationInput } from '../model/refinalization.ts';
import { targetStockModeForStatus } from '../model/status.ts';
import { describeBilledDeficit, describeStatusDeficit } from '../model/stock-alert-texts.ts';
import { summarizeAlerts } from '../model/stock-reconciliation.ts';
import { answerStored, type EncounterActor, requirePermission } from './encounter-records.ts';
import type { EncounterSurroundings } from './surroundings.ts';

export interface FinalizeEncounterInput extends Omit<BillingTerms, 'now'> {
  encounterId: string;
  /** At least one. Together they ask for the whole bill, also where part of it was paid before. */
  installments: readonly PlannedInstallment[];
  ownerShares?: readonly OwnerShare[] | undefined;
  settlementMode?: SettlementMode | undefined;
  notes: string;
  grossAmount?: number | undefined;
  /** In reais. */
  discountAmount?: number | undefined;
  discountType?: DiscountType | undefined;
  discountReason?: string | undefined;
  netAmount?: number | undefined;
  actor: EncounterActor;
  userPermissions: readonly string[];
}

/** Bills a visit: its charges, what is paid at once, and its stock are stored together, or not at all. */
export class FinalizeEncounterUseCase {
  private readonly deps: EncounterSurroundings;

  constructor(deps: EncounterSurroundings) {
    this.deps = deps;
  }

  execute(input: FinalizeEncounterInput) {
    const { transaction } = this.deps;
    return answerStored('Erro ao salvar o fechamento financeiro', async () => {
      // Charges that bill the visit a second time go, also if the visit then can't be finalised.
      await transaction.run(() => this.cancelRedundantCharges(input));
      return transaction.run(() => this.finalize(input));
    });
  }

  private async finalize(input: FinalizeEncounterInput) {
    const { stores, charges } = this.deps;
    const encounter = await this.findBillable(input);
    const live = await charges.listLive(encounter.id);
    if (live.some(({ ownerSplitGroupId }) => ownerSplitGroupId)) {
      refuse(
        'Este atendimento tem cobrança dividida por dono. Cancele/estorne as notas no módulo Financeiro antes de regravar.',
        { code: 'OWNER_SPLIT_LOCKED' },
      );
    }
    const total = sumPlanned(input.installments);
    const discountAmount = Math.max(0, input.discountAmount ?? 0);
    const { settlementMode = input.autoSettle ? 'auto' : 'manual' } = input;
    const bill = {
      ...input,
      encounter,
      settlementMode,
      discountAmount,
      grossAmount: Math.max(0, input.grossAmount ?? fromCents(toCents(total) + toCents(discountAmount))),
      netAmount: Math.max(0, input.netAmount ?? total),
      now: new Date().toISOString(),
    };
    const kept = await charges.findToTakeUp(encounter, total);
    await charges.replace(live.filter(({ id }) => id !== kept?.charge.id));
    if (kept) return this.rebuildWithExistingCharge(bill, await charges.keepOpeningPayment(kept, bill.now));
    const isFirst = (await stores.charges.listByEncounter(encounter.id)).length === 0;
    // Two devices that bill the same visit offline make one charge of it.
    const chargeId = isFirst ? `charge_${encounter.id}` : createId('charge');
    return this.createFresh({ ...bill, chargeId, payer: encounter });
  }

  /** Refuses before anything is written. Part of it holds for a first bill as for a corrected one. */
  private async findBillable(input: FinalizeEncounterInput): Promise<Encounter> {
    const permissions = input.userPermissions;
    requirePermission(
      permissions,
      'atendimentos.finalize.execute',
      'Permissão insuficiente para finalizar atendimento.',
    );
    const encounter = await this.deps.encounterRecords.find(input.encounterId);
    if (!isOneOf(['in_progress', 'batch_pending'], encounter.status)) {
      const message = `Não é possível gerar financeiro para um atendimento com status "${encounter.status}".`;
      refuse(message, { code: 'INVALID_STATUS' });
    }
    if (encounter.status === 'batch_pending') {
      const message =
        'Você não tem permissão para finalizar individualmente um atendimento em lote pendente.';
      requirePermission(permissions, 'atendimentos.status.revert', message);
    }
    const previous = (await this.deps.charges.findReopened(encounter))?.charge;
    if (previous?.source === 'batch_finalize' && previous.status !== 'cancelled') {
      refuse(
        'Este atendimento já possui financeiro de lote ativo preservado por auditoria. Não gere uma nova cobrança individual sem antes executar uma compensação financeira explícita do lote.',
        { code: 'REOPENED_BATCH_FINANCIAL_ACTIVE' },
      );
    }
    refuseUnusablePlan(input);
    if ((input.discountAmount ?? 0) > 0) {
      const message = 'Permissão insuficiente para aplicar desconto ao atendimento.';
      requirePermission(permissions, 'atendimentos.discount.grant', message);
    }
    return encounter;
  }

  private async cancelRedundantCharges(input: FinalizeEncounterInput): Promise<void> {
    const { stores, charges, encounterRecords } = this.deps;
    const encounter = await this.findBillable(input);
    const now = new Date().toISOString();
    for (const charge of findRedundantEncounterCharges(await stores.charges.listByEncounter(encounter.id))) {
      // Its payments may tell what another device's version of the charge has forgotten.
      if (hasReceivedMoney(await charges.complete(charge))) continue;
      await charges.cancel(charge, {
        cancelledAt: now,
        cancellationReason: 'Título duplicado do atendimento — reconciliado na finalização.',
      });
      await encounterRecords.audit(input.actor, now, {
        entityName: 'charge',
        entityId: charge.id,
        eventType: 'financeiro_titulo_duplicado_cancelado',
        payload: {
          encounterId: encounter.id,
          encounterNumber: encounter.encounterNumber,
          reason: 'reconciliation_on_finalize',
        },
      });
    }
  }

  private async createFresh(bill: FreshBill) {
    const { records, encounterRecords } = this.deps;
    const { encounter, now, actor } = bill;
    const items = await this.deps.stores.encounterItems.listByEncounter(encounter.id);
    const { discountAmount, discountType } = encounter;
    const violation = checkMarginProtection({ items, discountAmount, discountType });
    if (violation) {
      const message = `Proteção de custo violada: ${violation.message}`;
      refuse(message, { code: 'MARGIN_PROTECTION_VIOLATION' });
    }
    const {
      financialGroups,
      financialSnapshot,
      ownerSplitGroupId = null,
    } = buildOwnerSplitFinancialGroups(bill, bill.ownerShares);
    const alerts = await this.consumeStock(encounter, items, now);
    const [completed] = await Promise.all([
      encounterRecords.storeWithChildren(
        EncounterLifecycle.markCompleted(encounter, { now, financialSnapshot }),
      ),
      ...financialGroups.flatMap(({ charge, installments, payments }) => [
        records.charges.change(charge.id, () => charge),
        ...installments.map((installment) => records.installments.change(installment.id, () => installment)),
        ...payments.map((payment) => records.payments.change(payment.id, () => payment)),
      ]),
    ]);
    const terms = {
      encounterNumber: encounter.encounterNumber,
      discountType: bill.discountType ?? discountType,
      discountReason: bill.discountReason ?? null,
      autoSettle: bill.autoSettle ?? false,
      settlementMode: bill.settlementMode,
    };
    await encounterRecords.audit(actor, now, {
      entityName: 'encounter',
      entityId: encounter.id,
      eventType: 'encounter_finalized',
      payload: {
        ...terms,
        chargeId: financialSnapshot.chargeId,
        ownerSplitGroupId,
        ownerSplitCount: ownerSplitGroupId ? financialGroups.length : 0,
        grossAmount: bill.grossAmount,
        discountAmount: bill.discountAmount,
        netAmount: bill.netAmount,
        totalAmount: bill.netAmount,
        installmentCount: bill.installments.length,
        billingType: financialSnapshot.billingType,
        stockAlerts: summarizeAlerts(alerts),
      },
    });
    for (const { charge } of financialGroups) {
      await encounterRecords.audit(actor, now, {
        entityName: 'charge',
        entityId: charge.id,
        eventType: 'financeiro_titulo_gerado',
        payload: {
          ...terms,
          encounterId: encounter.id,
          clientId: charge.clientId,
          clientName: charge.clientName,
          ownerSplitGroupId,
          grossAmount: charge.grossAmount,
          discountAmount: charge.discountAmount,
          netAmount: charge.netAmount,
          totalAmount: charge.totalAmount,
          billingType: charge.billingType,
          installmentCount: charge.installmentCount,
          paymentMethod: bill.paymentMethod,
          source: charge.source,
        },
      });
    }
    return {
      chargeId: financialSnapshot.chargeId,
      installmentCount: bill.installments.length,
      stockAlerts: alerts.map(describeBilledDeficit),
      encounter: completed,
    };
  }

  /** Bills a corrected visit on the charge that already holds money, or that its reopening put aside. */
  private async rebuildWithExistingCharge(bill: Bill, kept: ChargeRecords) {
    const { stores, records, encounterRecords } = this.deps;
    const { encounter, now, actor } = bill;
    const rebuilt = buildRefinalization({ ...bill, kept });
    const { charge, credit, financialSnapshot } = rebuilt;
    const items = await stores.encounterItems.listByEncounter(encounter.id);
    const alerts = await this.consumeStock(encounter, items, now);
    const [completed] = await Promise.all([
      encounterRecords.storeWithChildren(
        EncounterLifecycle.markCompleted(encounter, { now, financialSnapshot }),
      ),
      records.charges.change(charge.id, () => charge),
      ...rebuilt.installments.map((installment) =>
        records.installments.change(installment.id, () => installment),
      ),
      ...rebuilt.payments.map((payment) => records.payments.change(payment.id, () => payment)),
      ...(credit ? [records.clientCredits.change(credit.id, () => credit)] : []),
    ]);
    const amounts = {
      previousAmount: kept.charge.totalAmount,
      newAmount: charge.totalAmount,
      remainingAmount: rebuilt.remainingAmount,
    };
    const preservedPayments = listEffectivePayments(kept.payments).map(({ id, amount }) => ({ id, amount }));
    await encounterRecords.audit(actor, now, {
      entityName: 'encounter',
      entityId: encounter.id,
      eventType: 'encounter_refinalized',
      payload: {
        ...amounts,
        chargeId: charge.id,
        discountAmount: encounter.discountAmount,
        discountType: encounter.discountType,
        preservedPayments,
        stockAlerts: summarizeAlerts(alerts),
      },
    });
    await encounterRecords.audit(actor, now, {
      entityName: 'charge',
      entityId: charge.id,
      eventType: 'financeiro_titulo_recalculado',
      payload: {
        ...amounts,
        encounterId: encounter.id,
        encounterNumber: encounter.encounterNumber,
        paidAmount: rebuilt.previouslyPaid,
        preservedInstallmentCount: rebuilt.preservedInstallmentCount,
        recreatedInstallmentCount: rebuilt.recreatedInstallmentCount,
      },
    });
    if (credit) {
      await encounterRecords.audit(actor, now, {
        entityName: 'clientCredit',
        entityId: credit.id,
        eventType: 'financeiro_credito_gerado',
        payload: {
          clientId: credit.clientId,
          clientName: credit.clientName,
          originChargeId: charge.id,
          originEncounterId: encounter.id,
          encounterNumber: encounter.encounterNumber,
          creditAmount: credit.amount,
          paidAmount: rebuilt.previouslyPaid,
          newTotalAmount: charge.totalAmount,
        },
      });
    }
    return {
      chargeId: charge.id,
      installmentCount: bill.installments.length,
      stockAlerts: alerts.map(describeStatusDeficit),
      encounter: completed,
    };
  }

  private async consumeStock(encounter: Encounter, items: readonly EncounterItem[], now: string) {
    const { alerts } = await this.deps.inventory.reconcile(items, {
      mode: targetStockModeForStatus('completed'),
      locationId: encounter.consumptionLocationId,
      now,
    });
    return alerts;
  }
}

/** The bill with everything that the caller may leave open. */
type Bill = Omit<RefinalizationInput, 'kept'> & Pick<FinalizeEncounterInput, 'ownerShares'>;
type FreshBill = Bill & Pick<FinalizeFinancialsInput, 'chargeId' | 'payer'>;

function refuseUnusablePlan(input: FinalizeEncounterInput): void {
  const { installments, discountAmount = 0, discountReason } = input;
  const code = 'INVALID_INSTALLMENTS';
  if (installments.length === 0)
    refuse('Informe ao menos uma parcela para finalizar o atendimento.', { code });
  if (sumPlanned(installments) <= 0) refuse('O valor total das parcelas deve ser maior que zero.', { code });
  if (discountAmount > 0 && !isNonBlankText(discountReason))
    refuse('Informe o motivo do desconto.', { code });
}
