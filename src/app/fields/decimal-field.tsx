import { useState } from 'react';
import { formatNumberInput, parseMoneyInput } from '@/lib/money-input.ts';
import { NumberField, type NumberFieldProps } from '@/ui/index.ts';

interface DecimalFieldProps extends Omit<NumberFieldProps, 'value' | 'onChange' | 'write'> {
  value: number;
  onChange: (value: number) => void;
  /** Where what was typed counts otherwise than an amount. */
  read?: (typed: string) => number;
  /** Amounts show their cents. */
  write?: (value: number) => string;
}

/** A number of a record: the text stays as it is typed until something else changes the number. */
export function DecimalField(props: DecimalFieldProps) {
  const { value, onChange, read = parseMoneyInput, write = formatNumberInput, ...input } = props;
  const [typed, setTyped] = useState({ text: write(value), value });
  return (
    <NumberField
      {...input}
      value={typed.value === value ? typed.text : write(value)}
      onChange={(text, unreadable) => {
        const next = unreadable ? 0 : read(text);
        setTyped({ text, value: next });
        onChange(next);
      }}
    />
  );
}
