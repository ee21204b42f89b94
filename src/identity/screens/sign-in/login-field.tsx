/*
 * Wraps the Input for a login and offers known users through a native datalist. The list only
 * suggests: other text can still be typed, and the caller receives the plain string instead of the
 * event.
 */
import { useId } from 'react';
import type { BoundField } from '@/app/record-form.ts';
import type { LoginUserOption } from '@/identity/model/sign-in.ts';
import { Input, type InputProps } from '@/ui/index.ts';

interface LoginFieldProps extends BoundField<string>, Pick<InputProps, 'label' | 'helper' | 'autoFocus'> {
  /** Whom the device knows. */
  suggestions?: readonly LoginUserOption[];
}

export function LoginField({ onChange, suggestions = [], ...field }: LoginFieldProps) {
  // The input finds its datalist by id, so each instance on a page needs its own.
  const listId = useId();
  return (
    <>
      <Input
        {...field}
        type="email"
        name="username"
        autoComplete="username"
        autoCapitalize="none"
        autoCorrect="off"
        spellCheck={false}
        placeholder="nome@clinica.com.br"
        list={suggestions.length > 0 ? listId : undefined}
        onChange={(event) => onChange(event.target.value)}
      />
      <datalist id={listId}>
        {suggestions.map(({ id, login, fullName }) => (
          <option key={id} value={login} label={fullName} />
        ))}
      </datalist>
    </>
  );
}
