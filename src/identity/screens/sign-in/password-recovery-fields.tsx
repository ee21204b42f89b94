import { Input } from '@/ui/index.ts';
import { LoginField } from './login-field.tsx';
import type { ModeFieldsProps } from './mode-fields.tsx';
import { PasswordField } from './password-field.tsx';

export function PasswordRecoveryFields({ signIn: { form, change }, showsPasswords }: ModeFieldsProps) {
  return (
    <>
      <LoginField
        label="E-mail cadastrado"
        autoFocus
        helper="A resposta é sempre genérica para proteger a existência da conta."
        value={form.login}
        onChange={(login) => change({ login })}
      />
      <Input
        label="Token recebido por e-mail"
        helper="Deixe em branco para solicitar o envio. Preencha para concluir a redefinição."
        name="reset-token"
        autoComplete="one-time-code"
        autoCapitalize="none"
        spellCheck={false}
        value={form.resetToken}
        onChange={(event) => change({ resetToken: event.target.value })}
      />
      <PasswordField
        label="Nova senha"
        name="new-password"
        autoComplete="new-password"
        value={form.newPassword}
        isShown={showsPasswords}
        onChange={(newPassword) => change({ newPassword })}
      />
    </>
  );
}
