/*
 * Holds the two pages of fields for registering a client, identity and address. Neither page keeps
 * state: `field(name)` ties each input to the one form passed in, so what was typed on one page
 * outlasts a switch to the other. The client type links the inputs of the first page, as it sets
 * the radio buttons and the document's placeholder, and the document field can change it in turn.
 */
import { StreetNumberField } from '@/app/fields/street-number-field.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import type { RecordForm } from '@/app/record-form.ts';
import { maskPhoneInput } from '@/lib/input-masks.ts';
import type { ClientForm } from '@/patients/model/client-form.ts';
import { FormGrid } from '@/ui/index.ts';
import { ClientDocumentField } from '../client-document-field.tsx';
import './client-create.css';

/* What a client needs to be billed; the rest is completed on the clients screen. */

interface StepProps {
  form: RecordForm<ClientForm>;
}

/**
 * The `type` values are what the form stores; `as const` keeps them as the literals 'PF' and 'PJ'
 * instead of plain strings, so they fit the field's type.
 */
const CLIENT_TYPES = [
  { type: 'PF', label: 'Pessoa física' },
  { type: 'PJ', label: 'Pessoa jurídica' },
] as const;

export function IdentityStep({ form }: StepProps) {
  const { field } = form;
  // Read from the form on each render, because typing can change it as well: a twelfth digit in
  // the document turns 'PF' into 'PJ', and the radio buttons must follow. When the field is
  // read-only, the whole fieldset is disabled.
  const chosen = field('type');
  const isCompany = chosen.value === 'PJ';
  return (
    <FormGrid>
      <fieldset className="client-type c12" disabled={chosen.readOnly}>
        <legend className="erp-field__label">Tipo</legend>
        {CLIENT_TYPES.map(({ type, label }) => (
          <label key={type}>
            <input
              type="radio"
              name="client-type"
              checked={chosen.value === type}
              onChange={() => chosen.onChange(type)}
            />
            {label}
          </label>
        ))}
      </fieldset>
      <TextField
        {...field('name')}
        className="c12"
        label="Nome / Razão social"
        required
        autoFocus
        placeholder="Nome completo ou razão social"
      />
      <ClientDocumentField form={form} placeholder={isCompany ? '00.000.000/0000-00' : '000.000.000-00'} />
      <TextField
        {...field('phone')}
        className="c3"
        label="Telefone"
        placeholder="(11) 99999-9999"
        type="tel"
        mask={maskPhoneInput}
      />
      <TextField
        {...field('email')}
        className="c6"
        label="E-mail"
        placeholder="nome@exemplo.com.br"
        type="email"
      />
    </FormGrid>
  );
}

/**
 * The state code is put in capitals as it is typed and limited to two characters, so "sp" becomes
 * "SP".
 */
export function AddressStep({ form: { field } }: StepProps) {
  return (
    <>
      <h3>Endereço</h3>
      <FormGrid>
        <TextField
          {...field('zipCode')}
          className="c3"
          label="CEP"
          autoFocus
          placeholder="00000-000"
          inputMode="numeric"
        />
        <TextField
          {...field('street')}
          className="c6"
          label="Logradouro"
          placeholder="Rua, avenida, estrada…"
        />
        <StreetNumberField {...field('streetNumber')} className="c3" placeholder="Número" />
        <TextField {...field('city')} className="c9" label="Cidade" placeholder="Cidade" />
        <TextField
          {...field('stateCode')}
          className="c3"
          label="UF"
          placeholder="SP"
          maxLength={2}
          mask={(typed) => typed.toUpperCase()}
        />
      </FormGrid>
    </>
  );
}
