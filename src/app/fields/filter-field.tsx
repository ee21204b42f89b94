import { useTypedText } from '@/ui/index.ts';
import { TextField, type TextFieldProps } from './text-field.tsx';

/** A text that narrows a list, for a screen that has more of them than its search. */
export function FilterField({ value, onChange, ...field }: TextFieldProps) {
  return <TextField {...field} {...useTypedText(value, onChange)} />;
}
