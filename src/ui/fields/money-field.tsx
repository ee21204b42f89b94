import { formatMoneyInput, parseMoneyInput } from '@/lib/money-input.ts';
import { NumberField, type NumberFieldProps } from './number-field.tsx';

/** An amount as text, written out once it is finished; `write` is for the fields that have a form of their own. */
export function MoneyField({ write = writeAmount, ...field }: NumberFieldProps) {
  return <NumberField isAmount {...field} write={write} />;
}

function writeAmount(typed: string): string {
  return typed.trim() === '' ? '' : formatMoneyInput(parseMoneyInput(typed));
}
