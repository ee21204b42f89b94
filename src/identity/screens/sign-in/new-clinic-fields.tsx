import { FormGrid, Input } from '@/ui/index.ts';
import { LoginField } from './login-field.tsx';
import type { ModeFieldsProps } from './mode-fields.tsx';
import { PasswordField } from './password-field.tsx';

export function NewClinicFields({ signIn: { form, change }, showsPasswords }: ModeFieldsProps) {
  return (
    <>
      <Input
        label="Código da nova conta/cliente"
        autoFocus
        helper="Use um código curto, estável e sem espaços para identificar o cliente."
        name="account-code"
        autoComplete="off"
        autoCapitalize="none"
        spellCheck={false}
        value={form.accountCode}
        onChange={(event) => change({ accountCode: event.target.value })}
      />
      <Input
        label="Nome da clínica/cliente"
        name="organization"
        autoComplete="organization"
        value={form.clinicName}
        onChange={(event) => change({ clinicName: event.target.value })}
      />
      <Input
        label="Responsável master"
        name="name"
        autoComplete="name"
        value={form.fullName}
        onChange={(event) => change({ fullName: event.target.value })}
      />
      <LoginField
        label="E-mail do master"
        helper="Use um e-mail único por pessoa para permitir acesso seguro em novos dispositivos."
        value={form.login}
        onChange={(login) => change({ login })}
      />
      <PasswordField
        label="Senha do master"
        name="new-password"
        autoComplete="new-password"
        value={form.password}
        isShown={showsPasswords}
        onChange={(password) => change({ password })}
      />
      <FormGrid>
        <Input
          className="c4"
          label="CRMV UF"
          name="crmv-state"
          autoComplete="off"
          value={form.crmvUf}
          onChange={(event) => change({ crmvUf: event.target.value })}
        />
        <Input
          className="c8"
          label="CRMV número"
          name="crmv-number"
          autoComplete="off"
          value={form.crmvNumber}
          onChange={(event) => change({ crmvNumber: event.target.value })}
        />
      </FormGrid>
    </>
  );
}
