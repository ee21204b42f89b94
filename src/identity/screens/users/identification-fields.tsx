import { Input } from '@/ui/index.ts';
import { SignatureField } from './signature-field.tsx';
import type { UserFieldsProps } from './user-edit-dialog.tsx';

export function IdentificationFields(props: UserFieldsProps) {
  const { form, errors, onChange } = props;
  return (
    <>
      <Input
        className="c12"
        label="Nome completo"
        required
        placeholder="Nome completo do usuário"
        autoFocus
        autoComplete="off"
        value={form.fullName}
        error={errors.fullName}
        onChange={(event) => onChange({ fullName: event.target.value })}
      />
      <Input
        className="c12"
        label="Login (e-mail)"
        required
        type="email"
        placeholder="nome@clinica.com.br"
        autoComplete="off"
        autoCapitalize="none"
        spellCheck={false}
        value={form.login}
        error={errors.login}
        onChange={(event) => onChange({ login: event.target.value })}
      />
      <Input
        className="c8"
        label="CRMV"
        placeholder="Número do CRMV"
        autoComplete="off"
        value={form.crmv}
        onChange={(event) => onChange({ crmv: event.target.value })}
      />
      <Input
        className="c4"
        label="UF do CRMV"
        placeholder="Sigla da UF"
        autoComplete="off"
        maxLength={2}
        value={form.crmvUf}
        onChange={(event) => onChange({ crmvUf: event.target.value.toUpperCase() })}
      />
      <SignatureField {...props} />
    </>
  );
}
