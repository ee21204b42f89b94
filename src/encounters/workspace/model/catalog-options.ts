/*
 * Turns products, services and exams of the catalog into options of one shape, which can be
 * searched and billed alike. Records that aren't active are left out first; a product then yields
 * one option per sale unit, a service or exam just one. The search text is folded while the option
 * is built, so a search merely matches words against it. The describing functions read the product
 * and sale unit kept on the option, and return an empty text for services and exams, which have
 * neither.
 */
import type { Exam, ServiceRecord } from '@/catalog/model/billables.ts';
import type { Product, SaleUnit } from '@/catalog/model/product-record.ts';
import {
  describeStockShare,
  normalizeProductSaleUnits,
  pricePerBaseUnit,
  resolveProductUnitCost,
  stockUnitLabel,
} from '@/catalog/model/sale-units.ts';
import type { EncounterItemType } from '@/encounters/domain/model/item.ts';
import { joinPresent, pluralize } from '@/lib/formats.ts';
import { findsWords, foldSearchText, putNamedFirst } from '@/lib/search-text.ts';
import { presentFields } from '@/lib/stored-values.ts';
import { isNonBlankText } from '@/lib/values.ts';

/** One way in which something of the catalog can be billed: the bottle and its millilitres are two. */
export interface CatalogOption {
  /**
   * Tells apart the sale units of one product, which share their catalogItemId:
   * "p1::sale-unit::ml". For services and exams both are the record's own id.
   */
  id: string;
  type: EncounterItemType;
  catalogItemId: string;
  code: string;
  name: string;
  salePrice: number;
  /** Of one sale unit; absent where nothing tells the cost. */
  referenceCost?: number;
  product?: Product;
  saleUnit?: SaleUnit;
  /** All that it is found by, folded. */
  searchText: string;
}

export function listProductOptions(products: readonly Product[]): CatalogOption[] {
  return products.filter(isActive).flatMap((product) => {
    // A cost of 0 counts as unknown: referenceCost is then left out, so that nothing looks free of
    // cost.
    const unitCost = resolveProductUnitCost(product);
    return normalizeProductSaleUnits(product).map((saleUnit) => {
      // The sale unit's own code and name win. An empty one has to fall back to the product's,
      // hence || and not ??.
      const [code, name] = [saleUnit.code || product.code, saleUnit.displayName || product.name];
      return {
        id: `${product.id}::sale-unit::${saleUnit.id}`,
        type: 'product' as const,
        catalogItemId: product.id,
        code,
        name,
        salePrice: saleUnit.price,
        ...(unitCost > 0 && { referenceCost: pricePerBaseUnit(unitCost, saleUnit) }),
        product,
        saleUnit,
        searchText: fold([name, code, product.name, saleUnit.saleUnit, stockUnitLabel(product)]),
      };
    });
  });
}

export function listServiceOptions(services: readonly ServiceRecord[]): CatalogOption[] {
  return services.filter(isActive).map((service) => toOption('service', service));
}

export function listExamOptions(exams: readonly Exam[]): CatalogOption[] {
  return exams.filter(isActive).map((exam) => toOption('exam', exam, exam.baseCost));
}

type Billable = Pick<ServiceRecord, 'id' | 'code' | 'name' | 'salePrice'>;

function toOption(type: 'service' | 'exam', billable: Billable, referenceCost?: number): CatalogOption {
  const { id, code, name, salePrice } = billable;
  const found = { id, type, catalogItemId: id, code, name, salePrice, searchText: fold([name, code]) };
  return { ...found, ...presentFields({ referenceCost }) };
}

export function findCatalogOptions(options: readonly CatalogOption[], search: string): CatalogOption[] {
  // The search is prepared once for the whole list; what matches is then put in order by the same
  // search.
  const isFound = findsWords(search);
  return putNamedFirst(
    options.filter(({ searchText }) => isFound(searchText)),
    search,
  );
}

/** "Soro fisiológico · Venda: ML · Fracionado": what the option's own name leaves open. */
export function describeSaleUnit({ name, product, saleUnit }: CatalogOption): string {
  if (!product || !saleUnit) return '';
  return joinPresent([
    product.name !== name && product.name,
    `Venda: ${saleUnit.saleUnit}`,
    saleUnit.pricingPolicy === 'fractional_premium' && 'Fracionado',
  ]);
}

/** "50 mg/mL · 2 doses cadastradas" */
export function describeMedicine({ product }: CatalogOption): string {
  const doses = product?.posologies.length ?? 0;
  return joinPresent([
    product?.concentracao.trim(),
    doses > 0 && pluralize(doses, 'dose cadastrada', 'doses cadastradas'),
  ]);
}

export function describeStockImpact({ product, saleUnit }: CatalogOption): string {
  return product && saleUnit ? describeStockShare(saleUnit, stockUnitLabel(product)) : '';
}

function isActive({ status }: { status: string }): boolean {
  return status === 'ATIVO';
}

function fold(texts: readonly string[]): string {
  // Blank texts go out before joining, so a missing code leaves no stray space in the search text.
  return foldSearchText(texts.filter(isNonBlankText).join(' '));
}
