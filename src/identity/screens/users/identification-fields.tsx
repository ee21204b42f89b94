/*
 * Draws the identification half of the user form: name, login, CRMV with its state, and the
 * signature. Nothing is stored here; each input binds to the passed form by field name, and the
 * signature field gets the whole form because it also sets errors on it.
 */
import { TextField } from '@/app/fields/text-field.tsx';
import { SignatureField } from './signature-field.tsx';
import type { UserFieldsProps } from './user-edit-dialog.tsx';

/**
 * Only name and login are required, so an account without CRMV or signature can be entered.
 */
export function IdentificationFields({ form }: UserFieldsProps) {
  return (
    <>
      <TextField
        {...form.field('fullName')}
        className="c12"
        label="Nome completo"
        required
        placeholder="Nome completo do usuário"
        autoFocus
        autoComplete="off"
      />
      <TextField
        {...form.field('login')}
        className="c12"
        label="Login (e-mail)"
        required
        type="email"
        placeholder="nome@clinica.com.br"
        autoComplete="off"
        autoCapitalize="none"
        spellCheck={false}
      />
      <TextField
        {...form.field('crmv')}
        className="c8"
        label="CRMV"
        placeholder="Número do CRMV"
        isReplaced
        autoComplete="off"
      />
      <TextField
        {...form.field('crmvUf')}
        className="c4"
        label="UF do CRMV"
        placeholder="Sigla da UF"
        autoComplete="off"
        // Cut after two letters, "Paraná" and "Amapá" would be other states.
        mask={(typed) => typed.toUpperCase()}
      />
      <SignatureField form={form} />
    </>
  );
}
