import { type Encounter, isListedEncounter } from '@/encounters/domain/model/encounter.ts';
import { readReopenedFinancialContext } from '@/encounters/domain/model/reopened-financials.ts';
import type { Charge } from '@/finance/model/charge.ts';
import { settleCharge } from '@/finance/model/charge-balance.ts';
import { groupBy } from '@/lib/group-by.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { Stores } from '@/store/types.ts';
import { indexRangeOf } from '../model/day-keys.ts';
import type { ReportPeriod, ReportRecords, WaitingChange } from '../model/report.ts';
import { FoundRecords } from './found-records.ts';

type ReaderStores = Pick<
  Stores,
  | 'encounters'
  | 'encounterItems'
  | 'charges'
  | 'payments'
  | 'clientCredits'
  | 'batchCloses'
  | 'products'
  | 'serviceRecords'
  | 'exams'
  | 'payableTitles'
  | 'inventoryMovements'
  | 'outbox'
>;

/** Reads of ten years what one period's report needs: the visits of its days, or of its payments, with their bills. */
export class ReportRecordsReader {
  private readonly stores: ReaderStores;

  constructor(stores: ReaderStores) {
    this.stores = stores;
  }

  /** The cash book made of them lacks the balance of earlier payments: see `openCashBookWith`. */
  async read(period: ReportPeriod): Promise<ReportRecords> {
    const { stores } = this;
    // Side by side wherever one doesn't need the other: somebody waits for it.
    const [products, services, exams, payableTitles, work] = await Promise.all([
      stores.products.list(),
      stores.serviceRecords.list(),
      stores.exams.list(),
      stores.payableTitles.list(),
      this.readWork(period),
    ]);
    return { period, products, services, exams, payableTitles, ...work };
  }

  private async readWork(period: ReportPeriod) {
    const { stores } = this;
    const range = indexRangeOf(period);
    const charges = new FoundRecords(stores.charges);
    const visits = new FoundRecords(stores.encounters);
    const [received, dated, granted] = await Promise.all([
      stores.payments.listReceivedBetween(...range),
      period.basis === 'competence' ? stores.encounters.listByDate(...range) : undefined,
      stores.clientCredits.listGrantedBetween(...range),
    ]);
    const paidIds = received.map(({ chargeId }) => chargeId);
    // What became the client's credit no longer pays its bill.
    const creditedIds = granted.map(({ originChargeId }) => originChargeId);
    if (dated) visits.add(dated);
    else await this.findVisitsOf(await charges.find([...paidIds, ...creditedIds]), visits);
    await this.completeBills(visits, charges);

    const bills = charges.list();
    const [settled, lines] = await Promise.all([
      this.readPayments(bills),
      this.readLines(idsOf(visits.list().filter(isListedEncounter))),
      // The cash book names the visits of all payments, also where the report counts none of their lines.
      charges.find(paidIds).then((paid) => visits.find(paid.map(({ encounterId }) => encounterId))),
    ]);
    const billIds = new Set(idsOf(bills));
    return {
      encounters: visits.list().filter(isListedEncounter),
      charges: charges.list().map((charge) => settled.charges.get(charge.id) ?? charge),
      payments: [...settled.payments, ...received.filter(({ chargeId }) => !billIds.has(chargeId))],
      clientCredits: settled.credits,
      ...lines,
    };
  }

  /** And the charges with what is paid on them by now. */
  private async readPayments(charges: readonly Charge[]) {
    const [payments, credits] = await Promise.all([
      this.stores.payments.listOfCharges(idsOf(charges)),
      this.stores.clientCredits.listOfOriginCharges(idsOf(charges)),
    ]);
    const paymentsOf = groupBy(payments, ({ chargeId }) => chargeId);
    const settled = charges.map((charge) =>
      settleCharge({ charge, payments: paymentsOf.get(charge.id) ?? [], credits }),
    );
    return { payments, credits, charges: new Map(settled.map((charge) => [charge.id, charge])) };
  }

  private async readLines(visitIds: readonly string[]) {
    const items = await this.stores.encounterItems.listByEncounters(visitIds);
    const encounterItems = visitIds.flatMap((id) => items.get(id) ?? []);
    const products = encounterItems.filter(({ type }) => type === 'product');
    const inventoryMovements = await this.stores.inventoryMovements.listBySourceItems(
      products.map(({ id }) => id),
    );
    return { encounterItems, inventoryMovements };
  }

  /** All that the sync keeps, without the records themselves. */
  async listWaitingChanges(): Promise<WaitingChange[]> {
    const items = await this.stores.outbox.listAll();
    return items.map(({ aggregateType, aggregateId, status }) => ({ aggregateType, aggregateId, status }));
  }

  /** With all other visits of their batches: without them, a batch's money would be spread over too few. */
  private async completeBills(visits: FoundRecords<Encounter>, charges: FoundRecords<Charge>): Promise<void> {
    const asked = visits.list();
    charges.add(await this.stores.charges.listByEncounters(idsOf(asked)));
    await charges.find(asked.map(({ financialSnapshot }) => financialSnapshot?.chargeId));
    await charges.find(asked.map((visit) => readReopenedFinancialContext(visit)?.previousChargeId));
    await this.findVisitsOf(charges.list(), visits);
    const known = new Set(idsOf(asked));
    const others = idsOf(visits.list()).filter((id) => !known.has(id));
    // One that was billed on its own after all belongs to that bill.
    charges.add(await this.stores.charges.listByEncounters(others));
  }

  private async findVisitsOf(charges: readonly Charge[], visits: FoundRecords<Encounter>): Promise<void> {
    const batchIds = charges.map(({ batchCloseId }) => batchCloseId).filter(isNonBlankText);
    const batches = await this.stores.batchCloses.getMany([...new Set(batchIds)]);
    await visits.find([
      ...charges.map(({ encounterId }) => encounterId),
      ...[...batches.values()].flatMap(({ encounterIds }) => encounterIds),
    ]);
  }
}

function idsOf(records: readonly { readonly id: string }[]): string[] {
  return records.map(({ id }) => id);
}
