import { useState } from 'react';
import { formatCurrencyBRL, formatTwoDecimals } from '@/lib/formats.ts';
import { roundMoney } from '@/lib/money.ts';
import { isNumberText, parseMoneyInput } from '@/lib/money-input.ts';
import { MoneyField, NumberField, type NumberFieldProps } from '@/ui/index.ts';

interface TypedNumberFieldProps extends Omit<NumberFieldProps, 'value' | 'onChange' | 'write' | 'max'> {
  value: number;
  max?: number | undefined;
  onChange: (value: number) => void;
}

/** A text that stays as it was typed for as long as it stands for the value. */
interface Typed {
  text: string;
  value: number;
}

/**
 * Hands over the amount when the field is left: half of it would make another plan, and errors that are none. What is no
 * amount, or too much, stays as it was typed and is handed over as NaN: nothing can be done with it.
 */
export function AmountField({
  value,
  max = Number.POSITIVE_INFINITY,
  isAmount = true,
  onChange,
  ...input
}: TypedNumberFieldProps) {
  const [typed, setTyped] = useState<Typed | null>(null);
  const known = Number.isNaN(value) ? '' : formatTwoDecimals(value);
  const text = typed && Object.is(typed.value, value) ? typed.text : known;
  const read = isNumberText(text, { isAmount }) ? parseMoneyInput(text) : Number.NaN;
  const amount = Number.isNaN(read) ? read : roundMoney(read);
  const isTooMuch = amount > max;
  // "600,00" typed in front of a "700" that still stood there would count as R$ 600,01.
  const isMistyped = isAmount && !Object.is(amount, read);

  function report() {
    if (!typed) return;
    const possible = isTooMuch || isMistyped ? Number.NaN : amount;
    setTyped(Number.isNaN(possible) ? { text, value: possible } : null);
    onChange(possible);
  }

  return (
    <MoneyField
      {...input}
      isAmount={isAmount}
      inputClassName="right"
      value={text}
      error={
        isMistyped
          ? 'Um valor em reais tem só duas casas decimais.'
          : isTooMuch && `O valor máximo permitido é ${formatCurrencyBRL(max)}.`
      }
      onChange={(next) => setTyped({ text: next, value })}
      onBlur={report}
      // In a dialog it presses the button, which would go by the amount before.
      onKeyDown={({ key }) => key === 'Enter' && report()}
    />
  );
}

/** A whole number from 1; an emptied field counts as `fallback`, and what is none, or too many, as 0. */
export function CountField(props: TypedNumberFieldProps & { fallback: number }) {
  const { value, max = 999, fallback, onChange, ...input } = props;
  const [typed, setTyped] = useState<Typed>({ text: String(value), value });

  function type(text: string) {
    const count = text === '' ? fallback : Number(text);
    const possible = Number.isInteger(count) && count > 0 && count <= max ? count : 0;
    setTyped({ text, value: possible });
    onChange(possible);
  }

  return (
    <NumberField
      {...input}
      inputClassName="right"
      inputMode="numeric"
      value={typed.value === value ? typed.text : String(value)}
      error={value < 1 && `Informe um número inteiro de 1 a ${max}.`}
      onChange={type}
      onBlur={() => typed.text === '' && setTyped({ text: String(value), value })}
    />
  );
}
