import { X } from 'lucide-react';
import { Combobox, type ComboboxProps } from '@/ui/index.ts';

export interface LongSelectProps extends Omit<ComboboxProps, 'chosen' | 'onChoose' | 'onType' | 'children'> {
  /** Empty for none. */
  value: string;
  onChange: (value: string) => void;
}

/** A choice among thousands: whoever types part of a name, in any way, finds it. What is required can't be emptied. */
export function LongSelect({ value, onChange, ...combobox }: LongSelectProps) {
  const { required, readOnly, label, 'aria-label': name = label } = combobox;
  return (
    // Chosen once more, a client would lose the animals that were chosen for them.
    <Combobox {...combobox} chosen={value} onChoose={(chosen) => chosen !== value && onChange(chosen)}>
      {value !== '' && !required && !readOnly && (
        <button type="button" aria-label={`Limpar ${name}`} title="Limpar" onClick={() => onChange('')}>
          <X className="icon" aria-hidden="true" />
        </button>
      )}
    </Combobox>
  );
}
