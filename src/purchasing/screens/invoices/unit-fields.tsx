/*
 * Lays out the purchase unit, the stock unit and the conversion factor side by side, and locks all
 * three when conversion is not allowed.
 */
import { TextField } from '@/app/fields/text-field.tsx';
import { UnitField } from '@/app/fields/unit-field.tsx';
import type { BoundField } from '@/app/record-form.ts';
import { describeSmallFactor } from '@/purchasing/model/values.ts';

interface UnitFieldsProps {
  /**
   * A function rather than three ready fields, so that the caller chooses for each name how a
   * change is handled.
   */
  field: (name: 'purchaseUnit' | 'stockUnit' | 'conversionFactor') => BoundField<string>;
  mayConvert: boolean;
}

/** In what a line's product is bought and stocked, and how one becomes the other. */
export function UnitFields({ field, mayConvert }: UnitFieldsProps) {
  const disabled = !mayConvert;
  // The factor is fetched once because its error is extended below: the field's own error goes
  // first, and the remark from describeSmallFactor is used only if there is none.
  const factor = field('conversionFactor');
  return (
    <>
      <UnitField {...field('purchaseUnit')} className="c3" label="Unidade de compra" disabled={disabled} />
      <UnitField {...field('stockUnit')} className="c3" label="Unidade de estoque" disabled={disabled} />
      <TextField
        {...factor}
        error={factor.error ?? describeSmallFactor(factor.value)}
        className="c2 invoice-factor"
        label="Fator"
        inputMode="decimal"
        disabled={disabled}
      />
    </>
  );
}
