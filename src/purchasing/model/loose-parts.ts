import type { Product } from '@/catalog/model/product-record.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { meansSameUnit } from './purchase-units.ts';

/** Why an invoice's doses can't join a vaccine that is stocked by the box: each would count as a box at least. */
export function describeLooseParts(unit: string, { stockUnit, saleUnits }: Product): string | undefined {
  const part = saleUnits.find(
    ({ saleUnit, conversionFactorToBase }) => conversionFactorToBase > 1 && meansSameUnit(saleUnit, unit),
  );
  if (!part) return undefined;
  const { saleUnit, conversionFactorToBase } = part;
  return `1 ${stockUnit} tem ${formatNumberInput(conversionFactorToBase)} ${saleUnit}. Para receber em ${saleUnit}, conte o produto em ${saleUnit} no cadastro: unidade base, saldo, custo e fator da forma de venda.`;
}
