import { expect, it, vi } from 'vitest';
import { sumLotsByNumber } from '@/catalog/model/batch-quantities.ts';
import { DEFAULT_STOCK_LOCATION_ID, resolveBatchLocationId } from '@/catalog/model/locations.ts';
import { assessProductStockHealth } from '@/catalog/model/stock-health.ts';
import type { ProductBatch } from '@/catalog/model/stock-types.ts';
import { todayLocalDate } from '@/lib/dates.ts';
import { sumMoney } from '@/lib/money.ts';
import { pickFields } from '@/lib/values.ts';
import type { PurchaseDocument, PurchaseInstallment } from '@/purchasing/model/document.ts';
import { editPurchaseItems } from '@/purchasing/model/lot-lines.ts';
import { monthPeriod } from '@/reports/model/day-keys.ts';
import { buildManagementReport } from '@/reports/model/management-report.ts';
import { typeInto } from '../support/catalog-at-work.ts';
import type { ClinicContainer } from '../support/clinic-container.ts';
import type { NfeLine } from '../support/nfe.ts';
import { analyzeNfe, typeEntry, BUYER as user } from '../support/purchasing-at-work.ts';
import { anEncounter, anEncounterItem, aProduct } from '../support/records.ts';
import { openTestClinic } from '../support/test-clinic.ts';

type Lot = readonly [number: string, expiry: string];
type Bills = readonly Partial<PurchaseInstallment>[];
type Step = (shelf: Shelf) => Promise<unknown>;

const DAY_MS = 86_400_000;
const [CLINIC, CAR] = [DEFAULT_STOCK_LOCATION_ID, 'car'];
const [OLD, A, B]: readonly [Lot, Lot, Lot] = [
  ['OLD', '2027-06-30'],
  ['A', '2027-12-31'],
  ['B', '2028-03-31'],
];

/** One vaccine, with all that people do to it and to its bills. */
class Shelf {
  private readonly clinic: ClinicContainer;
  private document: PurchaseDocument | undefined;

  constructor(clinic: ClinicContainer) {
    this.clinic = clinic;
  }

  async begin(): Promise<void> {
    const asksForLots = { salePrice: 60, requiresLot: true, requiresExpirationDate: true, reorderPoint: 8 };
    const vaccine = { id: 'vacina', name: 'vacina', code: 'vacina', category: 'Vacinas', ...asksForLots };
    await this.clinic.products.upsert(aProduct(vaccine));
    await this.receive([OLD], { number: '1', quantity: 5, unitCost: 20 });
  }

  /** From the supplier's file, which leaves the lots to whoever reads the bottles. */
  async receive(lots: readonly Lot[], { number = '77', quantity = 10, unitCost = 24, gift = 0 } = {}) {
    const line = { name: 'vacina', code: 'vacina', quantity, unitCost } satisfies NfeLine;
    const lines = gift > 0 ? [line, { ...line, quantity: gift, cfop: '5910' }] : [line];
    const amount = (quantity * unitCost) / 2;
    const installments = ['2026-04-05', '2026-05-05'].map((due) => ({ due, amount }));
    const document = await analyzeNfe(this.clinic, { number, lines, installments });
    await this.finalize(typeLots(document, lots));
  }

  /** With another invoice. */
  async receiveMore(...delivery: Parameters<Shelf['receive']>) {
    const { document } = this;
    await this.receive(...delivery);
    this.document = document;
  }

  async type(number: string, unitCost: string) {
    const line = { description: 'vacina', supplierItemCode: 'vacina', quantity: '10', unitCost };
    const known = { invoiceNumber: number, issuedAt: '2026-03-10' };
    const { prepareManualEntry } = this.clinic.importacaoXmlUseCases;
    const { document } = done(await prepareManualEntry.execute(typeEntry([line], known)));
    // Asked whether one is one at that price, somebody says yes.
    const items = editPurchaseItems(document.items, 0, { conversionFactor: '1' });
    await this.finalize(typeLots({ ...document, items }, [A]));
  }

  async correct(lots: readonly Lot[], bills: Bills = []) {
    const reason = { documentKey: this.entered.documentKey, reason: 'Conferir', user };
    const { document } = done(await this.clinic.importacaoXmlUseCases.reopen.execute(reason));
    const installments = document.installments.map((each, place) => ({ ...each, ...bills[place] }));
    await this.finalize({ ...typeLots(document, lots), installments });
  }

  /** As its refusal asks for where some were used: they are added, and taken out again once it is entered anew. */
  async typeAnew(number: string, unitCost: string) {
    const { documentKey } = this.entered;
    const { batches } = await this.product();
    const held = sumLotsByNumber(batches).find(({ batchNumber }) => batchNumber === 'A');
    const used = 10 - (held?.quantity ?? 0);
    if (used > 0) await this.count(used, 'A');
    const reason = { documentKey, reason: 'Errada', user };
    done(await this.clinic.importacaoXmlUseCases.reverse.execute(reason));
    await this.type(number, unitCost);
    if (used > 0) await this.count(-used, 'A');
  }

  /** So many more than the form shows. */
  async count(more: number, lot = '') {
    const product = await this.product();
    const edited = typeInto(product, {
      stockQuantity: String(product.stockQuantity + more).replace('.', ','),
      stockAdjustmentReason: 'Contagem',
      stockAdjustmentBatchNumber: lot,
    });
    done(await this.clinic.catalogUseCases.saveProduct.execute({ edited, products: [], user }));
  }

  /** On its page. */
  async reprice(realCost: string) {
    const edited = typeInto(await this.product(), { realCost });
    done(await this.clinic.catalogUseCases.saveProduct.execute({ edited, products: [], user }));
  }

  async lose(quantity: number) {
    const loss = { productId: 'vacina', quantity, reasonCode: 'breakage', note: '', user } as const;
    const { writeOffStock } = this.clinic.catalogUseCases;
    done(await writeOffStock.execute({ ...loss, batchNumber: '', locationId: '' }));
  }

  async move(quantity: number, fromLocationId: string, toLocationId: string) {
    const way = { productId: 'vacina', quantity, fromLocationId, toLocationId, user };
    done(await this.clinic.catalogUseCases.transferStock.execute(way));
  }

  async sell(quantity: number) {
    const id = `visit ${Date.now()}`;
    await this.clinic.encounters.upsert(anEncounter({ id, encounterDate: todayLocalDate() }));
    const item = anEncounterItem({ encounterId: id, type: 'product', catalogItemId: 'vacina', quantity });
    done(await this.clinic.encountersUseCases.mutateEncounterItem.addItem({ item }));
  }

  async pay(amount: string) {
    const [title] = await this.clinic.payableTitles.getBySourceKey(this.entered.documentKey);
    const form = { amount, method: 'pix', receivedAt: todayLocalDate(), notes: '' };
    const { settlePayableTitle } = this.clinic.contasPagarUseCases;
    done(await settlePayableTitle.execute({ titleId: title?.id ?? '', form }));
  }

  async read() {
    const { batches, ...product } = await this.product();
    const titles = await this.clinic.payableTitles.list();
    const period = { ...monthPeriod('2026-03'), basis: 'competence' } as const;
    const report = buildManagementReport(await this.clinic.managementReports.records.read(period));
    const { replenishment } = this.clinic.comprasUseCases;
    return {
      lots: listLots(batches),
      worth: sumMoney(batches.map(({ quantity, unitCost }) => quantity * unitCost)),
      ...pickFields(product, ['stockQuantity', 'lastCost', 'salePrice']),
      health: pickFields(assessProductStockHealth({ ...product, batches }), ['productStatus', 'usableStock']),
      toBuy: (await replenishment.execute()).map((each) => each.suggestedQuantity),
      costOfSales: report.summary.costAmount,
      owed: titles
        .filter(({ status }) => status !== 'cancelled')
        .map(({ dueAt, netAmount, paidAmount, status }) => [dueAt, netAmount, paidAmount, status].join(' '))
        .sort(),
      paid: report.cashBook.entries.map(({ dateKey, signedAmount }) => [dateKey, signedAmount]),
    };
  }

  private get entered(): PurchaseDocument {
    if (!this.document) throw new Error('Nothing was entered.');
    return this.document;
  }

  private async finalize(document: PurchaseDocument) {
    const finalized = await this.clinic.importacaoXmlUseCases.finalize.execute({ document, user });
    this.document = done(finalized).document;
  }

  private async product() {
    return (await this.clinic.products.getById('vacina')) ?? aProduct();
  }
}

function typeLots(document: PurchaseDocument, lots: readonly Lot[]): PurchaseDocument {
  const items = document.items.reduce<PurchaseDocument['items']>((typed, _item, place) => {
    const [lotNumber = '', expiryDate = ''] = lots[place] ?? lots[0] ?? [];
    return editPurchaseItems(typed, place, { lotNumber, expiryDate });
  }, document.items);
  return { ...document, items };
}

/** Those of one lot at one place, which two deliveries may have brought. */
function listLots(batches: readonly ProductBatch[]): Record<string, number> {
  const lots: Record<string, number> = {};
  for (const lot of batches) {
    const name = [lot.batchNumber, lot.expiryDate, resolveBatchLocationId(lot)].join(' ');
    if (lot.quantity !== 0) lots[name] = (lots[name] ?? 0) + lot.quantity;
  }
  return lots;
}

function done<Answer extends { success: boolean }>(answer: Answer) {
  if (!isDone(answer)) throw new Error(JSON.stringify(answer));
  return answer;
}

function isDone<Answer extends { success: boolean }>(
  answer: Answer,
): answer is Extract<Answer, { success: true }> {
  return answer.success;
}

const MEANWHILE = {
  'some were sold': (shelf: Shelf) => shelf.sell(7),
  'some was paid': (shelf: Shelf) => shelf.pay('10'),
  'more of the lot came': (shelf: Shelf) =>
    shelf.receiveMore([A], { number: '78', quantity: 4, unitCost: 30 }),
  'some went to the car': (shelf: Shelf) => shelf.move(5, CLINIC, CAR),
} satisfies Record<string, Step>;

interface Mistake {
  name: string;
  /** What may not happen meanwhile, because then it differs on purpose. */
  except?: keyof typeof MEANWHILE;
  right: Step;
  wrong: Step;
  correct: Step;
}

const enter =
  (...lots: Lot[]): Step =>
  (shelf) =>
    shelf.receive(lots);
const enterWithGift =
  (...lots: Lot[]): Step =>
  (shelf) =>
    shelf.receive(lots, { gift: 2 });
const BILLS = [
  { dueAt: '2026-04-05', amount: 120 },
  { dueAt: '2026-05-05', amount: 120 },
];

const MISTAKES: readonly Mistake[] = [
  { name: 'another lot', right: enter(A), wrong: enter(B), correct: (shelf) => shelf.correct([A]) },
  {
    name: 'the lot of the old ones',
    // Those that were sold of both bear the average.
    except: 'some were sold',
    right: enter(A),
    wrong: enter(OLD),
    correct: (shelf) => shelf.correct([A]),
  },
  {
    name: 'the year of its expiry',
    right: enter(A),
    wrong: enter(['A', '2028-12-31']),
    correct: (shelf) => shelf.correct([A]),
  },
  {
    name: 'the expiry of paid and free ones',
    right: enterWithGift(A),
    wrong: enterWithGift(['A', '2028-12-31']),
    correct: (shelf) => shelf.correct([A]),
  },
  {
    name: 'when it is due',
    right: enter(A),
    wrong: async (shelf) => {
      await enter(A)(shelf);
      await shelf.correct(
        [A],
        [
          { dueAt: '2026-03-01', amount: 200 },
          { dueAt: '2027-05-05', amount: 40 },
        ],
      );
    },
    correct: (shelf) => shelf.correct([A], BILLS),
  },
  {
    name: 'ten times the cost',
    // Entered anew, it is the last purchase.
    except: 'more of the lot came',
    right: (shelf) => shelf.type('77', '24'),
    wrong: (shelf) => shelf.type('77', '240'),
    correct: (shelf) => shelf.typeAnew('77', '24'),
  },
  ...['240', '2,40'].map((wrongly) => ({
    name: `${wrongly} as the cost on its page`,
    right: enter(A),
    wrong: async (shelf: Shelf) => {
      await enter(A)(shelf);
      await shelf.reprice(wrongly);
    },
    correct: (shelf: Shelf) => shelf.reprice('24'),
  })),
  {
    name: 'the number of the invoice',
    except: 'more of the lot came',
    right: (shelf) => shelf.type('77', '24'),
    wrong: (shelf) => shelf.type('7', '24'),
    correct: (shelf) => shelf.typeAnew('77', '24'),
  },
];
/** Of five. */
const COUNTS: readonly Mistake[] = [
  {
    name: 'a count of 1',
    right: (shelf) => shelf.count(-1),
    wrong: (shelf) => shelf.count(-4),
    correct: (shelf) => shelf.count(3),
  },
  {
    name: 'a count of 40',
    right: (shelf) => shelf.count(-1),
    wrong: (shelf) => shelf.count(35),
    correct: (shelf) => shelf.count(-36),
  },
  {
    name: 'a loss of 3',
    right: (shelf) => shelf.lose(1),
    wrong: (shelf) => shelf.lose(3),
    correct: (shelf) => shelf.count(2),
  },
  {
    name: 'too many in the car',
    right: (shelf) => shelf.move(2, CLINIC, CAR),
    wrong: (shelf) => shelf.move(5, CLINIC, CAR),
    correct: (shelf) => shelf.move(3, CAR, CLINIC),
  },
];

async function live(...steps: readonly Step[]) {
  const shelf = new Shelf(await openTestClinic());
  await shelf.begin();
  for (const step of steps) {
    vi.setSystemTime(Date.now() + DAY_MS);
    await step(shelf);
  }
  return shelf.read();
}

const NOTHING: Step = async () => {};

const CASES = [
  ...[...MISTAKES, ...COUNTS].map((mistake) => ({ ...mistake, happened: 'nothing', meanwhile: NOTHING })),
  {
    ...{ name: 'a count of 40', right: NOTHING, wrong: (shelf: Shelf) => shelf.count(35) },
    ...{ happened: 'one broke', meanwhile: (shelf: Shelf) => shelf.lose(1) },
    correct: (shelf: Shelf) => shelf.count(-35),
  },
  ...MISTAKES.flatMap((mistake) =>
    Object.entries(MEANWHILE)
      .filter(([happened]) => happened !== mistake.except)
      .map(([happened, meanwhile]) => ({ ...mistake, happened, meanwhile })),
  ),
];

it.each(CASES)(
  'is, with $name corrected, as though it had been entered rightly at first; meanwhile: $happened',
  async ({ right, wrong, correct, meanwhile }) => {
    const later: Step = (shelf) => shelf.sell(3);
    const corrected = await live(wrong, meanwhile, correct, later);
    expect(corrected).toEqual(await live(right, meanwhile, NOTHING, later));
  },
);
