/*
 * Lays out the client form in sections, from identification to internal notes. The sections keep
 * no state: they all work on the one RecordForm passed down, and bind their controls by spreading
 * form.field with the name of the field. The address section alone also receives the lookup, and
 * isNew does nothing but steer the first focus.
 */
import { CheckboxField } from '@/app/fields/checkbox-field.tsx';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import type { RecordForm } from '@/app/record-form.ts';
import { maskPhoneInput } from '@/lib/input-masks.ts';
import { onlyDigits } from '@/lib/tax-numbers.ts';
import { CLIENT_STATUS_LABELS, type ClientType } from '@/patients/model/client.ts';
import type { ClientForm } from '@/patients/model/client-form.ts';
import { normalizeCreditLimitInput } from '@/patients/model/credit-limit.ts';
import { ClientDocumentField } from '@/patients/widgets/client-document-field.tsx';
import { FormErrorSummary, FormSection, MoneyField } from '@/ui/index.ts';
import { AddressFields } from './address-fields.tsx';
import type { AddressLookup } from './use-address-lookup.ts';

/**
 * `satisfies` demands a label for each ClientType, while `as const` keeps the literal texts in the
 * type. A new client type does not compile until it is labelled here.
 */
const TYPE_LABELS = { PF: 'Pessoa física', PJ: 'Pessoa jurídica' } as const satisfies Record<
  ClientType,
  string
>;

interface ClientFormSectionsProps {
  form: RecordForm<ClientForm>;
  lookup: AddressLookup;
  isNew: boolean;
}

/**
 * The summary takes the errors of the whole form and comes first, so a mistake in a lower section
 * is named at the top as well.
 */
export function ClientFormSections({ form, lookup, isNew }: ClientFormSectionsProps) {
  return (
    <>
      <FormErrorSummary errors={form.errors} />
      <Identification form={form} isNew={isNew} />
      <Contact form={form} />
      <AddressFields form={form} lookup={lookup} />
      <CommercialTerms form={form} />
      <FormSection title="Observações">
        <TextField {...form.field('notes')} label="Notas internas" rows={5} />
      </FormSection>
    </>
  );
}

/**
 * The name takes the focus only for a new client; opening an existing one leaves the focus where
 * it is. The document field gets the whole form instead of one bound field, so it can work with
 * more than one value.
 */
function Identification({ form, isNew }: Omit<ClientFormSectionsProps, 'lookup'>) {
  return (
    <FormSection title="Identificação">
      <CodeSelect {...form.field('type')} className="c3" label="Tipo" labels={TYPE_LABELS} />
      <TextField
        {...form.field('name')}
        className="c6"
        label="Nome / Razão social"
        required
        autoFocus={isNew}
      />
      <ClientDocumentField form={form} />
      <TextField {...form.field('tradeName')} className="c9" label="Nome fantasia" />
      <CodeSelect {...form.field('status')} className="c3" label="Status" labels={CLIENT_STATUS_LABELS} />
    </FormSection>
  );
}

/**
 * The checkbox is a separate value about the phone number above it, not a second number. Clearing
 * one does nothing here to the other.
 */
function Contact({ form }: Pick<ClientFormSectionsProps, 'form'>) {
  return (
    <FormSection title="Contato">
      <TextField
        {...form.field('phone')}
        className="c3"
        label="Telefone / WhatsApp"
        type="tel"
        mask={maskPhoneInput}
      />
      <TextField {...form.field('email')} className="c5" label="E-mail" type="email" />
      <CheckboxField {...form.field('whatsapp')} className="c4">
        Número com WhatsApp
      </CheckboxField>
    </FormSection>
  );
}

/**
 * inputMode merely suggests a numeric keypad and restricts nothing, so it is the mask that acts on
 * the typed days, pasted text included. The credit limit is a MoneyField with its own normalizer,
 * handed over as `write`.
 */
function CommercialTerms({ form }: Pick<ClientFormSectionsProps, 'form'>) {
  return (
    <FormSection title="Condições comerciais">
      <TextField
        {...form.field('defaultTermDays')}
        className="c3"
        label="Prazo padrão (dias)"
        inputMode="numeric"
        mask={onlyDigits}
      />
      <MoneyField
        {...form.field('creditLimit')}
        className="c3"
        label="Limite de crédito (R$)"
        write={normalizeCreditLimitInput}
      />
      <TextField
        {...form.field('recurringProcedure')}
        className="c6"
        label="Procedimento recorrente"
        placeholder="Ex.: acompanhamento reprodutivo mensal"
      />
    </FormSection>
  );
}
