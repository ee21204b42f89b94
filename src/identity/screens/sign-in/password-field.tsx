import type { BoundField } from '@/app/record-form.ts';
import { Input, type InputProps } from '@/ui/index.ts';

interface PasswordFieldProps extends BoundField<string>, Pick<InputProps, 'label' | 'name' | 'placeholder'> {
  isShown?: boolean;
  /** Tells the password manager whether to fill in a password or to propose one. */
  autoComplete: 'current-password' | 'new-password';
}

export function PasswordField({ onChange, isShown = false, ...field }: PasswordFieldProps) {
  return (
    <Input
      {...field}
      type={isShown ? 'text' : 'password'}
      autoCapitalize="none"
      autoCorrect="off"
      spellCheck={false}
      onChange={(event) => onChange(event.target.value)}
    />
  );
}
