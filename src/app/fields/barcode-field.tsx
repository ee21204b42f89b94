import { MaskedInput, type MaskedInputProps } from './masked-input.tsx';

const withoutBlanks = (typed: string) => typed.replace(/\s/g, '');

/** A scanner types where the cursor stands: behind the code of the old packaging, both became one. */
export function BarcodeField(input: Omit<MaskedInputProps, 'mask'>) {
  return <MaskedInput {...input} mask={withoutBlanks} />;
}
