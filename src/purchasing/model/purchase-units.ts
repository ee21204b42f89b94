import type { PurchaseDocumentItem } from './document-item.ts';

type Units = Pick<PurchaseDocumentItem, 'purchaseUnit' | 'stockUnit'>;

const MEASURES = ['ML', 'L', 'LT', 'MG', 'G', 'GR', 'KG', 'CM', 'M', 'MT'];
/** Not "PC", which is also a packet. */
const PIECES = ['UN', 'UND', 'UNI', 'UNID', 'UNIDADE', 'PÇ', 'PEÇA'];
const VESSELS = ['FR', 'FA', 'AMP', 'TB', 'SER', 'BNG', 'DOSE'];

export function isPiece(unit: string): boolean {
  return PIECES.includes(unit.trim().toUpperCase().normalize());
}

/** On invoices a bottle, a tube and a dose are all "UN"; a millilitre is not. */
export function isStockUnit(unit: string, stockUnit: string): boolean {
  return (isPiece(unit) && !MEASURES.includes(stockUnit.trim().toUpperCase())) || isSameUnit(unit, stockUnit);
}

export function isSameUnit(a: string, b: string): boolean {
  return a.trim().toUpperCase() === b.trim().toUpperCase();
}

/** "CX → UN" */
export function describeWay({ purchaseUnit, stockUnit }: Units): string {
  return `${purchaseUnit} → ${stockUnit}`;
}

/** "1 CX = 12 UN" */
export function describeFactor({ purchaseUnit, stockUnit }: Units, factor: number): string {
  return `1 ${purchaseUnit} = ${factor} ${stockUnit}`;
}

/** What a clinic that stocks by the "UN" means by it. */
export function isVessel(unit: string): boolean {
  return VESSELS.includes(unit.trim().toUpperCase());
}
