/*
 * Drives random purchasing work through a clinic's use cases and checks the stored result against
 * a ledger of its own. `open` must run first, as it creates the products and books their opening
 * stock; then each `step` does one act, and `findFaults` may be asked after any of them. The
 * ledger is `used` and `invoices`. Once open, it changes only when a use case reports success, so
 * a refused act has to leave stock and bills as they were. `told` records the refused acts too.
 */
import { roundQuantity, sumQuantities } from '@/catalog/model/quantity.ts';
import { roundMoney, sumCents, toCents } from '@/lib/money.ts';
import { isOneOf } from '@/lib/values.ts';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import { isPurchaseDocumentEffective } from '@/purchasing/model/document-status.ts';
import type { ClinicContainer } from '../clinic-container.ts';
import { analyzeNfe, BUYER, withItem } from '../purchasing-at-work.ts';
import { aProduct } from '../records.ts';
import type { SeededRandom } from './random.ts';

const PRODUCTS = ['soro', 'luva', 'gaze'] as const;
const LOTS = ['', 'L1', 'L2', 'L3'] as const;

/**
 * Enters invoices, uses goods, corrects and reverses, in no order. It keeps its own account of what there has to be
 * in stock and of what the clinic owes.
 */
export class PurchasingDesk {
  /** What happened, for whoever looks into a failure. */
  readonly told: string[] = [];
  private readonly clinic: ClinicContainer;
  private readonly random: SeededRandom;
  /**
   * Quantity gone out per product, less the opening stock, so it starts at or below zero.
   */
  private readonly used = new Map<string, number>();
  /**
   * The latest accepted version per document key. Reopening doesn't touch it, so a reopened
   * invoice still counts with what was last finalized.
   */
  private readonly invoices = new Map<string, PurchaseDocument>();

  constructor(clinic: ClinicContainer, random: SeededRandom) {
    this.clinic = clinic;
    this.random = random;
  }

  async open(): Promise<void> {
    for (const id of PRODUCTS) {
      const stockQuantity = this.random.pick([0, 5, 12.5]);
      await this.clinic.products.upsert(aProduct({ id, name: id, code: id, stockQuantity }));
      // Opening stock counts as negative use, since no invoice brought it in. After opening at
      // 12.5, an invoice of 10 and a use of 2.5, `used` is -10, and 10 - (-10) expects 20.
      this.used.set(id, -stockQuantity);
    }
  }

  async step(): Promise<void> {
    const { random } = this;
    const known = [...this.invoices.values()];
    if (known.length === 0 || random.chance(0.3)) return this.enter();
    const document = random.pick(known);
    // Two of the seven entries are "use", so goods go out twice as often as any other act in this
    // list is drawn.
    const act = random.pick(['use', 'use', 'correct', 'reopen', 'postpone', 'pay', 'reverse']);
    if (act === 'use') await this.use();
    if (act === 'correct') await this.correct(document);
    if (act === 'reopen') await this.reopen(document);
    if (act === 'postpone') await this.postpone(document);
    if (act === 'pay') await this.pay(document);
    if (act === 'reverse') await this.reverse(document);
  }

  /** Where the stock isn't what came in less what went out, or the bills ask for something else than the invoices. */
  async findFaults(): Promise<string[]> {
    const faults: string[] = [];
    // A reversed invoice brings nothing in, so its items leave the expected stock.
    const live = [...this.invoices.values()].filter(
      ({ status }) => status !== 'ESTORNADO_COMPENSATORIAMENTE',
    );
    for (const product of (await this.clinic.products.getMany(PRODUCTS)).values()) {
      const entered = live.flatMap(({ items }) => items).filter(({ productId }) => productId === product.id);
      const expected = roundQuantity(
        sumQuantities(entered.map(({ quantityStock }) => quantityStock)) - (this.used.get(product.id) ?? 0),
      );
      const inLots = sumQuantities(product.batches.map(({ quantity }) => quantity));
      if (product.stockQuantity !== expected || inLots !== expected) {
        faults.push(`${product.id}: ${product.stockQuantity}, in lots ${inLots}, instead of ${expected}`);
      }
    }
    for (const { documentKey, totals, status } of this.invoices.values()) {
      const titles = await this.clinic.payableTitles.getBySourceKey(documentKey);
      // Paid titles stay in the sum, as it compares what was billed, not what is still unpaid.
      const asked = titles.filter((title) => !isOneOf(['cancelled', 'blocked'], title.status));
      const owed = status === 'ESTORNADO_COMPENSATORIAMENTE' ? 0 : toCents(totals.totalAmount);
      const sum = sumCents(asked.map(({ netAmount }) => netAmount));
      if (sum !== owed) faults.push(`${documentKey}: ${sum} cents asked instead of ${owed}`);
    }
    return faults;
  }

  private async enter(): Promise<void> {
    const { random } = this;
    const lines = Array.from({ length: random.between(1, 3) }, () => {
      const lot = random.pick(LOTS);
      const quantity = random.between(1, 20);
      const name = random.pick(PRODUCTS);
      return {
        name,
        code: name,
        quantity,
        unitCost: random.between(1, 50),
        lots: lot ? [{ number: lot, quantity }] : [],
      };
    });
    const total = lines.reduce((sum, { quantity, unitCost }) => sum + quantity * unitCost, 0);
    // A refused invoice isn't kept in the map, so the next one gets the same number.
    const number = String(this.invoices.size + 1);
    const document = await analyzeNfe(this.clinic, {
      number,
      lines,
      installments: split(total, random.between(1, 3)),
    });
    await this.finalize(document, 'enters');
  }

  private async use(): Promise<void> {
    const productId = this.random.pick(PRODUCTS);
    // Quarters from 0.25 to 15, which may be more than there is in stock; a refused use isn't
    // booked below.
    const quantity = this.random.between(1, 60) / 4;
    const { success } = await this.clinic.catalogUseCases.writeOffStock.execute({
      productId,
      quantity,
      reasonCode: 'other',
      note: '',
      batchNumber: '',
      locationId: '',
      user: BUYER,
    });
    if (success) this.used.set(productId, (this.used.get(productId) ?? 0) + quantity);
    this.tell(`uses ${quantity} ${productId}`, success);
  }

  /**
   * Gives the document ready to be corrected, or null if reopening was refused. One that is
   * already reopened comes back as stored, without a second call: an earlier act may have reopened
   * it and gone no further.
   */
  private async reopen({ documentKey }: PurchaseDocument): Promise<PurchaseDocument | null> {
    const stored = await this.clinic.xmlImportsKV.get(documentKey, null);
    if (stored?.status === 'REABERTO') return stored;
    const reopened = await this.clinic.importacaoXmlUseCases.reopen.execute({
      documentKey,
      reason: 'Conferir',
      user: BUYER,
    });
    this.tell(`reopens ${documentKey.slice(-3)}`, reopened.success);
    return reopened.success ? reopened.document : null;
  }

  private async correct(known: PurchaseDocument): Promise<void> {
    const { random } = this;
    const document = await this.reopen(known);
    if (!document) return;
    const place = random.between(0, document.items.length - 1);
    const quantityPurchase = random.between(1, 20);
    const lotNumber = random.pick(LOTS);
    // The change enters the ledger only once it is finalized; if that is refused, the map keeps
    // the earlier version.
    await this.finalize(
      withItem(document, place, { quantityPurchase, lotNumber }),
      `has line ${place + 1} be ${quantityPurchase} of lot "${lotNumber}" in`,
    );
  }

  /** In the final invoice, without reopening it. */
  private async postpone({ documentKey }: PurchaseDocument): Promise<void> {
    const stored = await this.clinic.xmlImportsKV.get(documentKey, null);
    if (!stored || !isPurchaseDocumentEffective(stored.status)) return;
    // Only the dates move; the amounts stay, so `findFaults` expects the same sum afterwards.
    const installments = stored.installments.map((each) => ({ ...each, dueAt: '2026-12-05' }));
    const document = { ...stored, installments };
    const postponed = await this.clinic.importacaoXmlUseCases.reprocess.execute({ document, user: BUYER });
    if (postponed.success) this.invoices.set(documentKey, postponed.document);
    const why = postponed.success ? '' : ` ${postponed.message}`;
    this.tell(`postpones ${documentKey.slice(-3)}${why}`, postponed.success);
  }

  /**
   * Shared by `enter` and `correct`. The map takes the document that the use case returns, not the
   * one sent, so `findFaults` reckons with the quantities, totals and status that came out of
   * finalizing.
   */
  private async finalize(document: PurchaseDocument, act: string): Promise<void> {
    const finalized = await this.clinic.importacaoXmlUseCases.finalize.execute({ document, user: BUYER });
    if (finalized.success) this.invoices.set(document.documentKey, finalized.document);
    const lines = document.items.map(
      ({ productId, quantityPurchase, lotNumber }) => `${quantityPurchase} ${productId} "${lotNumber}"`,
    );
    const why = finalized.success ? '' : ` ${finalized.message}`;
    this.tell(`${act} ${document.documentKey.slice(-3)}: ${lines.join(', ')}${why}`, finalized.success);
  }

  private async pay({ documentKey }: PurchaseDocument): Promise<void> {
    const titles = await this.clinic.payableTitles.getBySourceKey(documentKey);
    const open = titles.filter(({ status }) => !isOneOf(['cancelled', 'blocked'], status));
    if (open.length === 0) return;
    const { id: titleId, netAmount } = this.random.pick(open);
    // All of the title or half of it. Earlier payments aren't subtracted, so a title drawn again
    // may be paid more than is left.
    const amount = roundMoney(netAmount / this.random.between(1, 2));
    const { success } = await this.clinic.contasPagarUseCases.settlePayableTitle.execute({
      titleId,
      form: { amount: String(amount).replace('.', ','), method: 'pix', receivedAt: '2026-03-10', notes: '' },
    });
    this.tell(`pays ${amount} of ${titleId}`, success);
  }

  private async reverse({ documentKey }: PurchaseDocument): Promise<void> {
    const reversed = await this.clinic.importacaoXmlUseCases.reverse.execute({
      documentKey,
      reason: 'Devolvida',
      user: BUYER,
    });
    // Keeps the reversed version instead of deleting it, so `findFaults` can still check that its
    // titles ask for nothing.
    if (reversed.success) this.invoices.set(documentKey, reversed.document);
    this.tell(
      `reverses ${documentKey.slice(-3)} ${reversed.success ? '' : reversed.message}`,
      reversed.success,
    );
  }

  private tell(act: string, success: boolean): void {
    this.told.push(`${success ? '' : '(refused) '}${act}`);
  }
}

/**
 * Rounds the share down to whole cents and lets the first part carry the rest, so the parts add
 * up: 100 in 3 gives 33.34, 33.33 and 33.33. Due months start at April, and the single digit for
 * the month allows at most six parts.
 */
function split(total: number, count: number) {
  const share = roundMoney(Math.floor((total * 100) / count) / 100);
  return Array.from({ length: count }, (_, place) => ({
    due: `2026-0${place + 4}-05`,
    amount: place === 0 ? roundMoney(total - share * (count - 1)) : share,
  }));
}
