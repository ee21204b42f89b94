/*
 * Draws the access half of the user form: password, role and two checkboxes, each bound through
 * form.field, so values and changes stay with the form passed in. Whether that form has an id
 * decides how the password is treated.
 */
import { CheckboxField } from '@/app/fields/checkbox-field.tsx';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { LEGACY_ROLE_LABELS } from '@/identity/model/permissions.ts';
import type { UserFieldsProps } from './user-edit-dialog.tsx';

/**
 * Picked out one by one because the key order of ROLE_LABELS sets the order of the choices,
 * whatever order the source object has.
 */
const { user, admin, master } = LEGACY_ROLE_LABELS;
/** The one with the fewest rights first. */
const ROLE_LABELS = { user, admin, master };

export function AccessFields({ form }: UserFieldsProps) {
  // Without an id the account is new and its password required. With one, the field is optional
  // and its placeholder says that blank keeps the current password.
  const isNew = !form.form.id;
  return (
    <>
      <TextField
        {...form.field('password')}
        className="c7"
        type="password"
        autoFocus
        label={isNew ? 'Senha inicial' : 'Nova senha (opcional)'}
        required={isNew}
        placeholder={isNew ? 'Mínimo 8 caracteres' : 'Deixe em branco para manter'}
        autoComplete="new-password"
      />
      <CodeSelect
        {...form.field('role')}
        className="c5"
        label="Perfil"
        helper="Usuário altera atendimentos, agenda, vacinas, serviços e contas, mas não cadastra clientes nem animais nem finaliza atendimentos. Administrador faz quase tudo; receitas exigem o perfil Master ou uma permissão à parte."
        required
        labels={ROLE_LABELS}
      />
      <CheckboxField {...form.field('isActive')} className="c12">
        Usuário ativo
      </CheckboxField>
      <CheckboxField {...form.field('mustChangePassword')} className="c12">
        Exigir troca de senha no próximo login{' '}
        <small className="access-hint">
          A própria pessoa a troca, em “Esqueci minha senha”: o sistema não a obriga.
        </small>
      </CheckboxField>
    </>
  );
}
