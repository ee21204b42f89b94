import { createId } from '@/lib/ids.ts';
import { sumMoney } from '@/lib/money.ts';
import { refuse } from '@/lib/refusal.ts';
import { taxNumberOf } from '@/lib/tax-numbers.ts';
import { roundTo } from '@/lib/values.ts';
import { findElement, findElements, readText, type XmlElement } from '@/lib/xml-elements.ts';
import {
  createEmptyPurchaseDocument,
  createPurchaseInstallment,
  owedAtOnce,
  type PurchaseDocument,
  type PurchaseInstallment,
  type PurchaseTotals,
  purchaseCorrelationKey,
  purchaseRevisionIdempotencyKey,
} from './document.ts';
import { createEmptyPurchaseDocumentItem, type PurchaseDocumentItem } from './document-item.ts';
import { allocatePurchaseCosts, isGift } from './item-costs.ts';
import { divideLine } from './lot-lines.ts';
import { beginsWithDate, INVALID_NFE, readNumber, toIsoDateTimeOrNow } from './nfe-elements.ts';
import { readTraceability } from './nfe-traceability.ts';
import { describeWay, isSameUnit } from './purchase-units.ts';
import { createDefaultSupplierPayload, type SupplierPayload } from './supplier.ts';
import { computeTributaryConversionFactor, normalizeGtin } from './values.ts';

/** The invoice in a supplier's file, ready for review; its lines know no products yet. */
export function readNfe(file: XmlElement | null): PurchaseDocument {
  const invoice = file?.name === 'infNFe' ? file : findElement(file ?? undefined, 'infNFe');
  if (!invoice) return refuse(INVALID_NFE);
  const accessKey = (invoice.attributes['Id'] ?? '').replace(/^NFe/, '').trim();
  if (!accessKey) refuse('Chave de acesso da NF-e não encontrada.');
  const head = findElement(invoice, 'ide');
  // Entered as a purchase, what went back would lie on the shelf again, and be owed.
  if (readText(head, 'finNFe') === '4') {
    refuse('Esta NF-e é de devolução, não de compra. Dê baixa em Produtos do que foi devolvido.');
  }
  const issued = readText(head, 'dhEmi', 'dEmi');
  const issuedAt = toIsoDateTimeOrNow(issued);
  const supplierPayload = readSupplier(findElement(invoice, 'emit'));
  const read = findElements(invoice, 'det').map((det, place) => readLine(det, place, accessKey, issued));
  const priced = readPrices(
    invoice,
    read.map(({ line }) => line),
  );
  const totals = withBillDiscount(invoice, priced.totals);
  return {
    ...createEmptyPurchaseDocument('xml_nfe'),
    id: createId('purchase-doc'),
    aggregateId: accessKey,
    documentKey: accessKey,
    accessKey,
    correlationId: purchaseCorrelationKey(accessKey),
    idempotencyKey: purchaseRevisionIdempotencyKey(accessKey, 0),
    invoiceNumber: readText(head, 'nNF'),
    issuedAt,
    documentDate: issuedAt,
    supplierDocumentDigits: supplierPayload.documentDigits,
    supplierPayload,
    totals,
    installments: readInstallments(invoice, issuedAt, totals.totalAmount),
    items: allocatePurchaseCosts(priced.lines, totals).flatMap((line, place) =>
      divideLots(line, read[place]?.lots ?? []),
    ),
    status: 'EM_ANALISE',
  };
}

function readSupplier(issuer: XmlElement | undefined): SupplierPayload {
  const address = findElement(issuer, 'enderEmit');
  const document = readText(issuer, 'CNPJ', 'CPF');
  return {
    ...createDefaultSupplierPayload(),
    legalName: readText(issuer, 'xNome'),
    tradeName: readText(issuer, 'xFant'),
    document,
    documentDigits: taxNumberOf(document),
    stateRegistration: readText(issuer, 'IE'),
    email: readText(issuer, 'email'),
    zipCode: readText(address, 'CEP'),
    street: readText(address, 'xLgr'),
    streetNumber: readText(address, 'nro'),
    complement: readText(address, 'xCpl'),
    district: readText(address, 'xBairro'),
    city: readText(address, 'xMun'),
    stateCode: readText(address, 'UF'),
    phone: readText(address, 'fone'),
    source: 'xml',
    notes: 'Fornecedor identificado na análise da NF-e.',
  };
}

function readInstallments(invoice: XmlElement, issuedAt: string, total: number): PurchaseInstallment[] {
  const installments = findElements(findElement(invoice, 'cobr'), 'dup').map((installment, place) => {
    const dueDate = readText(installment, 'dVenc');
    return createPurchaseInstallment({
      number: readText(installment, 'nDup') || String(place + 1),
      dueAt: dueDate ? readDueDay(dueDate) : issuedAt,
      amount: readNumber(installment, 'vDup'),
      source: 'xml',
    });
  });
  if (installments.length > 0) return installments;
  return owedAtOnce({ dueAt: issuedAt, amount: total, source: 'xml' });
}

/** None for what is no date: the reviewer is asked for the day, where any other would be taken for the supplier's. */
function readDueDay(text: string): string {
  return beginsWithDate(text) ? toIsoDateTimeOrNow(text) : '';
}

/**
 * What a supplier gives away is priced on its invoice too, and counts in the total, but in no bill. Owed from then on, it
 * could neither be paid nor taken back.
 */
function readPrices(invoice: XmlElement, priced: readonly PurchaseDocumentItem[]) {
  const totals = readTotals(invoice, priced);
  const gifts = priced.filter(isGift);
  const discount = sumMoney(gifts.map(({ itemDiscountAmount }) => itemDiscountAmount));
  const value = sumMoney([sumProducts(gifts), -discount]);
  // Some suppliers do bill them. Paid at once, an invoice has no bills, and its gifts are none the less free.
  if (value > sumMoney([totals.totalAmount, -sumBills(invoice)])) return { lines: priced, totals };
  const free = { grossTotal: 0, itemDiscountAmount: 0 };
  const lines = priced.map((line) => (isGift(line) ? { ...line, ...free } : line));
  return {
    lines,
    totals: {
      ...totals,
      productsAmount: sumProducts(lines),
      discountAmount: sumMoney([totals.discountAmount, -discount]),
      totalAmount: sumMoney([totals.totalAmount, -value]),
    },
  };
}

/**
 * Some suppliers take a discount off the bills alone. Put on an instalment, or the goods couldn't enter, R$ 27 that nobody asks
 * for stayed overdue.
 */
function withBillDiscount(invoice: XmlElement, totals: PurchaseTotals): PurchaseTotals {
  const discount = readNumber(findElement(invoice, 'fat'), 'vDesc');
  const totalAmount = sumBills(invoice);
  // Most only repeat there what they took off the invoice.
  if (sumMoney([totalAmount, discount]) !== totals.totalAmount) return totals;
  return { ...totals, discountAmount: sumMoney([totals.discountAmount, discount]), totalAmount };
}

function sumBills(invoice: XmlElement): number {
  const bills = findElements(findElement(invoice, 'cobr'), 'dup');
  return sumMoney(bills.map((bill) => readNumber(bill, 'vDup')));
}

function sumProducts(lines: readonly PurchaseDocumentItem[]): number {
  return sumMoney(lines.map(({ grossTotal }) => grossTotal));
}

function readTotals(invoice: XmlElement, lines: readonly PurchaseDocumentItem[]): PurchaseTotals {
  const totals = findElement(findElement(invoice, 'total'), 'ICMSTot');
  const read = (name: string) => readNumber(totals, name);
  const told = {
    productsAmount: sumProducts(lines),
    freightAmount: read('vFrete'),
    discountAmount: read('vDesc'),
    otherAmount: read('vOutro'),
    insuranceAmount: read('vSeg'),
    taxAmount: roundTo(read('vIPI') + read('vII') + read('vST'), 2),
    totalAmount: read('vNF'),
  };
  // Goods for farms are priced with a tax that suppliers take off the total: a vaccine that cost R$ 82 came in at R$ 100.
  const spared = read('vICMSDeson');
  const { freightAmount, otherAmount, insuranceAmount, taxAmount } = told;
  const charges = [freightAmount, otherAmount, insuranceAmount, taxAmount];
  const owed = sumMoney([told.productsAmount, ...charges, -told.discountAmount, -spared]);
  if (owed !== told.totalAmount) return told;
  return { ...told, discountAmount: sumMoney([told.discountAmount, spared]) };
}

function readLine(det: XmlElement, place: number, accessKey: string, issued: string) {
  const product = findElement(det, 'prod');
  const taxes = findElement(det, 'imposto');
  const text = (...names: readonly string[]) => readText(product, ...names);
  const number = (name: string) => readNumber(product, name);
  const lineNumber = Number(det.attributes['nItem'] ?? place + 1);
  const quantity = number('qCom');
  const description = text('xProd');
  const gtins = { commercial: normalizeGtin(text('cEAN')), tributary: normalizeGtin(text('cEANTrib')) };
  const taxedQuantity = number('qTrib');
  const lots = readTraceability({ det, lineNumber, quantity, taxedQuantity, accessKey, issued });
  const line = createEmptyPurchaseDocumentItem({
    lineNumber,
    supplierItemCode: text('cProd'),
    description,
    rawDescription: description,
    ean: gtins.commercial || gtins.tributary,
    eanTributary: gtins.tributary,
    ncm: text('NCM'),
    cfop: text('CFOP'),
    cest: text('CEST'),
    ...readUnits(product),
    quantityPurchase: quantity,
    xmlUnitCost: number('vUnCom'),
    grossTotal: number('vProd') || roundTo(quantity * number('vUnCom'), 2),
    itemDiscountAmount: number('vDesc'),
    itemFreightAmount: number('vFrete'),
    itemOtherAmount: number('vOutro'),
    taxAmount: roundTo(
      ['vIPI', 'vII', 'vICMSST'].reduce((sum, name) => sum + readNumber(taxes, name), 0),
      2,
    ),
    rawPayload: {
      supplierItemCode: text('cProd'),
      eanCommercial: gtins.commercial,
      eanTributary: gtins.tributary,
      unitTrib: text('uTrib', 'uCom') || 'UN',
      quantityTrib: taxedQuantity,
      totalTributeEstimate: readNumber(taxes, 'vTotTrib'),
    },
  });
  return { line, lots };
}

/** A line for each of its lots: what expires in June must not hold back what expires a year later. */
function divideLots(line: PurchaseDocumentItem, lots: ReturnType<typeof readTraceability>) {
  return divideLine(
    line,
    lots.map(({ count }) => count),
  ).map((item, each) => ({
    ...item,
    xmlComplement: line.description + (lots[each]?.remark ?? ''),
    ...lots[each]?.fields,
    rawPayload: { ...item.rawPayload, ...lots[each]?.payload },
  }));
}

/** An invoice is taxed by the piece and billed by the box: the two quantities tell how many are in one. */
function readUnits(product: XmlElement | undefined): Partial<PurchaseDocumentItem> {
  const purchaseUnit = readText(product, 'uCom') || 'UN';
  const tributaryUnit = readText(product, 'uTrib') || purchaseUnit;
  const [commercial, tributary] = [readNumber(product, 'qCom'), readNumber(product, 'qTrib')];
  const ratio = computeTributaryConversionFactor(commercial, tributary);
  const isOtherUnit = Math.abs(ratio - 1) > 1e-6 || !isSameUnit(purchaseUnit, tributaryUnit);
  // Below 1 the taxes go by weight: ten bottles of half a kilo are ten bottles.
  if (tributary > 0 && ratio >= 1 && isOtherUnit) {
    return {
      purchaseUnit,
      stockUnit: tributaryUnit,
      tributaryUnit,
      conversionFactor: ratio,
      conversionFactorSource: 'XML_TRIBUTARY_RATIO',
      conversionFactorValidationStatus: 'INFERIDO_DO_XML',
      conversionFactorNotes: `Fator inferido da NF-e por qTrib/qCom (${tributary}/${commercial}).`,
      packagingDescription: describeWay({ purchaseUnit, stockUnit: tributaryUnit }),
      quantityStock: tributary,
      quantityTributary: tributary,
    };
  }
  return {
    purchaseUnit,
    stockUnit: purchaseUnit,
    tributaryUnit,
    conversionFactorNotes: 'NF-e não trouxe quantidade tributável utilizável para inferir fator.',
    packagingDescription: describeWay({ purchaseUnit, stockUnit: purchaseUnit }),
    quantityStock: commercial,
    quantityTributary: commercial,
  };
}
