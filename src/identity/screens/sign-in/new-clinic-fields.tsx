/*
 * Draws the fields for opening a clinic's account together with its master user. They are bound to
 * the same form as the other modes, so a login typed before is still there. On submission
 * registerClinic demands the code, the clinic's name, the person's name and the login; the CRMV
 * number is not part of that check.
 */
import { TextField } from '@/app/fields/text-field.tsx';
import { FormGrid } from '@/ui/index.ts';
import { LoginField } from './login-field.tsx';
import type { ModeFieldsProps } from './mode-fields.tsx';
import { PasswordField } from './password-field.tsx';

/**
 * The code stays as typed: only registerClinic trims and lower-cases it, so " Boa-Vista " is sent
 * as "boa-vista". The state is free text here, not a list, so it goes through findCrmvUfError
 * before the server is asked.
 */
export function NewClinicFields({ signIn: { field }, showsPasswords }: ModeFieldsProps) {
  return (
    <>
      <TextField
        {...field('accountCode')}
        label="Código da nova conta/cliente"
        autoFocus
        helper="Use um código curto, estável e sem espaços para identificar o cliente."
        name="account-code"
        autoComplete="off"
        autoCapitalize="none"
        spellCheck={false}
      />
      <TextField
        {...field('clinicName')}
        label="Nome da clínica/cliente"
        name="organization"
        autoComplete="organization"
      />
      <TextField {...field('fullName')} label="Responsável master" name="name" autoComplete="name" />
      <LoginField
        {...field('login')}
        label="E-mail do master"
        helper="Use um e-mail único por pessoa para permitir acesso seguro em novos dispositivos."
      />
      <PasswordField
        {...field('password')}
        label="Senha do master"
        name="new-password"
        autoComplete="new-password"
        isShown={showsPasswords}
      />
      <FormGrid>
        <TextField {...field('crmvUf')} className="c4" label="CRMV UF" name="crmv-state" autoComplete="off" />
        <TextField
          {...field('crmvNumber')}
          className="c8"
          label="CRMV número"
          name="crmv-number"
          autoComplete="off"
        />
      </FormGrid>
    </>
  );
}
