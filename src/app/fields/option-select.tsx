import { Select, type SelectProps } from '@/ui/index.ts';

export interface OptionSelectProps extends Omit<SelectProps, 'value' | 'onChange'> {
  value: string;
  onChange: (value: string) => void;
}

/** One of a list that the clinic keeps itself; the placeholder stands for none of them. */
export function OptionSelect({ onChange, ...select }: OptionSelectProps) {
  return <Select {...select} onChange={({ target }) => onChange(target.value)} />;
}
