import { isOneMistyped } from '@/catalog/model/mistyped-costs.ts';
import type { Product, SaleUnit } from '@/catalog/model/product-record.ts';
import { getProductUnitCost } from '@/catalog/model/sale-units.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { isTypedFromPaper, type PurchaseDocumentItem } from './document-item.ts';
import { isMeasure, isPiece, meansSameUnit } from './purchase-units.ts';

/** Why an invoice's doses can't join a vaccine that is stocked by the box: each would count as a box at least. */
export function describeLooseParts(unit: string, product: Product): string | undefined {
  return describePart(product, ({ saleUnit }) => meansSameUnit(saleUnit, unit));
}

/**
 * The same of a line that is counted in boxes already. Suppliers also call a box "UN" or "COMP", and a single dose "UN": what
 * one costs tells which it is. So it does on paper, where "CX" is filled in with the product: ten syringes of R$ 22,50 came in as
 * ten boxes of twenty. Neither a generic at a quarter of the brand's price nor a promotion at a third is a part, and no "UN" is a
 * millilitre: their boxes and bottles couldn't come in at all.
 */
export function describePartsInBoxes(item: PurchaseDocumentItem, product: Product): string | undefined {
  const { purchaseUnit, xmlUnitCost } = item;
  const known = getProductUnitCost(product);
  const isVague = isPiece(purchaseUnit) || isTypedFromPaper(item);
  if (xmlUnitCost * (isVague ? 5 : 3) >= known) return undefined;
  return describePart(
    product,
    ({ saleUnit, conversionFactorToBase }) =>
      ((isVague && !isMeasure(saleUnit)) || meansSameUnit(saleUnit, purchaseUnit)) &&
      !isOneMistyped(xmlUnitCost * conversionFactorToBase, known),
  );
}

function describePart({ stockUnit, saleUnits }: Product, isMeant: (unit: SaleUnit) => boolean) {
  const part = saleUnits.find((unit) => unit.conversionFactorToBase > 1 && isMeant(unit));
  if (!part) return undefined;
  const { saleUnit, conversionFactorToBase } = part;
  return `1 ${stockUnit} tem ${formatNumberInput(conversionFactorToBase)} ${saleUnit}. ${adviseRecount(saleUnit)}`;
}

/** How goods can come in by a unit in which their product isn't counted yet. */
export function adviseRecount(unit: string): string {
  return `Para receber em ${unit}, conte o produto em ${unit} no cadastro: unidade base, saldo, custo e fator da forma de venda.`;
}
