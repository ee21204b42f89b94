/*
 * Renders the top of the product form: name, barcodes and units, then prices and costs, then the
 * stock count with what a manual adjustment needs. The inputs get their props by spreading what
 * `field`, `priceField` and `stockField` return, so the draft lives in the form state handed in
 * and not here. The stored record travels beside that draft and supplies what the draft is not
 * asked for: the stock kept outside the default location and the lots an adjustment can name.
 */
import { BarcodeField } from '@/app/fields/barcode-field.tsx';
import { OptionSelect } from '@/app/fields/option-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { UnitField } from '@/app/fields/unit-field.tsx';
import { sumLotsByNumber } from '@/catalog/model/batch-quantities.ts';
import { DEFAULT_STOCK_LOCATION_ID, resolveBatchLocationId } from '@/catalog/model/locations.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { formatQuantityPtBr, sumQuantities } from '@/catalog/model/quantity.ts';
import { formatCostInput, parseMoneyInput } from '@/lib/money-input.ts';
import { FormGrid, MoneyField, type SelectOption } from '@/ui/index.ts';
import type { ProductFormState } from './use-product-form.ts';

/**
 * Joined directly behind the sentence from `describeAway`, which therefore has to end in a space
 * of its own.
 */
const COUNT_HELP =
  'Alterar este campo gera movimento manual, auditoria e sincronização posterior. Saldo negativo é permitido com alerta operacional.';
const LOT_HELP =
  'Opcional. Se a baixa ultrapassar o lote selecionado, o restante será distribuído automaticamente pelos lotes de validade mais próxima (FEFO). A entrada positiva sem lote usa lote técnico de ajuste.';

interface ProductIdentityProps {
  product: ProductFormState;
  /**
   * Undefined when no stored product is open; the count then loses its sentence about stock
   * elsewhere, and no lot can be picked.
   */
  record: Product | undefined;
}

/** What the product is, what it costs and how much of it there is. */
export function ProductIdentity({ product, record }: ProductIdentityProps) {
  const { field, mode } = product;
  return (
    <section className="product-identity" aria-label="Detalhe">
      <FormGrid>
        <TextField
          {...field('name')}
          id="catalog-detail-name"
          className="c12 product-title"
          label="Nome"
          required
          autoFocus={mode === 'create'}
        />
      </FormGrid>
      <Prices product={product} />
      <FormGrid>
        <BarcodeField
          {...field('ean')}
          id="catalog-detail-ean"
          className="c4"
          label="EAN principal de barras"
          placeholder="Ex.: 789..."
        />
        <TextField {...field('xmlComplement')} className="c8" label="Chave adicional XML / descrição base" />
        <UnitField {...field('stockUnit')} className="c3" label="Unidade base estoque" />
        <UnitField {...field('unit')} className="c4" label="Unidade de estoque vendida" />
        <TextField
          {...field('conversionFactor')}
          className="c5"
          label="Fator conversão compra → estoque"
          inputMode="decimal"
        />
      </FormGrid>
      <StockCount product={product} record={record} />
    </section>
  );
}

/**
 * Sale price, markup, real cost and base cost go through `priceField`, while average and last cost
 * take the plain `field`. Those two set `readOnly` after the spread, so it wins over whatever
 * `field` returned. The helper under the sale price is spread in only when that price is not the
 * one charged, which leaves the prop absent otherwise.
 */
function Prices({ product: { field, priceField, isPriceCharged } }: { product: ProductFormState }) {
  return (
    <FormGrid className="product-prices">
      <MoneyField
        {...priceField('salePrice')}
        className="c2"
        label="Preço de venda atual"
        {...(!isPriceCharged && { helper: 'Os atendimentos cobram os preços das formas de venda.' })}
      />
      <TextField
        {...priceField('markupPercent')}
        className="c2"
        label="Markup atual (%)"
        inputMode="decimal"
      />
      <MoneyField {...priceField('realCost')} className="c2" label="Custo real atual" write={writeCost} />
      <MoneyField {...priceField('baseCost')} className="c2" label="Custo inicial" write={writeCost} />
      <MoneyField {...field('avgCost')} readOnly className="c2" label="Custo médio (CMV)" />
      <MoneyField {...field('lastCost')} readOnly className="c2" label="Último custo" />
    </FormGrid>
  );
}

/**
 * Lot and reason are hidden in view mode, and the lot also needs a stored record with at least one
 * batch. The count asks for the text keyboard because decimal keypads on some phones have no minus
 * sign, and a negative balance is allowed.
 */
function StockCount({ product: { field, stockField, mode }, record }: ProductIdentityProps) {
  const isEditable = mode !== 'view';
  // Kept in a variable because it is used twice: its props are spread into the field, and its
  // `readOnly` decides `required`, so a reason that cannot be typed is never demanded.
  const reason = stockField('stockAdjustmentReason', 'Obrigatório quando o saldo físico for alterado.');
  return (
    <FormGrid>
      <TextField {...field('minimumStock')} className="c3" label="Estoque mínimo" inputMode="decimal" />
      <TextField {...field('reorderPoint')} className="c3" label="Ponto de reposição" inputMode="decimal" />
      <TextField
        {...stockField('stockQuantity', `${record ? describeAway(record) : ''}${COUNT_HELP}`)}
        id="catalog-detail-stock-quantity"
        className="c6"
        label="Saldo estoque total"
        inputMode="text"
        isNumber
      />
      {isEditable && record && record.batches.length > 0 && (
        <OptionSelect
          {...stockField('stockAdjustmentBatchNumber', LOT_HELP)}
          id="catalog-detail-stock-adjustment-batch"
          className="c6"
          label="Lote do ajuste manual"
          options={listLots(record)}
        />
      )}
      {isEditable && (
        <TextField
          {...reason}
          id="catalog-detail-stock-adjustment-reason"
          className="c6"
          label="Motivo do ajuste manual de estoque"
          rows={3}
          required={!reason.readOnly}
        />
      )}
    </FormGrid>
  );
}

/** Whoever had counted the fridge typed only that, and the vaccines in the car were gone. */
function describeAway({ batches, stockUnit }: Product): string {
  // The location is resolved for each lot instead of being read from it directly, and whatever
  // resolves to the default location is left out.
  const away = batches.filter((lot) => resolveBatchLocationId(lot) !== DEFAULT_STOCK_LOCATION_ID);
  const quantity = sumQuantities(away.map((lot) => lot.quantity));
  // Lots of 3 and 2 elsewhere give a sentence about 5 units. A sum of zero or below adds nothing
  // to the help text.
  return quantity > 0
    ? `Inclui o que está fora da clínica: ${formatQuantityPtBr(quantity)} ${stockUnit}. `
    : '';
}

/**
 * Offers one option per entry of `sumLotsByNumber`, with the quantity always at four decimals: 2.5
 * becomes "2,5000". `toFixed` writes no thousands separator, so replacing the first dot is enough.
 */
function listLots({ batches, stockUnit }: Product): SelectOption[] {
  const lots = sumLotsByNumber(batches).map(({ batchNumber, quantity }) => ({
    value: batchNumber,
    label: `${batchNumber} — ${quantity.toFixed(4).replace('.', ',')} ${stockUnit}`,
  }));
  // The automatic choice stands before the lots, so leaving the lot open is an explicit option in
  // the list.
  return [{ value: '', label: 'Selecionar automaticamente por FEFO (validade mais próxima)' }, ...lots];
}

/**
 * Blank input stops at the `&&` and comes back as an empty string, so a cleared cost stays empty
 * and is never parsed into an amount.
 */
function writeCost(typed: string): string {
  return typed.trim() && formatCostInput(parseMoneyInput(typed));
}
