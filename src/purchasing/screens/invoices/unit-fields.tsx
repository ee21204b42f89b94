import { TextField } from '@/app/fields/text-field.tsx';
import type { BoundField } from '@/app/record-form.ts';

interface UnitFieldsProps {
  field: (name: 'purchaseUnit' | 'stockUnit' | 'conversionFactor') => BoundField<string>;
  mayConvert: boolean;
}

/** In what a line's product is bought and stocked, and how one becomes the other. */
export function UnitFields({ field, mayConvert }: UnitFieldsProps) {
  const disabled = !mayConvert;
  return (
    <>
      <TextField {...field('purchaseUnit')} className="c3" label="Unidade de compra" disabled={disabled} />
      <TextField {...field('stockUnit')} className="c3" label="Unidade de estoque" disabled={disabled} />
      <TextField
        {...field('conversionFactor')}
        className="c2"
        label="Fator"
        inputMode="decimal"
        disabled={disabled}
      />
    </>
  );
}
