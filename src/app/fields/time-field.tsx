import { maskTimeInput } from '@/lib/input-masks.ts';
import { MaskedInput, type MaskedInputProps } from './masked-input.tsx';

/** A time of day. Unlike the browser's own field, it takes what is typed wherever it was clicked. */
export function TimeField(props: Omit<MaskedInputProps, 'mask'>) {
  const { value, onChange } = props;
  // "14" is a time to whoever types it.
  const complete = () => /^\d\d$/.test(value) && onChange(`${value}:00`);
  return (
    <MaskedInput
      {...props}
      placeholder="hh:mm"
      inputMode="numeric"
      mask={maskTimeInput}
      onBlur={complete}
      // Enter leads on without leaving the field.
      onKeyDown={({ key }) => key === 'Enter' && complete()}
    />
  );
}
