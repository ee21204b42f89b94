import type { FormErrors } from '@/app/form-draft.ts';
import type { ClientForm } from '@/patients/model/client-form.ts';
import { FormGrid, Input } from '@/ui/index.ts';
import './client-create.css';

/** What a client needs to be billed; the rest is completed on the clients screen. */
export type QuickClientForm = Pick<
  ClientForm,
  | 'type'
  | 'name'
  | 'document'
  | 'phone'
  | 'email'
  | 'zipCode'
  | 'street'
  | 'streetNumber'
  | 'city'
  | 'stateCode'
>;

export interface QuickClientFields {
  form: QuickClientForm;
  errors: FormErrors<QuickClientForm>;
  onChange: <Field extends keyof QuickClientForm>(field: Field, value: QuickClientForm[Field]) => void;
}

const CLIENT_TYPES = [
  { type: 'PF', label: 'Pessoa física' },
  { type: 'PJ', label: 'Pessoa jurídica' },
] as const;

export function IdentityStep({ form, errors, onChange }: QuickClientFields) {
  const isCompany = form.type === 'PJ';
  return (
    <FormGrid>
      <fieldset className="client-type c12">
        <legend className="erp-field__label">Tipo</legend>
        {CLIENT_TYPES.map(({ type, label }) => (
          <label key={type}>
            <input
              type="radio"
              name="client-type"
              checked={form.type === type}
              onChange={() => onChange('type', type)}
            />
            {label}
          </label>
        ))}
      </fieldset>
      <Input
        className="c12"
        label="Nome / Razão social"
        required
        autoFocus
        placeholder="Nome completo ou razão social"
        value={form.name}
        error={errors.name}
        onChange={({ target }) => onChange('name', target.value)}
      />
      <Input
        className="c3"
        label={isCompany ? 'CNPJ' : 'CPF'}
        placeholder={isCompany ? '00.000.000/0000-00' : '000.000.000-00'}
        inputMode="numeric"
        value={form.document}
        error={errors.document}
        onChange={({ target }) => onChange('document', target.value)}
      />
      <Input
        className="c3"
        label="Telefone"
        placeholder="(11) 99999-9999"
        type="tel"
        value={form.phone}
        error={errors.phone}
        onChange={({ target }) => onChange('phone', target.value)}
      />
      <Input
        className="c6"
        label="E-mail"
        placeholder="nome@exemplo.com.br"
        type="email"
        value={form.email}
        error={errors.email}
        onChange={({ target }) => onChange('email', target.value)}
      />
    </FormGrid>
  );
}

export function AddressStep({ form, onChange }: QuickClientFields) {
  return (
    <>
      <h3>Endereço</h3>
      <FormGrid>
        <Input
          className="c3"
          label="CEP"
          autoFocus
          placeholder="00000-000"
          inputMode="numeric"
          value={form.zipCode}
          onChange={({ target }) => onChange('zipCode', target.value)}
        />
        <Input
          className="c6"
          label="Logradouro"
          placeholder="Rua, avenida, estrada…"
          value={form.street}
          onChange={({ target }) => onChange('street', target.value)}
        />
        <Input
          className="c3"
          label="Número"
          placeholder="Número"
          value={form.streetNumber}
          onChange={({ target }) => onChange('streetNumber', target.value)}
        />
        <Input
          className="c9"
          label="Cidade"
          placeholder="Cidade"
          value={form.city}
          onChange={({ target }) => onChange('city', target.value)}
        />
        <Input
          className="c3"
          label="UF"
          placeholder="SP"
          maxLength={2}
          value={form.stateCode}
          onChange={({ target }) => onChange('stateCode', target.value.toUpperCase())}
        />
      </FormGrid>
    </>
  );
}
