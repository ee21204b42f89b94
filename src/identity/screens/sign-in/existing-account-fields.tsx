/*
 * Draws login, password and, once needed, the second-factor code for people who already have an
 * account. The local and the remote sign-in share these fields, so nothing here depends on which
 * of the two runs. Values and change handlers come from signIn; the component keeps no state of
 * its own.
 */
import { TextField } from '@/app/fields/text-field.tsx';
import { LoginField } from './login-field.tsx';
import type { ModeFieldsProps } from './mode-fields.tsx';
import { PasswordField } from './password-field.tsx';

export function ExistingAccountFields({ signIn, showsPasswords }: ModeFieldsProps) {
  // selectedUser may be missing, and the password hint then names nobody. The code field mounts
  // when asksForCode turns true, which is why its autoFocus moves the cursor there at that moment.
  const { field, availableUsers, selectedUser, asksForCode } = signIn;
  return (
    <>
      <LoginField
        {...field('login')}
        label="Usuário (e-mail)"
        helper="Informe o e-mail cadastrado. Em dispositivo conhecido, você também pode escolher na lista."
        suggestions={availableUsers}
      />
      <PasswordField
        {...field('password')}
        label="Senha"
        name="password"
        autoComplete="current-password"
        placeholder={selectedUser ? `Senha de ${selectedUser.fullName}` : 'Informe sua senha'}
        isShown={showsPasswords}
      />
      {asksForCode && (
        <TextField
          {...field('totpCode')}
          label="Código do aplicativo autenticador"
          helper="6 dígitos do seu aplicativo (Google Authenticator, Authy…). Sem o celular? Use um código de recuperação."
          name="totp"
          autoComplete="one-time-code"
          // No numeric keyboard: on a phone it would leave no way to type the letters of a recovery code.
          autoCapitalize="characters"
          spellCheck={false}
          placeholder="000000"
          autoFocus
        />
      )}
    </>
  );
}
