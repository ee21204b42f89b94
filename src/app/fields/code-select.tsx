import { isKeyOf } from '@/lib/stored-values.ts';
import { Select, type SelectProps } from '@/ui/index.ts';

export interface CodeSelectProps<Code extends string>
  extends Omit<SelectProps, 'options' | 'placeholder' | 'value' | 'onChange'> {
  /** In the order in which they are offered. */
  labels: Readonly<Record<Code, string>>;
  value: Code;
  onChange: (code: Code) => void;
}

/** One of the codes that a field of a record can hold. */
export function CodeSelect<Code extends string>({ labels, onChange, ...select }: CodeSelectProps<Code>) {
  return (
    <Select
      {...select}
      options={Object.entries<string>(labels).map(([value, label]) => ({ value, label }))}
      onChange={({ target }) => isKeyOf(labels, target.value) && onChange(target.value)}
    />
  );
}
