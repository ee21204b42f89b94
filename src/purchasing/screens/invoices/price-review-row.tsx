/*
 * Shows one price suggestion: the product and its form of sale, the fields for the new price, and
 * the figures that lead from the cost in the document to the cost per sale unit. The row computes
 * no prices. It shows the draft it is given and reports edits as a field name with its value,
 * which useFinalReview applies to the draft with the same review key.
 */
import type { ReactNode } from 'react';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import {
  describeDoubt,
  type PriceReviewDraft,
  type PriceReviewEdit,
} from '@/purchasing/model/price-review.ts';
import { NumberField } from '@/ui/index.ts';
import { formatInvoiceQuantity as format } from './entry-figures.ts';

interface PriceReviewRowProps {
  price: PriceReviewDraft;
  /**
   * Locks the tick box only. Whether the price and markup can be typed depends on the draft's
   * selected flag.
   */
  maySuggest: boolean;
  onChange: (edit: PriceReviewEdit) => void;
}

export function PriceReviewRow({ price, maySuggest, onChange }: PriceReviewRowProps) {
  const { documentUnit, stockUnit, saleUnitCode, selected } = price;
  // The doubt opens a warning that spells out the conversion to check. With CX as document unit,
  // UN as stock unit and a factor of 12, it asks whether 1 CX is 12 UN.
  const doubt = describeDoubt(price);
  // Passes on the text as typed, under the name of the field it came from, so that
  // editPriceReviewDraft can tell an edited price from an edited markup.
  const field = (name: 'nextSalePrice' | 'nextMarkupPercent') => ({
    inputClassName: 'right',
    value: price[name],
    onChange: (value: string) => onChange({ field: name, value }),
  });
  // An unticked row shows a sentence in place of the two fields. A current price of 10 against a
  // new cost of 12 only says that nothing will be applied; at 12 against 12 the price already
  // counts as covering the cost, because the comparison is strictly less.
  return (
    <li>
      <div className="price-review__head">
        <div>
          <b>{price.productName}</b>
          <p>
            Item XML {price.itemLineNumber} · Forma de venda: {price.saleUnitName} ({saleUnitCode})
          </p>
          {doubt && (
            <p className="price-review__warning tone-warning">
              {doubt}: confira se 1 {documentUnit} = {format(price.conversionFactor)} {stockUnit}.
            </p>
          )}
        </div>
        {selected ? (
          <>
            <NumberField label={`Novo preço (${saleUnitCode})`} {...field('nextSalePrice')} />
            <NumberField label="Markup efetivo %" {...field('nextMarkupPercent')} />
          </>
        ) : (
          <p className="price-review__kept">
            {price.previousSalePrice < price.newSaleUnitCost
              ? 'Nenhum reajuste será aplicado.'
              : 'Preço atual já cobre o custo convertido; nenhum reajuste será aplicado.'}
          </p>
        )}
        <label className="price-review__tick">
          <input
            type="checkbox"
            checked={selected}
            disabled={!maySuggest}
            onChange={({ target }) => onChange({ field: 'selected', value: target.checked })}
          />
          Aplicar reajuste
        </label>
      </div>
      <dl>
        <Figure label="Documento XML" detail={`Total: ${formatCurrencyBRL(price.documentTotalCost)}`}>
          {format(price.documentQuantity)} {documentUnit} × {formatCurrencyBRL(price.documentUnitCost)}
        </Figure>
        <Figure label="Conversão aplicada" detail={`Estoque: ${format(price.stockQuantity)} ${stockUnit}`}>
          1 {documentUnit} = {format(price.conversionFactor)} {stockUnit}
        </Figure>
        <Figure label="Custo unitário base" detail={`Variação: ${format(price.costDeltaPercent)}%`}>
          {formatCurrencyBRL(price.previousUnitCost)} → {formatCurrencyBRL(price.nextUnitCost)}
        </Figure>
        <Figure
          label="Custo da forma de venda"
          detail={`Fator: ${format(price.saleUnitConversionFactorToBase)} ${stockUnit}`}
        >
          {formatCurrencyBRL(price.newSaleUnitCost)} / {saleUnitCode}
        </Figure>
        <Figure
          label="Preço da forma de venda"
          detail={`Sugerido por margem/fator: ${formatCurrencyBRL(price.suggestedSalePrice)}`}
        >
          Atual {formatCurrencyBRL(price.previousSalePrice)}
        </Figure>
      </dl>
    </li>
  );
}

/**
 * One term with two descriptions, the main value first and the detail below it. It has to stand
 * inside a dl, as in the row above.
 */
function Figure({ label, detail, children }: { label: string; detail: string; children: ReactNode }) {
  return (
    <div>
      <dt>{label}</dt>
      <dd>{children}</dd>
      <dd>{detail}</dd>
    </div>
  );
}
