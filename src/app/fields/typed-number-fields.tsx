import { useState } from 'react';
import { formatCurrencyBRL, formatTwoDecimals } from '@/lib/formats.ts';
import { roundMoney } from '@/lib/money.ts';
import { parseMoneyInput } from '@/lib/money-input.ts';
import { Input, type InputProps, MoneyField } from '@/ui/index.ts';

interface TypedNumberFieldProps extends Omit<InputProps, 'value' | 'onChange' | 'max' | 'min'> {
  value: number;
  max?: number | undefined;
  onChange: (value: number) => void;
}

/** Reports the amount when the field is left: half of it would make another plan, and errors that are none. */
export function AmountField({ value, max, onChange, helper, ...input }: TypedNumberFieldProps) {
  const [typed, setTyped] = useState<string | null>(null);
  const amount = typed === null ? value : roundMoney(parseMoneyInput(typed));
  const isTooMuch = max !== undefined && amount > max;

  function report() {
    setTyped(null);
    if (typed !== null) onChange(isTooMuch ? max : amount);
  }

  return (
    <MoneyField
      {...input}
      inputClassName="right"
      value={typed ?? formatTwoDecimals(value)}
      error={isTooMuch && `O valor máximo permitido é ${formatCurrencyBRL(max)}.`}
      helper={helper}
      // Words would count as 0 once the field is left.
      onChange={(text) => /^[\d.,]*$/.test(text) && setTyped(text)}
      onBlur={report}
      // In a dialog it presses the button, which would go by the amount before.
      onKeyDown={({ key }) => key === 'Enter' && report()}
    />
  );
}

/** A whole number from 1; an emptied field counts as `fallback`. */
export function CountField(props: TypedNumberFieldProps & { fallback: number }) {
  const { value, max = 999, fallback, onChange, ...input } = props;
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <Input
      {...input}
      inputClassName="right"
      type="text"
      inputMode="numeric"
      isNumber
      autoComplete="off"
      value={typed ?? String(value)}
      onChange={({ target }) => {
        const digits = target.value.replace(/\D/g, '');
        setTyped(digits);
        onChange(Math.min(max, Number(digits) || fallback));
      }}
      onBlur={() => setTyped(null)}
    />
  );
}
