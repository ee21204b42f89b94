/*
 * Builds what the receivables show from charges and the records around them, and decides which
 * charges and payments count there. A charge's payments and installments come through the ledger,
 * visits, batches and animals straight from the stores. The first list, the pages and the single
 * lookup all end in `toRows`, which drops charges that are not receivable; the `keep…` methods
 * judge charges and payments that a caller already holds. Nothing is written here.
 */
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { localDateOf } from '@/lib/dates.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { nameAnimals, nameFrom } from '@/patients/model/animal-names.ts';
import type { Stores } from '@/store/types.ts';
import type { BatchClose } from '../model/batch-close.ts';
import type { Charge } from '../model/charge.ts';
import { balanceOfCharge, type ChargeRecords } from '../model/charge-balance.ts';
import type { BatchVisit, ReceivableDetail } from '../model/receivable-detail.ts';
import { withoutDuplicates } from '../model/receivable-list.ts';
import {
  buildReceivableRow,
  isReceivable,
  isVisitNumber,
  type ReceivableRow,
  type VisitName,
} from '../model/receivable-row.ts';
import type { Payment } from '../model/receivables.ts';
import { isInForce, keepsPayments } from '../model/supersession.ts';
import type { ChargeLedger } from './charge-ledger.ts';

type ReaderStores = Pick<
  Stores,
  | ('charges' | 'payments' | 'installments' | 'clientCredits' | 'batchCloses')
  | ('animals' | 'encounters' | 'encounterItems')
>;

/** More than a screen shows at once. */
const FIRST_ROWS = 50;

/** The charges that the clinic still follows, as the receivables list them. */
export class ReceivablesReader {
  private readonly ledger: ChargeLedger;
  private readonly stores: ReaderStores;

  constructor(ledger: ChargeLedger, stores: ReaderStores) {
    this.ledger = ledger;
    this.stores = stores;
  }

  /** Those that wait longest. */
  async listFirst(): Promise<ReceivableRow[]> {
    const { charges } = this.stores;
    const open = await Promise.all([charges.listByStatus('pending'), charges.listByStatus('partial')]);
    // Sorted across both statuses, with the creation time standing in for a missing due date. The
    // cut comes before the ledger completes the charges, so that related records are loaded for
    // the chosen ones only. `toRows` may still drop some, which leaves fewer rows than the limit.
    const first = open
      .flat()
      .sort((a, b) => compareCodeUnits(a.dueAt ?? a.createdAt, b.dueAt ?? b.createdAt))
      .slice(0, FIRST_ROWS);
    return this.toRows(await Promise.all(first.map((charge) => this.ledger.complete(charge))));
  }

  /**
   * The visit numbers are read once, before the first page, and serve all pages; `toRows` then
   * loads only the visits whose number is missing or not valid.
   */
  async *pages(): AsyncGenerator<ReceivableRow[]> {
    const numbers = await this.stores.encounters.listNumbers();
    for await (const page of this.ledger.pages()) yield this.toRows(page, numbers);
  }

  async getById(chargeId: string): Promise<ReceivableRow | undefined> {
    const records = await this.ledger.read(chargeId);
    // Undefined both for a charge that does not exist and for one that `toRows` leaves out as not
    // receivable.
    return records && (await this.toRows([records]))[0];
  }

  /** Also of a charge that is on no list any more: it may have been cancelled a moment ago. */
  async loadDetail(chargeId: string): Promise<ReceivableDetail | null> {
    const records = await this.ledger.read(chargeId);
    if (!records) return null;
    const { encounterId, batchCloseId, clientId } = records.charge;
    const visit = encounterId ? await this.stores.encounters.getById(encounterId) : undefined;
    const batchClose = batchCloseId ? await this.stores.batchCloses.getById(batchCloseId) : undefined;
    const balance = balanceOfCharge(records);
    // A batch that is no longer in force is passed over. The detail then falls back to the
    // charge's own visit, if it has one.
    const batch =
      batchClose && isInForce(batchClose)
        ? { batchClose, visits: await this.listBatchVisits(batchClose) }
        : null;
    // A single visit is put in a list like a batch's, so that the date and the payment condition
    // are found the same way for both.
    const visits = batch?.visits ?? (visit ? [{ ...visit, paymentCondition: conditionOf(visit) }] : []);
    // Days written year first sort correctly as text, so the first is the earliest: a batch with
    // visits on 12 and 9 March shows the 9th.
    const [visitedAt = ''] = visits.map(({ encounterDate }) => localDateOf(encounterDate)).sort();
    return {
      row: buildReceivableRow(balance, visit),
      charge: balance.charge,
      installments: balance.installments,
      payments: [...records.payments],
      clientCredits: await this.stores.clientCredits.listByClient(clientId),
      batch,
      visitedAt,
      paymentCondition: visits.find((each) => each.paymentCondition)?.paymentCondition ?? '',
    };
  }

  /** With all that hangs off them, for `balanceOfCharge`. */
  readRecords(charges: readonly Charge[]): Promise<ChargeRecords[]> {
    return this.ledger.completeMany(charges);
  }

  /** Of the charges those that are a row in the receivables. */
  async keepReceivable(charges: readonly Charge[]): Promise<Charge[]> {
    // All batches are fetched in one go. A charge whose batch is not found is still judged, only
    // without it.
    const batches = await this.stores.batchCloses.getMany(idsOf(charges, 'batchCloseId'));
    return charges.filter((charge) => isReceivable(charge, batches.get(charge.batchCloseId ?? '')));
  }

  /** Of the charges those that the receivables show: a visit or batch that was billed twice counts once. */
  async keepListed(charges: readonly Charge[]): Promise<Charge[]> {
    // A duplicate shows only beside its twin, so the other charges of the same visits and batches
    // have to be loaded too. Those of batches are reached through their clients and then narrowed
    // down to the batches in question.
    const batchClients = charges.filter(({ batchCloseId }) => batchCloseId).map(({ clientId }) => clientId);
    const [ofVisits, ofClients] = await Promise.all([
      this.stores.charges.listByEncounters(idsOf(charges, 'encounterId')),
      this.stores.charges.listByClients([...new Set(batchClients)]),
    ]);
    const batches = new Set(idsOf(charges, 'batchCloseId'));
    const ofBatches = ofClients.filter(({ batchCloseId }) => batches.has(batchCloseId ?? ''));
    // Keyed by id, with the loaded charges last: where a charge is both given and loaded, the
    // stored state is the one that gets judged.
    const known = new Map([...charges, ...ofVisits, ...ofBatches].map((charge) => [charge.id, charge]));
    const receivable = await this.keepReceivable([...known.values()]);
    const listed = new Set(withoutDuplicates(receivable).map(({ id }) => id));
    // Returns given charges only. If A and B bill the same visit and B is the one kept, asking
    // about A alone yields nothing.
    return charges.filter(({ id }) => listed.has(id));
  }

  /** Of the payments those that count: also that of a visit which is being corrected, and is on no list meanwhile. */
  async keepCounted(payments: readonly Payment[]): Promise<Payment[]> {
    // Payments are judged by their charge, which is fetched once however many payments it has. A
    // payment whose charge is not found drops out.
    const paid = await this.stores.charges.getMany([...new Set(payments.map(({ chargeId }) => chargeId))]);
    const charges = [...paid.values()];
    const putAside = charges.filter((charge) => !isInForce(charge) && keepsPayments(charge));
    const counted = new Set([...(await this.keepListed(charges)), ...putAside].map(({ id }) => id));
    return payments.filter(({ chargeId }) => counted.has(chargeId));
  }

  /** The payments since a day that count, with the reversals. */
  async listPaymentsSince(calendarDate: string): Promise<Payment[]> {
    return this.keepCounted(await this.stores.payments.listReceivedSince(calendarDate));
  }

  /** The charges that show something of the record. */
  async findChargesOf(
    table: 'installments' | 'payments' | 'clientCredits' | 'encounters' | 'batchCloses',
    id: string,
  ): Promise<string[]> {
    const { stores } = this;
    // A visit can have several charges, so this may return more than one id. A credit points to
    // the charge it arose from, and the remaining three tables hold a `chargeId` of their own. An
    // unknown id gives an empty list.
    if (table === 'encounters') return (await stores.charges.listByEncounter(id)).map((charge) => charge.id);
    if (table === 'clientCredits')
      return presentIds((await stores.clientCredits.getById(id))?.originChargeId);
    return presentIds((await stores[table].getById(id))?.chargeId);
  }

  private async listBatchVisits({ encounterIds, clientId }: BatchClose): Promise<BatchVisit[]> {
    const visits = await this.stores.encounters.getMany(encounterIds);
    // The animals of all visits are collected first and loaded together, instead of once per
    // visit.
    const animalIds = [...visits.values()].flatMap((visit) => visit.animalIds);
    const nameAnimal = nameFrom((await this.stores.animals.getMany(animalIds)).values());
    return Promise.all(
      [...visits.values()].map(async (visit) => {
        const { id, encounterNumber, encounterDate, animalNames } = nameAnimals(visit, nameAnimal);
        const items = await this.stores.encounterItems.listByEncounter(id);
        // Filled only when the visit belongs to another client than the batch does.
        const otherClientName = visit.clientId === clientId ? '' : visit.clientName;
        return {
          ...{ id, encounterNumber, encounterDate, animalNames, otherClientName },
          itemCount: items.length,
          paymentCondition: conditionOf(visit),
        };
      }),
    );
  }

  private async toRows(
    page: readonly ChargeRecords[],
    numbers: ReadonlyMap<string, string> = new Map(),
  ): Promise<ReceivableRow[]> {
    const charges = page.map(({ charge }) => charge);
    // A number from the list is used only if it passes `isVisitNumber`; otherwise the visit itself
    // is loaded below.
    const isKnown = (id: string) => isVisitNumber(numbers.get(id) ?? '');
    const visitIds = idsOf(charges, 'encounterId');
    const visits = await this.stores.encounters.getMany(visitIds.filter((id) => !isKnown(id)));
    // Looked up by object, not by id. This works because `keepReceivable` only filters and hands
    // back the very charges it was given; if it copied them, no row would be left.
    const receivable = new Set(await this.keepReceivable(charges));
    // A loaded visit goes first, then a bare object with the listed number. With neither, the row
    // is built without a visit.
    const nameOf = (id: string): VisitName | undefined =>
      visits.get(id) ?? (isKnown(id) ? { encounterNumber: numbers.get(id) ?? '' } : undefined);
    return page
      .filter(({ charge }) => receivable.has(charge))
      .map((records) =>
        buildReceivableRow(balanceOfCharge(records), nameOf(records.charge.encounterId ?? '')),
      );
  }
}

function conditionOf({ financialSnapshot }: Encounter): string {
  return financialSnapshot?.paymentCondition ?? '';
}

/**
 * Each id once, in the order of first appearance: charges with the visits e1, none, e2 and e1 give
 * e1 and e2.
 */
function idsOf(charges: readonly Charge[], field: 'encounterId' | 'batchCloseId'): string[] {
  return [...new Set(charges.map((charge) => charge[field]).filter(isNonBlankText))];
}

function presentIds(id: string | null | undefined): string[] {
  return id ? [id] : [];
}
