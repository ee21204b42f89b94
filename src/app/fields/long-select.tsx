import { memo, useDeferredValue } from 'react';
import type { SelectOption } from '@/ui/index.ts';
import { OptionSelect, type OptionSelectProps } from './option-select.tsx';

export interface LongSelectProps extends Omit<OptionSelectProps, 'options'> {
  /** Keep them over several renders: they are drawn anew only when they change. */
  options: readonly SelectOption[];
  /** For a value that is not, or no longer, offered. */
  unofferedLabel: string;
}

const NONE: readonly SelectOption[] = [];

/** A choice among thousands: all at once, its options would hold up the form that opens with them. */
export function LongSelect({ options, unofferedLabel, value, ...select }: LongSelectProps) {
  const offered = useDeferredValue(options, NONE);
  const isOffered = value === '' || offered.some((option) => option.value === value);
  const chosen = options.find((option) => option.value === value);
  return (
    <OptionSelect {...select} value={value}>
      {!isOffered && <option value={value}>{chosen?.label ?? unofferedLabel}</option>}
      <Options options={offered} />
    </OptionSelect>
  );
}

/** Not drawn anew at each letter typed beside them. */
const Options = memo(function Options({ options }: { options: readonly SelectOption[] }) {
  return options.map(({ value, label }) => (
    <option key={value} value={value}>
      {label}
    </option>
  ));
});
