import { onlyDigits } from '@/lib/tax-numbers.ts';
import { formatCep } from '@/patients/model/input-masks.ts';
import { FormSection, StatusMark, type StatusTone } from '@/ui/index.ts';
import { type ClientFields, ClientFormField } from './client-form-field.tsx';
import type { AddressLookup } from './use-address-lookup.ts';

const LOOKUP_TONES: Record<AddressLookup['status'], StatusTone> = {
  idle: 'neutral',
  loading: 'neutral',
  found: 'success',
  not_found: 'warning',
  error: 'warning',
  invalid: 'warning',
};

interface AddressFieldsProps {
  fields: ClientFields;
  lookup: AddressLookup;
}

export function AddressFields({ fields, lookup }: AddressFieldsProps) {
  return (
    <FormSection title="Endereço">
      <ClientFormField
        fields={fields}
        field="zipCode"
        className="c3"
        label="CEP"
        placeholder="00000-000"
        inputMode="numeric"
        mask={formatCep}
        helper={lookup.message && <LookupStatus {...lookup} />}
      />
      <ClientFormField fields={fields} field="street" className="c7" label="Logradouro" />
      <ClientFormField fields={fields} field="streetNumber" className="c2" label="Número" />
      <ClientFormField fields={fields} field="complement" className="c3" label="Complemento" />
      <ClientFormField fields={fields} field="district" className="c3" label="Bairro" />
      <ClientFormField fields={fields} field="city" className="c3" label="Cidade" />
      <ClientFormField
        fields={fields}
        field="stateCode"
        className="client-state"
        label="UF"
        maxLength={2}
        mask={(typed) => typed.toUpperCase()}
      />
      <ClientFormField
        fields={fields}
        field="ibgeCode"
        className="c2"
        label="IBGE"
        inputMode="numeric"
        mask={onlyDigits}
      />
    </FormSection>
  );
}

function LookupStatus({ status, message }: AddressLookup) {
  return (
    <StatusMark tone={LOOKUP_TONES[status]}>
      <span id="client-zipcode-lookup-status" role={cepLookupHelperRole(status)}>
        {message}
      </span>
    </StatusMark>
  );
}

/** Only what needs the user's attention interrupts a screen reader. */
function cepLookupHelperRole(status: AddressLookup['status']): 'alert' | 'status' {
  return status === 'loading' || status === 'found' ? 'status' : 'alert';
}
