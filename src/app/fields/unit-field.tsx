import { Input } from '@/ui/index.ts';
import type { TextFieldProps } from './text-field.tsx';

/** In what goods are counted. Another unit takes its place: typed behind a "UN" that stood there, "DOSE" was "UNDOSE". */
export function UnitField({ onChange, ...input }: Omit<TextFieldProps, 'mask' | 'rows'>) {
  return <Input {...input} isReplaced onChange={({ target }) => onChange(target.value)} />;
}
