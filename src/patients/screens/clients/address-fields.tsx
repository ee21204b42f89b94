/*
 * Draws the address section of the client form and ties its zip code to an address lookup. A typed
 * CEP goes to the form and then to the lookup, whose status and message come back through the
 * props and appear as the field's helper.
 */
import { StreetNumberField } from '@/app/fields/street-number-field.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import type { RecordForm } from '@/app/record-form.ts';
import { formatCep } from '@/lib/input-masks.ts';
import { onlyDigits } from '@/lib/tax-numbers.ts';
import type { ClientForm } from '@/patients/model/client-form.ts';
import { FormSection, StatusMark, type StatusTone } from '@/ui/index.ts';
import type { AddressLookup } from './use-address-lookup.ts';

/**
 * The Record type keeps this complete: a status added to AddressLookup does not compile until it
 * has a tone here.
 */
const LOOKUP_TONES: Record<AddressLookup['status'], StatusTone> = {
  idle: 'neutral',
  loading: 'neutral',
  found: 'success',
  not_found: 'warning',
  error: 'warning',
  invalid: 'warning',
};

interface AddressFieldsProps {
  form: RecordForm<ClientForm>;
  lookup: AddressLookup;
}

export function AddressFields({ form, lookup }: AddressFieldsProps) {
  return (
    <FormSection title="Endereço">
      <TextField
        {...form.field('zipCode')}
        className="c3"
        label="CEP"
        placeholder="00000-000"
        inputMode="numeric"
        mask={formatCep}
        onChange={(zipCode) => {
          // This onChange stands after the spread and so overrides one that form.field brings.
          // Without this line the typed CEP would not be stored.
          form.update({ zipCode });
          // Asks with the text just typed instead of reading it back from the form.
          lookup.ask(zipCode);
        }}
        helper={lookup.message && <LookupStatus {...lookup} />}
      />
      <TextField {...form.field('street')} className="c7" label="Logradouro" />
      <StreetNumberField {...form.field('streetNumber')} className="c2" />
      <TextField {...form.field('complement')} className="c3" label="Complemento" />
      <TextField {...form.field('district')} className="c3" label="Bairro" />
      <TextField {...form.field('city')} className="c3" label="Cidade" />
      <TextField
        {...form.field('stateCode')}
        className="client-state"
        label="UF"
        maxLength={2}
        mask={(typed) => typed.toUpperCase()}
      />
      <TextField
        {...form.field('ibgeCode')}
        className="c2"
        label="IBGE"
        inputMode="numeric"
        mask={onlyDigits}
      />
    </FormSection>
  );
}

/**
 * Mounted only when there is a message, so a lookup with nothing to say leaves no empty mark under
 * the field.
 */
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
  // Whatever is neither loading nor found gives 'alert', idle included; a status added later would
  // be announced as an alert too.
  return status === 'loading' || status === 'found' ? 'status' : 'alert';
}
