/*
 * Draws one form for both halves of a password reset. With a blank token the login is used to ask
 * for the mail; with a token, that and the new password are sent, and the login is no longer read.
 */
import { TextField } from '@/app/fields/text-field.tsx';
import { LoginField } from './login-field.tsx';
import type { ModeFieldsProps } from './mode-fields.tsx';
import { PasswordField } from './password-field.tsx';

/**
 * The fields stay visible in both steps, so somebody who already has a token can finish without
 * requesting another.
 */
export function PasswordRecoveryFields({ signIn: { field }, showsPasswords }: ModeFieldsProps) {
  return (
    <>
      <LoginField
        {...field('login')}
        label="E-mail cadastrado"
        autoFocus
        helper="A resposta é sempre genérica para proteger a existência da conta."
      />
      <TextField
        {...field('resetToken')}
        label="Token recebido por e-mail"
        helper="Deixe em branco para solicitar o envio. Preencha para concluir a redefinição."
        name="reset-token"
        autoComplete="one-time-code"
        autoCapitalize="none"
        spellCheck={false}
      />
      <PasswordField
        {...field('newPassword')}
        label="Nova senha"
        name="new-password"
        autoComplete="new-password"
        isShown={showsPasswords}
      />
    </>
  );
}
