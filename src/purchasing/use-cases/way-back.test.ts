/*
 * Takes one invoice through every sequence of acts that may follow its finalization, and checks
 * after each act that stock and bills agree with the stored document. A Review holds what the
 * screen shows; its acts send that through the clinic's use cases and take over the document that
 * comes back, while the checks read only what is stored. A refusal is no fault: it is noted, and
 * the books must hold all the same. Each sequence closes with a reversal, which must end the
 * document and leave neither stock nor debt.
 */
import { accessKeyOf } from '@tests/support/nfe.ts';
import { analyzeNfe, BUYER, typeEntry, withItem } from '@tests/support/purchasing-at-work.ts';
import { aProduct } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it } from 'vitest';
import { sumQuantities } from '@/catalog/model/quantity.ts';
import { isCalendarDate } from '@/lib/dates.ts';
import { toCents } from '@/lib/money.ts';
import { isOneOf } from '@/lib/values.ts';
import type { PurchaseDocument, PurchaseDocumentOrigin } from '../model/document.ts';
import { isPurchaseDocumentEffective, isPurchaseDocumentEnded } from '../model/document-status.ts';
import { dueDayOf } from '../model/invoice-titles.ts';
import { autoResolvePurchaseDocument } from '../model/item-resolution.ts';
import { buildManualPurchaseDocument } from '../model/manual-entry.ts';
import { mergeReanalyzedTraceability } from '../model/reanalysis.ts';

/**
 * The invoice is made out for 'soro'; 'luva' is reached only by relinking, so the checks on both
 * show whether the stock moved along.
 */
const PRODUCTS = ['soro', 'luva'] as const;
/** INVOICE_TEST_STEPS=4 goes through all that is longer, for some minutes. */
const STEPS = Number(process.env['INVOICE_TEST_STEPS'] ?? 2);

/** The invoice on the screen, and what somebody can do with it there. */
class Review {
  readonly told: string[] = [];
  private readonly clinic: Awaited<ReturnType<typeof openTestClinic>>;
  private readonly origin: PurchaseDocumentOrigin;
  private readonly number: string;
  private readonly documentKey: string;
  /**
   * Null before the first reading, and after a reading whose reopening was refused; finalizing
   * does nothing then.
   */
  private shown: PurchaseDocument | null = null;

  constructor(clinic: Review['clinic'], origin: PurchaseDocumentOrigin, number: string) {
    this.clinic = clinic;
    this.origin = origin;
    this.number = number;
    // Must be the key under which the document is stored, as the document and its titles are
    // looked up by it. A typed entry goes by its plain number.
    this.documentKey = origin === 'manual' ? number : accessKeyOf(number);
  }

  /**
   * Arrow functions, since the test calls them through acts: the this of a method would be acts
   * there, not the Review.
   */
  readonly acts = {
    finalize: () => this.finalize((document) => document),
    rename: () => this.finalize((document) => ({ ...document, invoiceNumber: `${document.invoiceNumber}A` })),
    recount: () =>
      this.finalize((document) =>
        withItem(document, 0, { conversionFactor: (document.items[0]?.conversionFactor ?? 1) + 1 }),
      ),
    relink: () => this.finalize((document) => withItem(document, 0, { productId: this.id('luva') })),
    undate: () =>
      this.finalize((document) => ({
        ...document,
        installments: document.installments.map((each) => ({ ...each, dueAt: '' })),
      })),
    readFile: async () => {
      const fresh = await this.analyze();
      const stored = await this.stored();
      if (!stored) this.shown = fresh;
      else if (!isPurchaseDocumentEnded(stored.status)) {
        // A document in effect is reopened before the fresh reading is merged into it; a refusal
        // gives null, which clears the screen. For an ended document the screen stays as it was.
        const reopened = isPurchaseDocumentEffective(stored.status) ? await this.reopen() : stored;
        this.shown = reopened && mergeReanalyzedTraceability(reopened, fresh);
      }
    },
    reopen: async () => {
      this.shown = (await this.reopen()) ?? this.shown;
    },
    reverse: async () => {
      const { reverse } = this.clinic.importacaoXmlUseCases;
      const input = { documentKey: this.documentKey, reason: 'Devolvida', user: BUYER };
      const reversed = await reverse.execute(input);
      if (reversed.success) this.shown = reversed.document;
      this.told.push(reversed.success ? 'reversed' : reversed.message);
    },
  };

  async open() {
    for (const id of PRODUCTS) {
      await this.clinic.products.upsert(aProduct({ id: this.id(id), name: this.id(id), code: this.id(id) }));
    }
    await this.acts.readFile();
  }

  async findFaults(): Promise<string[]> {
    const stored = await this.stored();
    // An ended or absent document counts as one without lines: nothing of it may be in stock, and
    // nothing owed. In any other status its lines must be matched in full.
    const lines = stored && !isPurchaseDocumentEnded(stored.status) ? stored.items : [];
    const faults: string[] = [];
    for (const id of PRODUCTS) {
      const product = await this.clinic.products.getById(this.id(id));
      const expected = sumQuantities(
        lines.filter(({ productId }) => productId === this.id(id)).map(({ quantityStock }) => quantityStock),
      );
      if (product?.stockQuantity !== expected) {
        faults.push(`${id}: ${product?.stockQuantity} instead of ${expected}`);
      }
    }
    const titles = await this.clinic.payableTitles.getBySourceKey(this.documentKey);
    const open = titles.filter(({ status }) => !isOneOf(['cancelled', 'blocked'], status));
    // Added up in cents, which compare exactly: 10 units at 10 make 100.00, hence the 10000 below,
    // however many titles share it.
    const owed = open.reduce((sum, { netAmount }) => sum + toCents(netAmount), 0);
    if (owed !== (lines.length > 0 ? 10_000 : 0)) faults.push(`${owed} cents owed`);
    if (!open.every(({ dueAt }) => isCalendarDate(dueDayOf(dueAt)))) faults.push('a bill without a day');
    return faults;
  }

  async isEnded() {
    const stored = await this.stored();
    return !stored || isPurchaseDocumentEnded(stored.status);
  }

  private async finalize(change: (document: PurchaseDocument) => PurchaseDocument) {
    if (!this.shown) return;
    const stored = await this.stored();
    const { finalize, reprocess } = this.clinic.importacaoXmlUseCases;
    // One of the two being in effect is enough for reprocess. The first finalization finds nothing
    // stored and a document not yet in effect, and goes through finalize.
    const isFinal = [this.shown, stored].some((each) => isPurchaseDocumentEffective(each?.status));
    const document = change(this.shown);
    const result = await (isFinal ? reprocess : finalize).execute({ document, user: BUYER });
    if (result.success) this.shown = result.document;
    this.told.push(result.success ? result.document.status : result.message);
  }

  private async reopen() {
    const { reopen } = this.clinic.importacaoXmlUseCases;
    const stored = await this.stored();
    if (stored?.status === 'REABERTO') return stored;
    const input = { documentKey: this.documentKey, reason: 'Conferir', user: BUYER };
    const reopened = await reopen.execute(input);
    this.told.push(reopened.success ? 'reopened' : reopened.message);
    return reopened.success ? reopened.document : null;
  }

  private stored() {
    return this.clinic.xmlImportsKV.get(this.documentKey, null);
  }

  private async analyze() {
    const name = this.id('soro');
    if (this.origin === 'manual') {
      const line = { description: name, supplierItemCode: name, quantity: '10', unitCost: '10' };
      const typed = buildManualPurchaseDocument(typeEntry([line], { internalDocumentNumber: this.number }));
      // The typed line carries the product's name as description and as supplier code, so it can
      // be matched here; open() has to store the products first.
      return autoResolvePurchaseDocument(typed, await this.clinic.products.listActive());
    }
    const lines = [{ name, code: name, quantity: 10, unitCost: 10 }];
    const installments = [{ due: '2026-04-05', amount: 100 }];
    return analyzeNfe(this.clinic, { number: this.number, lines, installments });
  }

  private id(name: (typeof PRODUCTS)[number]) {
    return `${name}-${this.number}`;
  }
}

type Act = keyof Review['acts'];
/**
 * The type rejects a wrong name but not a lacking one: a new act is tried only once it stands here
 * too.
 */
const ACTS: readonly Act[] = [
  'finalize',
  'rename',
  'recount',
  'relink',
  'undate',
  'readFile',
  'reopen',
  'reverse',
];

function sequences(length: number): Act[][] {
  // Continues each shorter sequence with each of the 8 acts: length 0 gives one empty sequence, 1
  // gives 8, 2 gives 64. The length must be a whole number from 0 up, as only 0 ends the
  // recursion.
  return length === 0 ? [[]] : sequences(length - 1).flatMap((acts) => ACTS.map((act) => [...acts, act]));
}

it.each(['xml_nfe', 'manual'] as const)(
  'leads back out of whatever follows a finalization: %s',
  async (origin) => {
    const clinic = await openTestClinic();
    for (const [place, rest] of sequences(STEPS).entries()) {
      // All sequences of an origin share one clinic; the number, from 1 up, keeps their documents
      // and products apart, as in soro-1 and soro-2.
      const review = new Review(clinic, origin, String(place + 1));
      await review.open();
      const acts: Act[] = ['finalize', ...rest];
      for (const act of acts) {
        await review.acts[act]();
        expect(await review.findFaults(), `${acts.join()}: ${review.told.join(' | ')}`).toEqual([]);
      }
      await review.acts.reverse();
      expect(await review.isEnded(), `${acts.join()}: ${review.told.join(' | ')}`).toBe(true);
      expect(await review.findFaults()).toEqual([]);
    }
  },
);
