import type { Charge } from '@/encounters/domain/model/charge.ts';
import { type Encounter, isListedEncounter } from '@/encounters/domain/model/encounter.ts';
import { balanceOfCharge, type ChargeRecords } from '@/finance/model/charge-balance.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { Stores } from '@/store/types.ts';
import { indexRangeOf } from '../model/day-keys.ts';
import type { ReportPeriod, ReportRecords, WaitingChange } from '../model/report.ts';

type ReaderStores = Pick<
  Stores,
  | 'encounters'
  | 'encounterItems'
  | 'charges'
  | 'payments'
  | 'batchCloses'
  | 'products'
  | 'serviceRecords'
  | 'exams'
  | 'payableTitles'
  | 'inventoryMovements'
  | 'outbox'
>;

export interface ChargeRecordsReader {
  readRecords: (charges: readonly Charge[]) => Promise<ChargeRecords[]>;
}

/** Reads of ten years what one period's report needs: the visits of its days, or of its payments, with their bills. */
export class ReportRecordsReader {
  private readonly stores: ReaderStores;
  private readonly receivables: ChargeRecordsReader;

  constructor(stores: ReaderStores, receivables: ChargeRecordsReader) {
    this.stores = stores;
    this.receivables = receivables;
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
    const [paid, dated] = await Promise.all([
      stores.payments
        .listReceivedBetween(...range)
        .then((payments) => stores.charges.getMany(distinct(payments.map(({ chargeId }) => chargeId)))),
      period.basis === 'competence' ? stores.encounters.listByDate(...range) : undefined,
    ]);
    const paidCharges = [...paid.values()];
    const paidVisits = this.listVisitsOf(paidCharges);
    const [named, billed] = await Promise.all([
      paidVisits,
      dated ? this.completeBills(dated) : paidVisits.then((visits) => this.completeBills(visits)),
    ]);
    const [charges, lines] = await Promise.all([
      this.receivables.readRecords(inOrder([...billed.charges, ...paidCharges])),
      this.readLines(billed.visits.map(({ id }) => id)),
    ]);
    return {
      // The cash book names the visits of all payments, also where the report counts none of their lines.
      encounters: inOrder([...billed.visits, ...named]),
      charges: charges.map((records) => balanceOfCharge(records).charge),
      payments: charges.flatMap(({ payments }) => payments),
      ...lines,
    };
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
  private async completeBills(visits: readonly Encounter[]) {
    const charges = await this.listChargesOf(visits);
    const batchVisits = await this.listVisitsOf(charges);
    const known = new Set(visits.map(({ id }) => id));
    const others = batchVisits.filter(({ id }) => !known.has(id));
    // One that was billed on its own after all belongs to that bill.
    const otherCharges = await this.stores.charges.listByEncounters(others.map(({ id }) => id));
    return { visits: inOrder([...visits, ...others]), charges: inOrder([...charges, ...otherCharges]) };
  }

  private async listChargesOf(visits: readonly Encounter[]): Promise<Charge[]> {
    const named = visits.map(({ financialSnapshot }) => financialSnapshot?.chargeId).filter(isNonBlankText);
    const [own, inSnapshots] = await Promise.all([
      this.stores.charges.listByEncounters(visits.map(({ id }) => id)),
      this.stores.charges.getMany(distinct(named)),
    ]);
    return inOrder([...own, ...inSnapshots.values()]);
  }

  private async listVisitsOf(charges: readonly Charge[]): Promise<Encounter[]> {
    const batchIds = charges.map(({ batchCloseId }) => batchCloseId).filter(isNonBlankText);
    const batches = await this.stores.batchCloses.getMany(distinct(batchIds));
    const visitIds = [
      ...charges.map(({ encounterId }) => encounterId).filter(isNonBlankText),
      ...[...batches.values()].flatMap(({ encounterIds }) => encounterIds),
    ];
    const visits = await this.stores.encounters.getMany(distinct(visitIds));
    return [...visits.values()].filter(isListedEncounter);
  }
}

function distinct(ids: readonly string[]): string[] {
  return [...new Set(ids)];
}

/** Each once, in the order of their keys as a table lists them: the last line of a bill takes the odd cent. */
function inOrder<Entity extends { readonly id: string }>(entities: readonly Entity[]): Entity[] {
  const byId = new Map(entities.map((entity) => [entity.id, entity]));
  return [...byId.values()].sort((a, b) => compareCodeUnits(a.id, b.id));
}
