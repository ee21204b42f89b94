import { CodeSelect } from '@/app/fields/code-select.tsx';
import { MISSING_VALUE } from '@/lib/formats.ts';
import { onlyDigits } from '@/lib/tax-numbers.ts';
import { CLIENT_STATUS_LABELS, type ClientType } from '@/patients/model/client.ts';
import { normalizeCreditLimitInput } from '@/patients/model/credit-limit.ts';
import { formatClientDocument, formatClientPhone } from '@/patients/model/input-masks.ts';
import { CheckboxCard, FormErrorSummary, FormSection, MoneyField, Textarea } from '@/ui/index.ts';
import { AddressFields } from './address-fields.tsx';
import { type ClientFields, ClientFormField } from './client-form-field.tsx';
import type { AddressLookup } from './use-address-lookup.ts';

const TYPE_LABELS = { PF: 'Pessoa física', PJ: 'Pessoa jurídica' } as const satisfies Record<
  ClientType,
  string
>;

interface ClientFormSectionsProps {
  fields: ClientFields;
  lookup: AddressLookup;
  isNew: boolean;
}

export function ClientFormSections({ fields, lookup, isNew }: ClientFormSectionsProps) {
  return (
    <>
      <FormErrorSummary errors={fields.errors} />
      <Identification fields={fields} isNew={isNew} />
      <Contact fields={fields} />
      <AddressFields fields={fields} lookup={lookup} />
      <CommercialTerms fields={fields} />
      <FormSection title="Observações">
        <Textarea
          label="Notas internas"
          rows={5}
          readOnly={fields.readOnly}
          placeholder={fields.readOnly ? MISSING_VALUE : ''}
          value={fields.form.notes}
          onChange={({ target }) => fields.updateField('notes', target.value)}
        />
      </FormSection>
    </>
  );
}

function Identification({ fields, isNew }: { fields: ClientFields; isNew: boolean }) {
  const { form, readOnly, updateField } = fields;
  return (
    <FormSection title="Identificação">
      <CodeSelect
        className="c3"
        label="Tipo"
        disabled={readOnly}
        labels={TYPE_LABELS}
        value={form.type}
        onChange={(type) => updateField('type', type)}
      />
      <ClientFormField
        fields={fields}
        field="name"
        className="c6"
        label="Nome / Razão social"
        required
        autoFocus={isNew}
      />
      <ClientFormField
        fields={fields}
        field="document"
        className="c3"
        label={form.type === 'PJ' ? 'CNPJ' : 'CPF'}
        inputMode="numeric"
        mask={(typed) => formatClientDocument(typed, form.type)}
      />
      <ClientFormField fields={fields} field="tradeName" className="c9" label="Nome fantasia" />
      <CodeSelect
        className="c3"
        label="Status"
        disabled={readOnly}
        labels={CLIENT_STATUS_LABELS}
        value={form.status}
        onChange={(status) => updateField('status', status)}
      />
    </FormSection>
  );
}

function Contact({ fields }: { fields: ClientFields }) {
  return (
    <FormSection title="Contato">
      <ClientFormField
        fields={fields}
        field="phone"
        className="c3"
        label="Telefone / WhatsApp"
        type="tel"
        mask={formatClientPhone}
      />
      <ClientFormField fields={fields} field="email" className="c5" label="E-mail" type="email" />
      <CheckboxCard
        className="c4"
        checked={fields.form.whatsapp}
        disabled={fields.readOnly}
        onChange={(whatsapp) => fields.updateField('whatsapp', whatsapp)}
      >
        Número com WhatsApp
      </CheckboxCard>
    </FormSection>
  );
}

function CommercialTerms({ fields }: { fields: ClientFields }) {
  return (
    <FormSection title="Condições comerciais">
      <ClientFormField
        fields={fields}
        field="defaultTermDays"
        className="c3"
        label="Prazo padrão (dias)"
        inputMode="numeric"
        mask={onlyDigits}
      />
      <MoneyField
        className="c3"
        label="Limite de crédito (R$)"
        readOnly={fields.readOnly}
        value={fields.form.creditLimit}
        write={normalizeCreditLimitInput}
        onChange={(text) => fields.updateField('creditLimit', text)}
      />
      <ClientFormField
        fields={fields}
        field="recurringProcedure"
        className="c6"
        label="Procedimento recorrente"
        placeholder="Ex.: acompanhamento reprodutivo mensal"
      />
    </FormSection>
  );
}
