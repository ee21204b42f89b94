import type { BatchClose } from '@/finance/model/batch-close.ts';
import type { Charge } from '@/finance/model/charge.ts';
import {
  balanceOfCharge,
  type ChargeRecords,
  createOpeningPayment,
  hasReceivedMoney,
} from '@/finance/model/charge-balance.ts';
import { pickPrimaryEncounterCharge } from '@/finance/model/receivable-rules.ts';
import type { ClientCredit, Installment, Payment } from '@/finance/model/receivables.ts';
import { isInForce } from '@/finance/model/supersession.ts';
import { localDateOf } from '@/lib/dates.ts';
import { toCents } from '@/lib/money.ts';
import { isOneOf } from '@/lib/values.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';
import { hasSeen, hasSeenAny, latestStamp } from '@/sync/model/version-stamps.ts';
import { isRootEncounter } from '../model/animal-group.ts';
import type { Encounter } from '../model/encounter.ts';
import { readReopenedFinancialContext } from '../model/reopened-financials.ts';

/** What a bill consists of. */
interface Bill {
  charge: Charge;
  installments: readonly Installment[];
  payments: readonly Payment[];
  credits?: readonly ClientCredit[];
}

/** What visits need of finance's ledger. */
export interface ChargeLedger {
  /** The charge with all that hangs off it. */
  complete(charge: Charge): Promise<ChargeRecords>;
  write(bill: Bill): Promise<unknown>;
  /** With all that follows from them for the bill. */
  addPayments(records: ChargeRecords, added: { payments: readonly Payment[] }, now: string): Promise<unknown>;
}

/** Finds what a visit was billed with, and takes it out of use. Everything here belongs inside a transaction. */
export class EncounterCharges {
  private readonly stores: Stores;
  private readonly records: RecordWriters;
  private readonly ledger: ChargeLedger;

  constructor(stores: Stores, records: RecordWriters, ledger: ChargeLedger) {
    this.stores = stores;
    this.records = records;
    this.ledger = ledger;
  }

  complete(charge: Charge): Promise<ChargeRecords> {
    return this.ledger.complete(charge);
  }

  async addPayments(records: ChargeRecords, payments: readonly Payment[], now: string): Promise<void> {
    await this.ledger.addPayments(records, { payments }, now);
  }

  async store({ charge, installments, payments, credits = [] }: Bill): Promise<void> {
    await this.ledger.write({ charge, installments, payments, credits });
  }

  /** The visit's own charges that still ask for money, or hold it. */
  async listLive(encounterId: string): Promise<Charge[]> {
    return (await this.stores.charges.listByEncounter(encounterId)).filter(isInForce);
  }

  /** Finance has to cancel those charges first: one owner's money would pay for another. */
  async isSplitBetweenOwners(encounterId: string): Promise<boolean> {
    return (await this.listLive(encounterId)).some(({ ownerSplitGroupId }) => ownerSplitGroupId);
  }

  /** The charge that a reopened visit had, unless a batch has taken over its payments. */
  async findReopened(encounter: Encounter): Promise<ChargeRecords | undefined> {
    const chargeId = readReopenedFinancialContext(encounter)?.previousChargeId;
    const charge = chargeId ? await this.stores.charges.getById(chargeId) : undefined;
    return charge && !charge.supersededAt ? this.complete(charge) : undefined;
  }

  /** Whether the batch from which a visit was reopened still bills it: then it can't be billed alone. */
  async isBilledInBatch(encounter: Encounter): Promise<boolean> {
    const previous = (await this.findReopened(encounter))?.charge;
    return previous?.source === 'batch_finalize' && previous.status !== 'cancelled';
  }

  /** The charge from which the next bill of a reopened visit goes on. */
  async findEarlier(encounter: Encounter): Promise<ChargeRecords | undefined> {
    const records = await this.findReopened(encounter);
    return records && isOverForClient(records, encounter) ? undefined : records;
  }

  /** What several reopened visits had: each charge once, however many of them it billed. */
  async findAllEarlier(encounters: readonly Encounter[]): Promise<ChargeRecords[]> {
    const found = await Promise.all(encounters.map((encounter) => this.findEarlier(encounter)));
    const bills = found.filter((records) => records !== undefined);
    return [...new Map(bills.map((records) => [records.charge.id, records])).values()];
  }

  /**
   * The charge on which a visit is billed once more, because it holds money, or because a reopening only put it
   * aside. Without one the visit gets a new charge.
   */
  async findToTakeUp(encounter: Encounter, plannedTotal: number): Promise<ChargeRecords | undefined> {
    const live = await this.listLive(encounter.id);
    const earlier = await this.findEarlier(encounter);
    const previous = earlier && isOwnCharge(earlier.charge) ? [earlier] : [];
    const candidates = [...previous, ...(await Promise.all(live.map((charge) => this.complete(charge))))];
    const paid = candidates.find(holdsMoney);
    if (paid || live.length > 0) return paid;
    return (
      // The owners of a split bill are billed anew, each for their share.
      previous.find(({ charge }) => !charge.ownerSplitGroupId) ??
      this.findLegacyCharge(encounter, plannedTotal)
    );
  }

  /** What is being billed now may have been entered before charges named their visit. */
  private async findLegacyCharge(encounter: Encounter, total: number): Promise<ChargeRecords | undefined> {
    const charges = await this.stores.charges.listByClient(encounter.clientId);
    const [match, another] = charges.filter(
      (charge) =>
        isOwnCharge(charge) &&
        charge.status !== 'cancelled' &&
        !charge.encounterId &&
        charge.idempotencyKey === '' &&
        toCents(charge.totalAmount) === toCents(total) &&
        // An older debt of the same amount is another visit's.
        localDateOf(charge.createdAt) >= localDateOf(encounter.openedAt),
    );
    return match && !another ? this.complete(match) : undefined;
  }

  /** The charge that speaks for a visit: its own, or that of its batch. */
  async findActive(encounter: Encounter): Promise<Charge | undefined> {
    const own = pickPrimaryEncounterCharge(await this.listLive(encounter.id));
    return own ?? this.findOfBatch(encounter);
  }

  /** The charge that a visit shares with the others of its batch. */
  async findOfBatch(encounter: Encounter): Promise<Charge | undefined> {
    const billedOn = encounter.financialSnapshot?.chargeId;
    if (billedOn) {
      const charge = await this.stores.charges.getById(billedOn);
      if (charge?.status !== 'cancelled') return charge;
    }
    const chargeId = (await this.findBatchClose(encounter))?.chargeId;
    const charge = chargeId ? await this.stores.charges.getById(chargeId) : undefined;
    return charge?.status === 'cancelled' ? undefined : charge;
  }

  /** The batch that billed a visit last, also where another one has taken its place. */
  async findBatchClose(encounter: Encounter): Promise<BatchClose | undefined> {
    const { batchCloses } = this.stores;
    if (encounter.batchCloseGroupId) return batchCloses.getById(encounter.batchCloseGroupId);
    return (await batchCloses.listByClient(encounter.clientId))
      .filter(({ encounterIds }) => encounterIds.includes(encounter.id))
      .reduce<BatchClose | undefined>(
        (latest, batch) => (latest && latest.executedAt >= batch.executedAt ? latest : batch),
        undefined,
      );
  }

  /** The visits that a batch still bills. */
  async listClosedIn(batch: BatchClose): Promise<Encounter[]> {
    const closed = await Promise.all(batch.encounterIds.map((id) => this.stores.encounters.getById(id)));
    return closed
      .filter((encounter) => encounter !== undefined)
      .filter(
        (encounter) =>
          isRootEncounter(encounter) &&
          !encounter.deletedAt &&
          encounter.status === 'batch_finalized' &&
          // Early versions closed visits without a word of their batch.
          (encounter.batchCloseGroupId ?? batch.id) === batch.id,
      );
  }

  /** Those of which every visit was reopened. Of one whose visits haven't all arrived nobody can tell. */
  async listEmptied(batches: readonly BatchClose[]): Promise<BatchClose[]> {
    const isEmptied = async (batch: BatchClose) => {
      const visits = await this.stores.encounters.getMany(batch.encounterIds);
      const stamp = latestStamp(Object.values(batch.fieldHlc ?? {}));
      const haveArrived = batch.encounterIds.every((id) => {
        const visit = visits.get(id);
        return visit && isKnownTo(visit, stamp);
      });
      return haveArrived && (await this.listClosedIn(batch)).length === 0;
    };
    const areEmptied = await Promise.all(batches.map(isEmptied));
    return batches.filter((_, place) => areEmptied[place]);
  }

  /** Whether its visits are here as the batch left them, or as somebody changed them since: they are sent after it. */
  async haveVisitsArrived(batch: BatchClose): Promise<boolean> {
    // Earlier programs don't note whose changes a visit has seen.
    if (!hasSeenAny(batch)) return true;
    const [made] = Object.values(batch.fieldHlc ?? {}).sort();
    const visits = await this.stores.encounters.getMany(batch.encounterIds);
    return [...visits.values()].every((visit) => isKnownTo(visit, made));
  }

  /** Stores, where nobody did, what was paid before payments were recorded: a cancelled charge would forget it. */
  async keepOpeningPayment(records: ChargeRecords, now: string): Promise<ChargeRecords> {
    const payment = createOpeningPayment(records, now);
    if (!payment) return records;
    return { ...records, payments: [await this.records.payments.put(payment)] };
  }

  /** Cancels charges that another one takes the place of. One that holds money stays. */
  async replace(replaced: readonly Charge[]): Promise<void> {
    for (const charge of replaced) {
      if (!hasReceivedMoney(await this.complete(charge))) await this.cancel(charge);
    }
  }

  async cancel(charge: Charge, known: Partial<Charge> = {}): Promise<void> {
    const installments = await this.stores.installments.listByCharge(charge.id);
    const unpaid = installments.filter(({ status }) => !isOneOf(['paid', 'partial', 'cancelled'], status));
    await this.cancelWith(charge, known, unpaid, {});
  }

  async cancelWith(
    charge: Charge,
    known: Partial<Charge>,
    installments: readonly Installment[],
    ofInstallments: Partial<Installment>,
  ): Promise<void> {
    await Promise.all([
      this.records.charges.put({ ...charge, ...known, status: 'cancelled' }),
      ...installments.map((installment) =>
        this.records.installments.put({
          ...installment,
          ...ofInstallments,
          status: 'cancelled',
        }),
      ),
    ]);
  }
}

/**
 * Whether whoever changed the visit last knew of this change to its bill. The visit is sent after the bill: until it arrives,
 * it looks as if somebody had decided otherwise.
 */
export function isKnownTo({ fieldHlc = {} }: Encounter, stamp = ''): boolean {
  // Earlier programs leave none.
  return stamp !== '' && hasSeen(fieldHlc, stamp);
}

function isOwnCharge({ source, batchCloseId }: Charge): boolean {
  return source === 'encounter_finalize' && !batchCloseId;
}

/** Corrected, the visit is another client's: what the former one was given back, or let off, is none of the next bill's. */
function isOverForClient({ charge, payments }: ChargeRecords, { clientId }: Encounter): boolean {
  const isGivenBack = payments.length > 0 && !hasReceivedMoney({ charge, payments });
  return charge.clientId !== clientId && charge.status === 'cancelled' && isGivenBack;
}

function holdsMoney(records: ChargeRecords): boolean {
  return records.charge.status === 'paid' || balanceOfCharge(records).paidAmount > 0;
}
