import type { PurchaseDocumentItem } from './document-item.ts';

type Units = Pick<PurchaseDocumentItem, 'purchaseUnit' | 'stockUnit'>;
type Counted = Pick<PurchaseDocumentItem, 'stockUnit' | 'conversionFactor'>;

const MEASURES = ['ML', 'L', 'LT', 'MG', 'G', 'GR', 'KG', 'CM', 'M', 'MT'];
/** Sold by the vial or the blister that holds them. */
const PORTIONS = ['DOSE', 'COMP', 'CP', 'CPR', 'CAP', 'DRG'];
/** Not "PC", which is also a packet. */
const PIECES = ['UN', 'UND', 'UNI', 'UNID', 'UNIDAD', 'UNIDADE', 'PÇ', 'PEÇA', 'PECA'];
const VESSELS = ['FR', 'FA', 'AMP', 'TB', 'SER', 'BNG', 'DOSE'];
/** An invoice's file has room for six letters, and some suppliers use them. Whoever orders writes the whole word. */
const SPELLED_OUT: Readonly<Record<string, string>> = {
  CAIXA: 'CX',
  FRASCO: 'FR',
  AMPOLA: 'AMP',
  TUBO: 'TB',
  SERING: 'SER',
  SERINGA: 'SER',
  BISNAG: 'BNG',
  BISNAGA: 'BNG',
};

/** "UN" may be anything that is sold: a syringe, a box of them, a ten-dose vial. */
export function isPiece(unit: string): boolean {
  return PIECES.includes(abbreviate(unit));
}

export function isMeasure(unit: string): boolean {
  return MEASURES.includes(abbreviate(unit));
}

/**
 * Whether one that is sold is one in stock. On invoices a bottle and a tube are "UN", and so they are for some clinics;
 * no millilitre and no dose is.
 */
export function isStockUnit(unit: string, stockUnit: string): boolean {
  const isCalledPiece = isPiece(unit) && ![...MEASURES, ...PORTIONS].includes(abbreviate(stockUnit));
  const isStockedAsPiece = isPiece(stockUnit) && VESSELS.includes(abbreviate(unit));
  return isCalledPiece || isStockedAsPiece || meansSameUnit(unit, stockUnit);
}

/** Whether what was bought is counted by another unit than before: a box by its gloves. */
export function isCountedOtherwise(item: Counted, before: Counted): boolean {
  const [unit, unitBefore] = [item.stockUnit, before.stockUnit];
  const isSame = isStockUnit(unit, unitBefore) && isStockUnit(unitBefore, unit);
  return !isSame && item.conversionFactor !== before.conversionFactor;
}

export function isSameUnit(a: string, b: string): boolean {
  return a.trim().toUpperCase() === b.trim().toUpperCase();
}

/** "Frascos" and "FR" are one, and so are "UNID" and "PÇ", however a supplier writes it. */
export function meansSameUnit(a: string, b: string): boolean {
  return abbreviate(a) === abbreviate(b) || (isPiece(a) && isPiece(b));
}

function abbreviate(unit: string): string {
  const written = unit.trim().toUpperCase().normalize().replace(/[.S]$/, '');
  return SPELLED_OUT[written] ?? written;
}

/** "CX → UN" */
export function describeWay({ purchaseUnit, stockUnit }: Units): string {
  return `${purchaseUnit} → ${stockUnit}`;
}

/** "1 CX = 12 UN" */
export function describeFactor({ purchaseUnit, stockUnit }: Units, factor: number): string {
  return `1 ${purchaseUnit} = ${factor} ${stockUnit}`;
}
