/*
 * Edits how many stock units one bought unit holds, and spells out the resulting conversion. The
 * factor and the unit live in the item and change through `editItem`. Kept here are just the last
 * text typed, which the warning about a factor below 1 needs, and a counter that has the field
 * drawn anew.
 */
import { useState } from 'react';
import { DecimalField } from '@/app/fields/decimal-field.tsx';
import { UnitField } from '@/app/fields/unit-field.tsx';
import { parseMoneyInput } from '@/lib/money-input.ts';
import { awaitsFactor, type PurchaseDocumentItem } from '@/purchasing/model/document-item.ts';
import { isSameUnit } from '@/purchasing/model/purchase-units.ts';
import {
  countedFactor,
  describeSmallFactor,
  resolveEditedConversionFactor,
} from '@/purchasing/model/values.ts';
import { formatInvoiceQuantity as format } from './entry-figures.ts';
import { editItem } from './entry-work.ts';

interface ItemUnitsProps {
  item: PurchaseDocumentItem;
  place: number;
  mayConvert: boolean;
}

/** How many stock units come in one that was bought. */
export function ItemUnits({ item, place, mayConvert }: ItemUnitsProps) {
  const { purchaseUnit, stockUnit, quantityPurchase, lineNumber } = item;
  const conversionFactor = countedFactor(item.conversionFactor);
  // The raw text is needed because the item can't tell it: after a 0,04 the factor that counts is
  // 1.
  const [typed, setTyped] = useState('');
  // Serves as the `key` of the factor field. A new number makes React discard the field with the
  // text in it and mount another.
  const [timesCorrected, setTimesCorrected] = useState(0);
  // The warning holds while the counted factor is 1; once a real one such as 100 counts, it goes,
  // whatever was typed before.
  const tooSmall = conversionFactor === 1 && describeSmallFactor(typed);
  // A factor of 1 between different units is still a conversion: 1 CX = 1 UN is active, 1 UN = 1
  // UN is not.
  const isActive = conversionFactor !== 1 || !isSameUnit(purchaseUnit, stockUnit);
  const ofOne = `1 ${purchaseUnit} = ${format(conversionFactor)} ${stockUnit} · `;
  // For 3 CX at 100 UN it reads "3 CX × 100 = 300 UN". The 300 is the item's own `quantityStock`,
  // not a product worked out here.
  const ofAll = `${format(quantityPurchase)} ${purchaseUnit} × ${format(conversionFactor)} = ${format(item.quantityStock)} ${stockUnit}`;
  return (
    <>
      <div className="invoice-units">
        <span className="invoice-units__bought">
          {format(quantityPurchase)} {purchaseUnit}
        </span>
        <DecimalField
          // Drawn anew, it reads the 1 that counts.
          key={timesCorrected}
          aria-label={`Quantidade de unidades de estoque por ${purchaseUnit} do item ${lineNumber}`}
          title={`Informe quantas unidades de estoque existem em 1 ${purchaseUnit}. Exemplo: 1 CX = 100 UN.`}
          value={conversionFactor}
          disabled={!mayConvert}
          read={(text) => resolveEditedConversionFactor({ conversionFactor: text }, 1)}
          aria-invalid={tooSmall ? true : undefined}
          onInput={({ currentTarget: { value } }) => {
            setTyped(value);
            // A "1" typed over the "1" that was proposed is no change, but somebody has counted.
            if (awaitsFactor(item)) editItem(place, { conversionFactor: value });
          }}
          onBlur={({ currentTarget: { value } }) => {
            // Who writes that a dose is 0,04 of a box has not said that it is a whole one.
            if (parseMoneyInput(value) < 1) editItem(place, { conversionFactor: '' });
            // `typed` isn't cleared, so the warning outlives the field that was replaced and still
            // explains why the 1 is back.
            if (tooSmall) setTimesCorrected(timesCorrected + 1);
          }}
          onChange={(factor) => editItem(place, { conversionFactor: factor })}
        />
        <UnitField
          aria-label={`Unidade de estoque do item ${lineNumber}`}
          title="Unidade que entrará no saldo de estoque. Exemplo: UN."
          value={stockUnit}
          disabled={!mayConvert}
          onChange={(stockUnit) => editItem(place, { stockUnit })}
        />
        <small>Qtd. XML</small>
        <small>Qtd. por {purchaseUnit}</small>
        <small>Unidade estoque</small>
      </div>
      {tooSmall && (
        <p className="invoice-units__problem" role="alert">
          {tooSmall}
        </p>
      )}
      <p>
        <b>{isActive ? 'Conversão ativa' : 'Sem conversão'}</b> {isActive && ofOne}
        {ofAll}
      </p>
    </>
  );
}
