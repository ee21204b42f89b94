import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { isOpenEncounterStatus } from '@/encounters/domain/model/status.ts';
import { computeVisitTotals } from '@/encounters/domain/model/visit-totals.ts';
import { totalOwed } from '@/finance/model/paid-before.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { roundMoney, toCents } from '@/lib/money.ts';
import { answer, orRefuse, refuse } from '@/lib/refusal.ts';
import type { OwnerShare } from '@/patients/model/animal.ts';
import { resolveOwnerShares } from '@/patients/model/owner-shares.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import type { BilledTotal, FinalizeForm, FinalizePlan } from '../model/finalize-plan.ts';
import type { BilledVisitInput, BillingOperations } from '../model/visit-operations.ts';

export interface FinalizeVisitInput
  extends Pick<BilledVisitInput, 'encounterId' | 'actor' | 'userPermissions'> {
  /** What the user has seen and agreed to. */
  reviewed: BilledTotal;
  plan: FinalizePlan;
  form: FinalizeForm;
  /** Of the company, for a visit without a rate of its own. */
  kmRate: number;
}

interface FinalizeVisitDependencies {
  stores: Pick<Stores, 'encounters' | 'encounterItems' | 'animals'>;
  visits: BillingOperations;
  /** The one in which a visit is saved. */
  transaction: TransactionRunner;
}

/** Bills a visit as it is stored, and only for what was reviewed: others may have added lines or taken money. */
export class FinalizeVisitUseCase {
  private readonly deps: FinalizeVisitDependencies;

  constructor(deps: FinalizeVisitDependencies) {
    this.deps = deps;
  }

  /** In one go: a line added between the check and the bill would never be charged. */
  execute(input: FinalizeVisitInput) {
    return answer(() => this.deps.transaction.run(() => this.finalize(input)));
  }

  private async finalize({ encounterId, reviewed, plan, form, kmRate, ...by }: FinalizeVisitInput) {
    const { stores, visits } = this.deps;
    const encounter = await stores.encounters.getById(encounterId);
    if (!encounter) refuse('Atendimento não encontrado.');
    if (!isOpenEncounterStatus(encounter.status)) refuse('Este atendimento já foi encerrado.');
    const items = await stores.encounterItems.listByEncounter(encounterId);
    const { discountType } = encounter;
    const totals = computeVisitTotals(encounter, items, kmRate);
    refuseIfChanged('O total', totals.total, reviewed.total);
    const before = await visits.loadAlreadyPaid.execute(encounterId, totals.total);
    refuseIfChanged('O valor já recebido', before.alreadyPaid, reviewed.alreadyPaid);
    refuseIfChanged('O total a cobrar', totalOwed(totals.total, before), totalOwed(reviewed.total, reviewed));
    return orRefuse(
      await visits.finalizeEncounter.execute({
        ...by,
        encounterId,
        installments: plan.installments,
        ownerShares: await this.findOwnerShares(encounter),
        paymentMethod: form.method,
        paymentCondition: form.paymentCondition,
        autoSettle: plan.autoSettle,
        settlementMode: 'manual',
        notes: form.notes,
        grossAmount: roundMoney(totals.itemsSubtotal + totals.kmCharge),
        discountAmount: totals.discountApplied,
        discountType,
        discountReason: totals.discountApplied > 0 ? 'Desconto global informado no atendimento' : undefined,
        netAmount: totals.total,
      }),
    );
  }

  /** The owners of a single animal share its bill; nobody could say who pays what for several. */
  private async findOwnerShares({ animalIds }: Encounter): Promise<OwnerShare[] | undefined> {
    const [animalId, another] = animalIds;
    const animal = animalId && !another ? await this.deps.stores.animals.getById(animalId) : undefined;
    const shares = animal ? resolveOwnerShares(animal) : [];
    return shares.length > 1 ? shares : undefined;
  }
}

function refuseIfChanged(what: string, stored: number, reviewed: number): void {
  if (toCents(stored) === toCents(reviewed)) return;
  refuse(`${what} mudou para ${formatCurrencyBRL(stored)}. Confira e finalize de novo.`);
}
