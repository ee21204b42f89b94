/*
 * Creates charges for visits imported from the clinic's earlier system, or simulates doing so.
 * Entries are worked through one by one, each inside its own ledger run, and each ends as created,
 * updated, skipped or failed. A visit that already has a charge asking for money is left alone;
 * otherwise an earlier charge is reused or a new one made. A simulation takes the same path up to
 * the write and remembers its charges in a map in place of the ledger.
 */
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { Charge } from '@/finance/model/charge.ts';
import type { ChargeRecords } from '@/finance/model/charge-balance.ts';
import { isInForce } from '@/finance/model/supersession.ts';
import { failureText } from '@/lib/failures.ts';
import { createId } from '@/lib/ids.ts';
import { sumMoney, toCents } from '@/lib/money.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import { logger } from '@/platform/log.ts';
import type { Stores } from '@/store/types.ts';
import { buildLegacyBill } from '../model/legacy-bill.ts';
import type {
  LegacyFinancialEntryResult,
  LegacyFinancialPlan,
  LegacyFinancialPlanResult,
  LegacyReceivable,
} from '../model/legacy-financial-plan.ts';
import { requireMigrationRight } from './migration-right.ts';

/** What the plan needs of finance's ledger. */
interface ChargeLedger {
  /**
   * One whole entry runs inside this, from looking for existing charges to writing the bill.
   */
  run<Result>(work: () => Promise<Result>): Promise<Result>;
  complete(charge: Charge): Promise<ChargeRecords>;
  write(bill: ReturnType<typeof buildLegacyBill>): Promise<unknown>;
}

interface FinancialPlanSurroundings {
  stores: Pick<Stores, 'encounters' | 'charges'>;
  ledger: ChargeLedger;
  /** The charge of the batch that closed the visit. */
  findBatchCharge: (encounter: Encounter) => Promise<Charge | undefined>;
}

interface FinancialPlanInput {
  plan: LegacyFinancialPlan;
  dryRun?: boolean;
  userPermissions: readonly string[];
}

const log = logger.module('legacy-plans');

/** Bills imported visits that nobody billed here yet. */
export class ApplyMarendoFinancialPlanUseCase {
  private readonly deps: FinancialPlanSurroundings;

  constructor(deps: FinancialPlanSurroundings) {
    this.deps = deps;
  }

  /** Each visit is billed wholly or not at all; one that fails doesn't keep the others from being billed. */
  execute({ plan, dryRun = true, userPermissions }: FinancialPlanInput) {
    return answer(async () => {
      // Stands outside `tryEntry`, so a missing right refuses the whole plan. A refusal within an
      // entry costs just that entry.
      requireMigrationRight(userPermissions);
      const entries: LegacyFinancialEntryResult[] = [];
      // New for each execution, so that one simulation doesn't see the charges of another.
      const simulated = new Map<string, Charge>();
      for (const entry of plan.entries) {
        // Awaited one after the other, because a later entry may concern the same visit. Run side
        // by side, both could find it unbilled and both report `create`.
        entries.push(await this.tryEntry(plan.planId, entry, dryRun ? simulated : null));
      }
      return { result: { dryRun, ...countActions(entries), entries } satisfies LegacyFinancialPlanResult };
    });
  }

  private async tryEntry(planId: string, entry: LegacyReceivable, simulated: Map<string, Charge> | null) {
    const { encounterId, encounterNumber, totalAmount: amount } = entry;
    try {
      const applied = await this.deps.ledger.run(() => this.applyEntry(planId, entry, simulated));
      // `applied` is spread last so that its amount, if it has one, replaces the plan's. For an
      // entry of 120 whose visit already has a charge of 100, the result shows 100.
      return { encounterId, encounterNumber, amount, ...applied };
    } catch (error) {
      // The failure becomes a result of its own and the loop goes on. It keeps the plan's amount,
      // which the applied total leaves out.
      const reason = failureText(error);
      log.warn('A visit of a financial plan was not billed', { encounterId, reason });
      return { encounterId, encounterNumber, amount, action: 'error' as const, reason };
    }
  }

  /** With a place for `simulated` charges it writes none: a later entry for the same visit finds them there. */
  private async applyEntry(
    planId: string,
    entry: LegacyReceivable,
    simulated: Map<string, Charge> | null,
  ): Promise<Pick<LegacyFinancialEntryResult, 'action' | 'chargeId' | 'reason'> & { amount?: number }> {
    const { stores, ledger, findBatchCharge } = this.deps;
    const encounter = await stores.encounters.getById(entry.encounterId);
    // A visit marked as deleted counts as not found, so it isn't billed.
    if (!encounter || encounter.deletedAt) refuse('Atendimento não encontrado neste dispositivo.');
    const charges = await stores.charges.listByEncounter(encounter.id);
    // Two places the visit's own list may not cover: a charge this simulation has made and the
    // charge of the batch that closed the visit.
    const others = [simulated?.get(encounter.id), await findBatchCharge(encounter)];
    const valid = [...charges, ...others].find((charge) => charge && asksForMoney(charge));
    if (valid) {
      return {
        action: 'skipped_already_valid',
        chargeId: valid.id,
        amount: valid.totalAmount,
        reason: `Atendimento já tem título de R$ ${valid.totalAmount.toFixed(2)} (${valid.status}). Fonte legada não sobrescreve o ERP.`,
      };
    }
    // Past the check above, none of the listed charges asks for money. The first of them is taken,
    // and its id kept, so that the visit doesn't end up with a second charge.
    const [earlier] = charges;
    const chargeId = earlier?.id ?? createId('charge');
    const reused = earlier && (await ledger.complete(earlier));
    const bill = buildLegacyBill({
      planId,
      entry,
      encounter,
      chargeId,
      reused,
      now: new Date().toISOString(),
    });
    const action = earlier ? 'update' : 'create';
    // The bill is built before this in both modes, so an entry whose bill can't be built fails in
    // the simulation already.
    if (!simulated) {
      await ledger.write(bill);
      return { action, chargeId };
    }
    // Keyed by visit: the next entry for it finds this charge and, if it asks for money, is
    // skipped as it would be in the real run.
    simulated.set(encounter.id, bill.charge);
    const reason = earlier
      ? `Reaproveita o título zerado ${chargeId} (evita cobrança duplicada).`
      : 'Nenhum título no atendimento — cria.';
    return { action, chargeId, reason };
  }
}

function asksForMoney(charge: Charge): boolean {
  // Both conditions matter. A charge of 150 in force blocks the entry; one of zero, or one no
  // longer in force, leaves the visit open to be billed by reusing it.
  return isInForce(charge) && toCents(charge.totalAmount) > 0;
}

/**
 * Amounts of skipped and failed entries stay out of the total. One created at 100, one updated at
 * 50, one skipped at 80 and one failed at 30 count as one each, with 150 applied.
 */
function countActions(entries: readonly LegacyFinancialEntryResult[]) {
  const of = (...actions: LegacyFinancialEntryResult['action'][]) =>
    entries.filter(({ action }) => actions.includes(action));
  return {
    created: of('create').length,
    updated: of('update').length,
    skipped: of('skipped_already_valid').length,
    errors: of('error').length,
    totalApplied: sumMoney(of('create', 'update').map(({ amount }) => amount)),
  };
}
