import type { DiscountType, PlannedInstallment, SettlementMode } from '@/finance/model/charge.ts';
import { type ChargeRecords, hasReceivedMoney } from '@/finance/model/charge-balance.ts';
import { fromCents, toCents } from '@/lib/money.ts';
import { refuse } from '@/lib/refusal.ts';
import { isNonBlankText, isOneOf } from '@/lib/values.ts';
import type { OwnerShare } from '@/patients/model/animal.ts';
import type { Encounter } from '../model/encounter.ts';
import { OWNER_SPLIT_REFUSAL, ownerSplitGroupOf } from '../model/owner-billing.ts';
import { type BillingTerms, sumPlanned } from '../model/planned-installments.ts';
import { FINALIZING_DENIED } from '../model/status-rights.ts';
import { EncounterBilling } from './encounter-billing.ts';
import { answerStored, type EncounterActor, requirePermission } from './encounter-records.ts';
import type { EncounterSurroundings } from './surroundings.ts';

export interface FinalizeEncounterInput extends Omit<BillingTerms, 'now'> {
  encounterId: string;
  /** At least one. Together they ask for the whole bill, also where part of it was paid before. */
  installments: readonly PlannedInstallment[];
  ownerShares?: readonly OwnerShare[] | undefined;
  settlementMode?: SettlementMode | undefined;
  paymentCondition?: string | undefined;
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
  private readonly billing: EncounterBilling;

  constructor(deps: EncounterSurroundings) {
    this.deps = deps;
    this.billing = new EncounterBilling(deps);
  }

  execute(input: FinalizeEncounterInput) {
    return answerStored('Erro ao salvar o fechamento financeiro', () =>
      this.deps.transaction.run(() => this.finalize(input)),
    );
  }

  private async finalize(input: FinalizeEncounterInput) {
    const { stores, charges } = this.deps;
    const encounter = await this.findBillable(input);
    if (await charges.isSplitBetweenOwners(encounter.id)) {
      refuse(OWNER_SPLIT_REFUSAL, { code: 'OWNER_SPLIT_LOCKED' });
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
    const live = await charges.listLive(encounter.id);
    const earlier = await charges.findToTakeUp(encounter, total);
    const isSplit = earlier !== undefined && isToBeSplit(earlier, input);
    if (isSplit) await charges.cancel(earlier.charge, { supersededAt: bill.now });
    const kept = isSplit ? undefined : earlier;
    await charges.replace(live.filter(({ id }) => id !== kept?.charge.id));
    if (kept) {
      return this.billing.rebuildWithExistingCharge(bill, await charges.keepOpeningPayment(kept, bill.now));
    }
    // Two devices that bill the same visit offline make one charge of it, also where its earlier bill can't be taken up.
    let chargeId = `charge_${encounter.id}`;
    const before = await stores.charges.listByEncounter(encounter.id);
    const isTaken = async (id: string) =>
      // Owners' charges are numbered within it: what was given back on them would be taken off the new ones.
      before.some(({ ownerSplitGroupId }) => ownerSplitGroupId === ownerSplitGroupOf(id)) ||
      (await stores.charges.getById(id)) !== undefined;
    for (let number = 2; await isTaken(chargeId); number += 1) chargeId = `charge_${encounter.id}_${number}`;
    const payer = { clientId: encounter.clientId, clientName: encounter.clientName };
    return this.billing.createFresh({ ...bill, chargeId, payer });
  }

  /** Refuses before anything is written. Part of it holds for a first bill as for a corrected one. */
  private async findBillable(input: FinalizeEncounterInput): Promise<Encounter> {
    const permissions = input.userPermissions;
    requirePermission(permissions, 'atendimentos.finalize.execute', FINALIZING_DENIED);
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
    if (await this.deps.charges.isBilledInBatch(encounter)) {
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
}

/** Corrected, the animal may have several owners: on the bill that its reopening put aside, one of them would owe it all. */
function isToBeSplit(earlier: ChargeRecords, { ownerShares = [] }: FinalizeEncounterInput): boolean {
  const isUntouched = earlier.payments.length === 0 && !hasReceivedMoney(earlier);
  return ownerShares.length > 1 && earlier.charge.status === 'cancelled' && isUntouched;
}

function refuseUnusablePlan(input: FinalizeEncounterInput): void {
  const { installments, discountAmount = 0, discountReason } = input;
  const code = 'INVALID_INSTALLMENTS';
  if (installments.length === 0)
    refuse('Informe ao menos uma parcela para finalizar o atendimento.', { code });
  if (sumPlanned(installments) <= 0) refuse('O valor total das parcelas deve ser maior que zero.', { code });
  if (discountAmount > 0 && !isNonBlankText(discountReason))
    refuse('Informe o motivo do desconto.', { code });
}
