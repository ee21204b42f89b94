/*
 * Plays random stock and purchasing events against a test clinic and keeps a separate tally, so
 * that the clinic's figures can be compared with figures reckoned apart from it. A step draws one
 * event by its share; the event reads the tally to choose what is possible, calls the clinic's use
 * cases and notes what moved in the shelf book, sales, invoices or orders. Invoices from a file
 * and on paper end in the same entry method. The products must exist before the first step, and
 * steps must run one after another, because they share the tally and the random generator.
 */
import { sumLotsByNumber } from '@/catalog/model/batch-quantities.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import { todayLocalDate } from '@/lib/dates.ts';
import { fromCents, sumMoney, toCents } from '@/lib/money.ts';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import type { PurchaseDocumentItem } from '@/purchasing/model/document-item.ts';
import { editPurchaseItems } from '@/purchasing/model/lot-lines.ts';
import { readReceipts } from '@/purchasing/model/order-form.ts';
import { monthOfDate } from '@/reports/model/day-keys.ts';
import { typeInto } from '../support/catalog-at-work.ts';
import type { SeededRandom } from '../support/clinic/random.ts';
import type { ClinicContainer } from '../support/clinic-container.ts';
import type { NfeLine } from '../support/nfe.ts';
import { analyzeNfe, typeEntry } from '../support/purchasing-at-work.ts';
import { anEncounter, anEncounterItem, aProduct, aUserWho } from '../support/records.ts';
import { type Delivery, ShelfBook } from './shelf-book.ts';

const user = aUserWho(...PERMISSION_CATALOG.map(({ code }) => code));

/** Syringes come in boxes that their invoice counts, gloves in boxes that somebody has to open, vaccines in lots. */
export const GOODS = ['seringa', 'luva', 'vacina'] as const;
type Goods = (typeof GOODS)[number];
/**
 * Pieces per box. The syringe figure travels on the invoice itself as the taxed quantity, while
 * the glove figure reaches the program only when an event types it as a conversion factor.
 */
const [BOX_OF_SYRINGES, BOX_OF_GLOVES] = [12, 50];

/**
 * Two entries may share a number once a reversed invoice has been typed again, but at most one of
 * them is in force.
 */
interface Invoice {
  number: string;
  document: PurchaseDocument;
  total: number;
  paid: number;
  isInForce: boolean;
  deliveries: Delivery[];
}

/**
 * The quantity is in stock pieces, not in the unit sold. A deleted sale stays here with quantity
 * 0, so that ids built from the list's length remain unique, and its month stays the one in which
 * it was first made.
 */
interface Sale {
  id: string;
  productId: Goods;
  visitId: string;
  month: string;
  quantity: number;
}

/**
 * One item of a purchase order. What is still to come is ordered minus received, both in pieces.
 */
interface OrderedGoods {
  orderId: string;
  itemId: string;
  productId: Goods;
  ordered: number;
  received: number;
}

/**
 * One invoice line as the supplier counts it: for syringes and gloves, quantity and unitCost refer
 * to boxes. Only vaccines carry lots, whose quantities add up to that of the line.
 */
interface Line {
  name: Goods;
  quantity: number;
  unitCost: number;
  lots: { number: string; quantity: number; expiry: string }[];
}

/** Asked about a box whose price surprises, somebody who has not opened it says that it is as proposed. */
function confirm(item: PurchaseDocumentItem): PurchaseDocumentItem {
  return { ...item, resolutionStatus: 'VINCULO_MANUAL' };
}

/** All that moves goods, done as the screens do it and noted in a book of its own. */
export class GoodsMonth {
  readonly told: string[] = [];
  readonly book = new ShelfBook();
  readonly sales: Sale[] = [];
  readonly invoices: Invoice[] = [];
  readonly orders: OrderedGoods[] = [];
  private readonly clinic: ClinicContainer;
  private readonly random: SeededRandom;
  /** As far as somebody has told the program. */
  private glovesInBox = 1;

  constructor(clinic: ClinicContainer, random: SeededRandom) {
    this.clinic = clinic;
    this.random = random;
  }

  /**
   * The id serves as name and code too, and invoice lines use the same word as supplier code, so
   * goods, lines and tally can be matched by one key.
   */
  async begin(): Promise<void> {
    for (const id of GOODS)
      await this.clinic.products.upsert(
        aProduct({ id, name: id, code: id, category: 'Insumos', realCost: 5, reorderPoint: 8 }),
      );
  }

  /**
   * The shares add up to 31, so a sale is drawn in about 8 of 31 steps. An event that finds
   * nothing to work on answers 'nothing' and still uses up its step.
   */
  private readonly events = [
    { share: 5, name: 'invoice', happen: () => this.receiveFile() },
    { share: 2, name: 'paper invoice', happen: () => this.typeInvoice() },
    { share: 8, name: 'sell', happen: () => this.sell() },
    { share: 3, name: 'change sale', happen: () => this.changeSale() },
    { share: 2, name: 'write off', happen: () => this.writeOff() },
    { share: 2, name: 'count', happen: () => this.count() },
    { share: 2, name: 'correct', happen: () => this.correct() },
    { share: 2, name: 'reverse', happen: () => this.reverse() },
    { share: 2, name: 'pay', happen: () => this.pay() },
    { share: 1, name: 'order', happen: () => this.order() },
    { share: 2, name: 'ordered goods', happen: () => this.receiveOrdered() },
  ] as const;

  /**
   * The entry is added only after the event has finished, so an event that throws leaves no line
   * in the log and has to explain itself through its error.
   */
  async step(): Promise<void> {
    const { name, happen } = this.random.pickByShare(this.events);
    this.told.push(`${todayLocalDate()} ${name}: ${JSON.stringify(await happen())}`);
  }

  /**
   * All candidates are drawn before one is picked, so a price uses up the same draws whichever
   * kind wins. Zero is a possible result, which callers have to allow for.
   */
  private price(): number {
    return this.random.pick([0, this.random.between(1, 60), this.random.between(100, 9000) / 100]);
  }

  /**
   * Builds an invoice file, lets the clinic analyze it, and works out separately which pieces and
   * amounts should reach the shelf. Those deliveries come from the drawn lines and not from the
   * analyzed items, otherwise the comparison would only repeat the clinic's own reckoning.
   */
  private async receiveFile() {
    const { random } = this;
    const lines = random
      .pick([GOODS.slice(0, 1), GOODS.slice(1), GOODS, GOODS.slice(2)])
      .map((name): Line => {
        const quantity = random.between(1, 6);
        // With two lots, A takes 1 and B the rest: a quantity of 4 gives 1 and 3. A quantity of 1
        // leaves B with 0, which the filter below drops. A single lot takes the whole quantity.
        const lots = random.pick([['A'], ['B'], ['A', 'B']]).map((number, place, all) => ({
          number,
          quantity: place === 0 && all.length > 1 ? 1 : quantity + 1 - all.length,
          expiry: number === 'A' ? '2028-05-31' : '2027-12-31',
        }));
        return {
          name,
          quantity: quantity,
          unitCost: this.price(),
          lots: name === 'vacina' ? lots.filter((lot) => lot.quantity > 0) : [],
        };
      });
    const number = String(this.invoices.length + 1);
    // Each line is rounded to cents before adding, so the sum is made of whole cents.
    const gross = lines.map(({ quantity, unitCost }) => toCents(quantity * unitCost));
    const products = fromCents(gross.reduce((sum, cents) => sum + cents, 0));
    // Freight is shared out in proportion to the value of the lines, so an invoice worth nothing
    // gets none; there would be nothing to divide by.
    const freight = products > 0 ? random.pick([0, 0, 15]) : 0;
    const analyzed = await analyzeNfe(this.clinic, {
      number,
      freight,
      lines: lines.map(({ name, quantity, unitCost, lots }): NfeLine => {
        const line = { name, code: name, quantity, unitCost, lots };
        if (name === 'vacina') return line;
        const unit = 'CX';
        return name === 'luva'
          ? { ...line, unit }
          : { ...line, unit, taxed: { unit: 'UN', quantity: quantity * BOX_OF_SYRINGES } };
      }),
      installments: this.split(sumMoney([products, freight])),
    });
    // The index is -1 when the invoice has no gloves, and then no box can be opened.
    const gloves = analyzed.items.findIndex(({ productId }) => productId === 'luva');
    const isOpened = gloves >= 0 && random.chance(0.5);
    // This has to be set before the pieces are worked out below, because the opened box counts for
    // this very invoice as well as for later ones.
    if (isOpened) this.glovesInBox = BOX_OF_GLOVES;
    const confirmed = analyzed.items.map(confirm);
    const items = isOpened
      ? editPurchaseItems(confirmed, gloves, { conversionFactor: String(BOX_OF_GLOVES) })
      : confirmed;
    // Pieces per invoiced unit. Three boxes of gloves are noted as 3 pieces while nobody has
    // opened one, and as 150 afterwards.
    const pieces = { seringa: BOX_OF_SYRINGES, luva: this.glovesInBox, vacina: 1 };
    const deliveries = lines.flatMap(({ name, quantity, unitCost, lots }, place): Delivery[] => {
      // The line's value plus its part of the freight: with products of 30 and freight of 15, a
      // line worth 10 costs 15.
      const amount = quantity * unitCost * (products > 0 ? 1 + freight / products : 1);
      // Goods without a lot are noted under a number made from the invoice and the line's place,
      // so the second line of invoice 7 becomes DOC-7-002.
      const unnamed = { number: `DOC-${number}-${String(place + 1).padStart(3, '0')}`, quantity, expiry: '' };
      return (lots.length > 0 ? lots : [unnamed]).map((lot) => ({
        productId: name,
        lot: lot.number,
        expiry: lot.expiry,
        quantity: lot.quantity * pieces[name],
        amount: (amount * lot.quantity) / quantity,
      }));
    });
    return this.enter({ ...analyzed, items }, number, deliveries);
  }

  /**
   * Turns the clinic's own replenishment proposals into an order and takes it through approval and
   * sending. No goods move yet; the items are only noted as awaited, for a later event to receive.
   */
  private async order() {
    const { replenishment, mutations } = this.clinic.comprasUseCases;
    const recommendations = (await replenishment.execute()).map((recommendation) => ({
      ...recommendation,
      ...{ productCode: recommendation.productId, unit: 'UN', unitCost: 10 },
    }));
    if (recommendations.length === 0) return 'nothing';
    const supplier = { supplierId: '', supplierName: 'Casa do Campo' };
    const created = await mutations.createFromRecommendations({ recommendations, ...supplier, user });
    if (!created.success) throw new Error(created.message);
    const { id: orderId, items } = created.order;
    // Approval has to come before sending, hence the loop that waits for each. Calling through the
    // object keeps its this, which a method taken out of it would lose.
    for (const step of [mutations.approve, mutations.send]) await step.call(mutations, { orderId, user });
    for (const { id: itemId, productId, quantityOrdered: ordered } of items) {
      const name = GOODS.find((each) => each === productId);
      if (name) this.orders.push({ orderId, itemId, productId: name, ordered, received: 0 });
    }
    return items.map(({ productId, quantityOrdered }) => [productId, quantityOrdered]);
  }

  /** Some of them, with an invoice on paper. */
  private async receiveOrdered() {
    const waiting = this.orders.filter(({ ordered, received }) => received < ordered);
    if (waiting.length === 0) return 'nothing';
    const goods = this.random.pick(waiting);
    const { orderId, itemId, productId } = goods;
    // Not more than is still to come: with 8 ordered and 5 received, a draw of 5 becomes 3.
    const quantity = Math.min(goods.ordered - goods.received, this.random.pick([1, 5, 100]));
    // The invoice is what puts the goods into the shelf book; the receipt that follows is noted on
    // the order alone.
    const entered = await this.typeInvoice(productId, quantity);
    goods.received += quantity;
    // The receipt states the running total for the item, not just this delivery: 5 received
    // earlier and 3 now are typed as 8. Decimals take a comma, as in the other typed fields.
    const receipts = readReceipts({ [itemId]: String(goods.received).replace('.', ',') });
    const { mutations } = this.clinic.comprasUseCases;
    const received = await mutations.receive({ orderId, receipts, user });
    if (!received.success) throw new Error(received.message);
    return entered;
  }

  /** Sometimes one that was reversed, as the supplier sent it anew. */
  private async typeInvoice(
    name: Goods = this.random.pick(GOODS),
    quantity: number = this.random.pick([1, 10, 2.5]),
  ) {
    const { random } = this;
    // Candidates are reversed invoices with a value whose number is not in force again already.
    // Without the last condition the same invoice could be entered twice over.
    const reversed = this.invoices.filter(
      ({ isInForce, number, total }) =>
        !isInForce && total > 0 && !this.invoices.some((each) => each.isInForce && each.number === number),
    );
    const again = reversed.length > 0 && random.chance(0.7) ? random.pick(reversed) : undefined;
    // Typed without any price, it would tell no cost.
    const unitCost = again ? again.total / quantity : this.price() || 5;
    const number = again?.number ?? String(this.invoices.length + 1);
    // Counted from the list's length, so it differs for each entry even when the supplier's number
    // is used again.
    const internalDocumentNumber = `PAPEL-${this.invoices.length + 1}`;
    const line = {
      description: name,
      supplierItemCode: name,
      quantity: String(quantity).replace('.', ','),
      unitCost: String(unitCost).replace('.', ','),
    };
    const prepared = await this.clinic.importacaoXmlUseCases.prepareManualEntry.execute(
      typeEntry([line], { internalDocumentNumber, invoiceNumber: number }),
    );
    if (!prepared.success) throw new Error(prepared.message);
    const items = prepared.document.items.map(confirm);
    const document = { ...prepared.document, items };
    // A repeated number may raise a duplicate check, which is answered here with an approval and a
    // reason. Without a check the value passes through unchanged.
    const check = document.manualDuplicateCheck;
    const manualDuplicateCheck = check && {
      ...check,
      approvedOverride: true,
      overrideReason: 'Comprado de novo',
    };
    // A typed invoice has a single line, so its place is 001. Sent anew, it bears the same lot
    // number as the first line of the reversed one would.
    const lot = `DOC-${number}-001`;
    const delivery = { productId: name, lot, expiry: '', quantity, amount: document.totals.totalAmount };
    return this.enter({ ...document, manualDuplicateCheck }, number, [delivery]);
  }

  /**
   * Common end of both kinds of invoice. The clinic finalizes first, and the tally changes only if
   * that succeeded.
   */
  private async enter(document: PurchaseDocument, number: string, deliveries: Delivery[]) {
    const finalized = await this.clinic.importacaoXmlUseCases.finalize.execute({ document, user });
    const lines = deliveries.map((delivery) => Object.values(delivery).join(' '));
    if (!finalized.success) throw new Error(`${finalized.message} ${lines}`);
    for (const delivery of deliveries) this.book.deliver(delivery);
    const earlier = this.invoices.filter((each) => each.number === number);
    // What was paid on earlier entries with this number moves to the new one and is cleared there,
    // so it counts once: 40 paid before a reversal still lowers the debt after the invoice
    // returns.
    const paid = sumMoney(earlier.map((each) => each.paid));
    for (const each of earlier) each.paid = 0;
    const { totalAmount: total } = document.totals;
    this.invoices.push({ number, document: finalized.document, total, paid, isInForce: true, deliveries });
    return [number, total, lines];
  }

  /**
   * One installment, or two that add up exactly: the first half is rounded down to a cent and the
   * second takes the remainder, so 10.01 becomes 5.00 and 5.01.
   */
  private split(total: number) {
    const first = fromCents(Math.floor(toCents(total) / 2));
    return this.random.chance(0.5)
      ? [{ due: '2026-06-05', amount: total }]
      : [
          { due: '2026-06-05', amount: first },
          { due: '2026-07-05', amount: sumMoney([total, -first]) },
        ];
  }

  private async sell() {
    const productId = this.random.pick(GOODS);
    const held = this.book.count(productId);
    // Capped by what the book holds, so that a sale does not ask for more than there is; an empty
    // shelf ends the event.
    const quantity = Math.min(held, this.random.pick([1, 2, 5, 0.5]));
    if (quantity <= 0) return 'nothing';
    const visitId = `visit-${this.sales.length + 1}`;
    const id = `sale-${this.sales.length + 1}`;
    await this.clinic.encounters.upsert(anEncounter({ id: visitId, encounterDate: todayLocalDate() }));
    const factor = this.random.pick([1, 10]);
    // The item is written in the unit sold. With factor 10, half a piece goes in as 5 units, while
    // the book and the sale note 0.5.
    const item = anEncounterItem({
      id,
      encounterId: visitId,
      type: 'product',
      catalogItemId: productId,
      catalogItemName: productId,
      quantity: quantity * factor,
      saleUnitConversionFactorToBase: factor,
    });
    const added = await this.clinic.encountersUseCases.mutateEncounterItem.addItem({ item });
    if (!added.success) throw new Error(added.message);
    // The sale's id goes along so that the book can later tell the cost of this sale.
    this.book.take(productId, quantity, id);
    this.sales.push({ id, productId, visitId, month: monthOfDate(todayLocalDate()), quantity });
    return [id, productId, quantity, factor];
  }

  private async changeSale() {
    if (this.sales.length === 0) return 'nothing';
    const sale = this.random.pick(this.sales);
    const { id, productId } = sale;
    // The sale may grow by what is left on the shelf in addition to what it already holds: with 2
    // sold and 0.5 left, a wish for 3 becomes 2.5.
    const quantity = Math.min(this.random.pick([0, 1, 3]), sale.quantity + this.book.count(productId));
    const [item] = await this.clinic.encounterItems.listByEncounter(sale.visitId);
    if (!item || sale.quantity === 0) return 'nothing';
    const by = { actor: { id: 'ana', login: 'ana' }, userPermissions: ['atendimentos.item.delete'] };
    const { mutateEncounterItem } = this.clinic.encountersUseCases;
    const next = { ...item, quantity: quantity * (item.saleUnitConversionFactorToBase ?? 1) };
    const changed =
      quantity === 0
        ? await mutateEncounterItem.deleteItem({ ...by, item })
        : await mutateEncounterItem.updateItem({ ...by, next });
    if (!changed.success) throw new Error(changed.message);
    // Only the difference moves in the book. A deletion returns the whole quantity, and an
    // unchanged quantity returns 0.
    const more = quantity - sale.quantity;
    if (more > 0) this.book.take(productId, more, id);
    else this.book.takeBack(productId, -more, id);
    sale.quantity = quantity;
    return [id, productId, quantity];
  }

  private async writeOff() {
    const productId = this.random.pick(GOODS);
    const quantity = Math.min(this.book.count(productId), this.random.pick([1, 2.5]));
    if (quantity <= 0) return 'nothing';
    const written = await this.clinic.catalogUseCases.writeOffStock.execute({
      ...{ productId, quantity, reasonCode: 'breakage', user },
      ...{ note: '', batchNumber: '', locationId: '' },
    });
    if (!written.success) throw new Error(written.message);
    // No sale id is passed, so these pieces leave the shelf without adding to the cost of a sale.
    this.book.take(productId, quantity);
    return [productId, quantity];
  }

  /** As somebody types over the stock that the form shows. */
  private async count() {
    const productId = this.random.pick(GOODS);
    const held = this.book.count(productId);
    if (held === 0) return 'nothing';
    // Held at zero from below, as half a piece less one would otherwise give a negative count.
    const counted = Math.max(0, held + this.random.pick([-1, 1, 2]));
    const stockQuantity = String(counted).replace('.', ',');
    const edited = typeInto(await this.clinic.products.getById(productId), {
      stockQuantity,
      stockAdjustmentReason: 'Contagem',
    });
    const saved = await this.clinic.catalogUseCases.saveProduct.execute({
      edited,
      products: [],
      user,
    });
    if (!saved.success) throw new Error(saved.message);
    // From which lots they are missing, or of which those are that turned up, only the program says.
    for (const { batchNumber, quantity, unitCost } of sumLotsByNumber(saved.record.batches)) {
      // Positive when the clinic now has more of the lot than the book. Surplus in an ADJ- lot is
      // noted as found, at the clinic's unit cost; other differences go through takeFrom, where a
      // shortage of 1 arrives as 1 and a surplus as a negative amount.
      const found = quantity - this.book.held(productId, batchNumber);
      if (found > 0 && batchNumber.startsWith('ADJ-'))
        this.book.find(productId, batchNumber, found, unitCost);
      else if (found !== 0) this.book.takeFrom(productId, batchNumber, -found);
    }
    return [productId, held, counted];
  }

  /** The boxes of an invoice held more than was thought. */
  private async correct() {
    // Only invoices in force that came as a file and contain gloves qualify, whether or not their
    // boxes were opened on entry.
    const known = this.invoices.filter(
      ({ isInForce, document, deliveries }) =>
        isInForce &&
        document.origin === 'xml_nfe' &&
        deliveries.some(({ productId }) => productId === 'luva'),
    );
    if (known.length === 0) return 'nothing';
    const invoice = this.random.pick(known);
    const { documentKey } = invoice.document;
    const { reopen, finalize } = this.clinic.importacaoXmlUseCases;
    const reopened = await reopen.execute({ documentKey, reason: 'Fator', user });
    if (!reopened.success) throw new Error(reopened.message);
    const { document } = reopened;
    const place = document.items.findIndex(({ productId }) => productId === 'luva');
    // Boxes as purchased, which the factor does not alter, so the new count is reckoned from them:
    // 4 boxes become 200 pieces.
    const boxes = document.items[place]?.quantityPurchase ?? 0;
    const items = editPurchaseItems(document.items, place, { conversionFactor: String(BOX_OF_GLOVES) });
    const corrected = await finalize.execute({ document: { ...document, items }, user });
    if (!corrected.success) throw new Error(corrected.message);
    // Later files with gloves are now expected at this factor too.
    this.glovesInBox = BOX_OF_GLOVES;
    // Payment and reversal look up the document key here, so the corrected document has to replace
    // the old one.
    invoice.document = corrected.document;
    for (const delivery of invoice.deliveries)
      if (delivery.productId === 'luva') this.book.recount(delivery, boxes * BOX_OF_GLOVES);
    return [invoice.number, boxes];
  }

  private async reverse() {
    const standing = this.invoices.filter(({ isInForce }) => isInForce);
    if (standing.length === 0) return 'nothing';
    const invoice = this.random.pick(standing);
    const { documentKey } = invoice.document;
    const reversed = await this.clinic.importacaoXmlUseCases.reverse.execute({
      documentKey,
      reason: 'Devolvida',
      user,
    });
    // The clinic should agree to a reversal exactly when the book still holds all that the invoice
    // brought, lot by lot. Agreeing with goods missing and refusing with all of them there both
    // count as errors. The check reads the book before anything is given back.
    const isThere = invoice.deliveries.every(
      ({ productId, lot, quantity }) => this.book.held(productId, lot) >= quantity,
    );
    if (reversed.success !== isThere)
      throw new Error(`${documentKey}: ${reversed.success || reversed.message}`);
    if (isThere) {
      // The paid sum stays on the entry, to be taken over if the invoice is typed again.
      invoice.isInForce = false;
      for (const delivery of invoice.deliveries) this.book.giveBack(delivery);
    }
    return [invoice.number, isThere];
  }

  private async pay() {
    const open = this.invoices.filter(({ isInForce, total, paid }) => isInForce && paid < total);
    if (open.length === 0) return 'nothing';
    const invoice = this.random.pick(open);
    const titles = await this.clinic.payableTitles.getBySourceKey(invoice.document.documentKey);
    // The first title not fully settled is paid. If the tally says money is owed and no such title
    // exists, the two disagree and the event throws.
    const title = titles.find(({ netAmount, paidAmount }) => paidAmount < netAmount);
    if (!title) throw new Error(`Nothing is asked for ${invoice.number}.`);
    const rest = sumMoney([title.netAmount, -title.paidAmount]);
    // Either the whole remainder or a part of at most 10, so titles are also met half paid.
    const amount = this.random.chance(0.5) ? rest : Math.min(rest, 10);
    const paid = await this.clinic.contasPagarUseCases.settlePayableTitle.execute({
      titleId: title.id,
      form: {
        amount: amount.toFixed(2).replace('.', ','),
        method: 'pix',
        receivedAt: todayLocalDate(),
        notes: '',
      },
    });
    if (!paid.success) throw new Error(paid.message);
    invoice.paid = sumMoney([invoice.paid, amount]);
    return [invoice.number, amount];
  }
}
