import { LEGACY_ROLE_LABELS } from '@/identity/model/permissions.ts';
import { isKeyOf } from '@/lib/stored-values.ts';
import { CheckboxCard, Input, Select } from '@/ui/index.ts';
import type { UserFieldsProps } from './user-edit-dialog.tsx';

const ROLE_OPTIONS = (['user', 'admin', 'master'] as const).map((role) => ({
  value: role,
  label: LEGACY_ROLE_LABELS[role],
}));

export function AccessFields({ form, errors, onChange }: UserFieldsProps) {
  const isNew = !form.id;
  return (
    <>
      <Input
        className="c7"
        type="password"
        autoFocus
        label={isNew ? 'Senha inicial' : 'Nova senha (opcional)'}
        required={isNew}
        placeholder={isNew ? 'Mínimo 8 caracteres' : 'Deixe em branco para manter'}
        autoComplete="new-password"
        value={form.password}
        error={errors.password}
        onChange={(event) => onChange({ password: event.target.value })}
      />
      <Select
        className="c5"
        label="Perfil"
        helper="Usuário só consulta; Administrador também cadastra e edita."
        required
        options={ROLE_OPTIONS}
        value={form.role}
        onChange={({ target }) =>
          isKeyOf(LEGACY_ROLE_LABELS, target.value) && onChange({ role: target.value })
        }
      />
      <CheckboxCard className="c12" checked={form.isActive} onChange={(isActive) => onChange({ isActive })}>
        Usuário ativo
      </CheckboxCard>
      <CheckboxCard
        className="c12"
        checked={form.mustChangePassword}
        onChange={(mustChangePassword) => onChange({ mustChangePassword })}
      >
        Exigir troca de senha no próximo login
      </CheckboxCard>
    </>
  );
}
