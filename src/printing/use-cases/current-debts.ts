import { distributeAcrossEncounters } from '@/encounters/domain/model/batch-installments.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { OPEN_ENCOUNTER_STATUSES } from '@/encounters/domain/model/status.ts';
import { readSettlementTerms, type SettlementTerms } from '@/finance/model/paid-before.ts';
import { findRedundantEncounterCharges } from '@/finance/model/receivable-rules.ts';
import { isInForce } from '@/finance/model/supersession.ts';
import { sumMoney } from '@/lib/money.ts';
import { isOneOf } from '@/lib/values.ts';
import type { Stores } from '@/store/types.ts';
import { type Debt, type ShareOfBatch, withBatchDebt, withOwnDebt } from '../model/current-debt.ts';
import type { ChargeAccount, PrintRecords } from './print-records.ts';

/** Gives visits with what their clients owe now, for a document that says so. */
export class CurrentDebts {
  private readonly stores: Stores;
  private readonly records: PrintRecords;

  constructor(stores: Stores, records: PrintRecords) {
    this.stores = stores;
    this.records = records;
  }

  async withCurrentDebt(encounter: Encounter): Promise<Encounter> {
    const { status } = encounter;
    // Reopened: nothing is billed any more, and the lines count.
    if (isOneOf(OPEN_ENCOUNTER_STATUSES, status)) return { ...encounter, financialSnapshot: null };
    return status === 'batch_finalized' ? this.withShareOfBatch(encounter) : this.withOwnCharges(encounter);
  }

  /** The visits of one batch, with what its charge says, if it has one. */
  async withCurrentDebts(visits: readonly Encounter[], account: ChargeAccount | null): Promise<Encounter[]> {
    const shares = account ? shareDebt(visits, account) : new Map<string, ShareOfBatch>();
    return Promise.all(
      visits.map((visit) => {
        // Taken out of the batch again, it has an account of its own.
        if (visit.status !== 'batch_finalized') return this.withCurrentDebt(visit);
        return withBatchDebt(visit, shares.get(visit.id));
      }),
    );
  }

  private async withOwnCharges(encounter: Encounter): Promise<Encounter> {
    const charges = await this.stores.charges.listByEncounter(encounter.id);
    const redundant = findRedundantEncounterCharges(charges);
    const counting = charges.filter((charge) => !redundant.includes(charge));
    // Charges of early versions don't name their visit. A cancelled one owes nothing: its batch bills the others alone.
    if (counting.length === 0 && encounter.status !== 'cancelled') return encounter;
    const accounts = await Promise.all(counting.map((charge) => this.records.loadAccount(charge)));
    return withOwnDebt(
      encounter,
      accounts.map(({ balance }) => balance),
      sumTerms(accounts),
    );
  }

  private async withShareOfBatch(encounter: Encounter): Promise<Encounter> {
    const { batchCloses, charges, encounters } = this.stores;
    const closed = await batchCloses.getById(encounter.batchCloseGroupId ?? '');
    const batch = closed && (await this.records.resolveCurrentBatchClose(closed));
    const charge = batch?.chargeId && (await charges.getById(batch.chargeId));
    if (!charge) return encounter;
    const [account, visits] = await Promise.all([
      this.records.loadAccount(charge),
      Promise.all(batch.encounterIds.map((id) => encounters.getById(id))),
    ]);
    const shares = shareDebt(
      visits.filter((visit) => visit !== undefined),
      account,
    );
    return withBatchDebt(encounter, shares.get(encounter.id));
  }
}

function debtOf(account: ChargeAccount): Debt {
  const { openAmount, paidAmount } = account.balance;
  return { openAmount, paidAmount, ...sumTerms([account]) };
}

/** Interest also where its payment was given back: it is still asked for, and the paper has to say why. */
function sumTerms(accounts: readonly ChargeAccount[]): SettlementTerms {
  const terms = accounts
    .filter(({ balance }) => isInForce(balance.charge))
    .map(({ records }) => readSettlementTerms(records));
  return {
    settlementDiscount: sumMoney(terms.map(({ settlementDiscount }) => settlementDiscount)),
    settlementInterest: sumMoney(terms.map(({ settlementInterest }) => settlementInterest)),
  };
}

function shareDebt(visits: readonly Encounter[], account: ChargeAccount): Map<string, ShareOfBatch> {
  const debt = debtOf(account);
  const named = visits.map(({ financialSnapshot }) => financialSnapshot?.totalAmount ?? 0);
  // A visit that is being corrected no longer says what it was billed with: the others don't bear its part.
  const { grossAmount = 0 } = account.records.charge;
  const totals = [...named, Math.max(0, grossAmount - sumMoney(named))];
  const sharesOf = (amount: number) => distributeAcrossEncounters(amount, totals);
  const open = sharesOf(debt.openAmount);
  const discount = sharesOf(debt.settlementDiscount);
  const interest = sharesOf(debt.settlementInterest);
  const billed = sharesOf(
    sumMoney([debt.openAmount, debt.paidAmount, debt.settlementDiscount, -debt.settlementInterest]),
  );
  const shareOf = (index: number): ShareOfBatch => {
    const openAmount = open[index] ?? 0;
    const settlementDiscount = discount[index] ?? 0;
    const settlementInterest = interest[index] ?? 0;
    // Rounded by itself, it would make the paper miss its total by some cents.
    const paidAmount = sumMoney([billed[index], settlementInterest, -settlementDiscount, -openAmount]);
    // Cancelled in Finance, the bill asks for nothing: that is no discount.
    const batchDiscount = isInForce(account.records.charge)
      ? Math.max(0, sumMoney([totals[index], -(billed[index] ?? 0)]))
      : 0;
    return { openAmount, paidAmount, settlementDiscount, settlementInterest, batchDiscount };
  };
  return new Map(visits.map(({ id }, index) => [id, shareOf(index)]));
}
