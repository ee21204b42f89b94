import type { PurchaseDocumentItem } from './document-item.ts';

type Units = Pick<PurchaseDocumentItem, 'purchaseUnit' | 'stockUnit'>;

const MEASURES = ['ML', 'L', 'LT', 'MG', 'G', 'GR', 'KG', 'CM', 'M', 'MT'];
/** Not "PC", which is also a packet. */
const PIECES = ['UN', 'UND', 'UNI', 'UNID', 'UNIDAD', 'UNIDADE', 'PÇ', 'PEÇA', 'PECA'];
const VESSELS = ['FR', 'FA', 'AMP', 'TB', 'SER', 'BNG', 'DOSE'];
/** An invoice's file has room for six letters, and some suppliers use them. */
const SPELLED_OUT: Readonly<Record<string, string>> = {
  CAIXA: 'CX',
  FRASCO: 'FR',
  AMPOLA: 'AMP',
  TUBO: 'TB',
  SERING: 'SER',
  BISNAG: 'BNG',
  DOSES: 'DOSE',
};

export function isPiece(unit: string): boolean {
  return PIECES.includes(abbreviate(unit));
}

/** On invoices a bottle, a tube and a dose are all "UN"; a millilitre is not. */
export function isStockUnit(unit: string, stockUnit: string): boolean {
  return (isPiece(unit) && !MEASURES.includes(abbreviate(stockUnit))) || meansSameUnit(unit, stockUnit);
}

export function isSameUnit(a: string, b: string): boolean {
  return a.trim().toUpperCase() === b.trim().toUpperCase();
}

/** "Frasco" and "FR" are one, however a supplier writes it. */
export function meansSameUnit(a: string, b: string): boolean {
  return abbreviate(a) === abbreviate(b);
}

function abbreviate(unit: string): string {
  const written = unit.trim().toUpperCase().normalize().replace(/\.$/, '');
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

/** What a clinic that stocks by the "UN" means by it. */
export function isVessel(unit: string): boolean {
  return VESSELS.includes(abbreviate(unit));
}
