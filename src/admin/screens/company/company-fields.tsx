/*
 * Lays out the company form in five sections that hold no state of their own. Each gets the same
 * form and binds its inputs by spreading form.field(name), which brings the value and the change
 * handler. The CNPJ and the CEP are the exceptions: their bindings come ready-made from
 * useCompanyLookup, because leaving those fields can fill others. Props written after a spread win
 * over the bound ones, so their order matters wherever a section overrides something.
 */
import { type CompanyForm, changeStateCode } from '@/admin/model/company-form.ts';
import { PIX_KEY_TYPES } from '@/admin/model/pix-key.ts';
import { OptionSelect } from '@/app/fields/option-select.tsx';
import { StreetNumberField } from '@/app/fields/street-number-field.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import type { RecordForm } from '@/app/record-form.ts';
import { formatCep, formatDocument, maskDateInput, maskPhoneInput } from '@/lib/input-masks.ts';
import { FormSection, MoneyField } from '@/ui/index.ts';
import { LogoCard } from './logo-card.tsx';
import type { LookupField } from './use-company-lookup.tsx';

/**
 * Value and label are the same text, so "MEI" becomes { value: 'MEI', label: 'MEI' }. Rewording a
 * label therefore also changes the value that the form receives, and a record holding the old
 * wording would match no option.
 */
const asOptions = (labels: readonly string[]) => labels.map((label) => ({ value: label, label }));

const TAX_REGIMES = asOptions(['Simples Nacional', 'Lucro Presumido', 'Lucro Real', 'MEI', 'Outro']);

/**
 * A mask gets only the typed text, so the kind of document is fixed here to the company's.
 */
const formatCnpj = (typed: string) => formatDocument(typed, 'PJ');

/**
 * The sections with a lookup add its field to these props, so the screen has to create the lookup
 * and pass it down.
 */
interface FieldsProps {
  form: RecordForm<CompanyForm>;
}

/**
 * The cnpj prop takes the place of form.field('cnpj'). Besides the value it carries the helper
 * text with the state of the query, and the onBlur that starts it. Binding the field straight to
 * the form would still save the number, but would no longer fill in the other fields. The mask may
 * put in punctuation, since the lookup reduces the text with taxNumberOf before it counts the 14
 * digits.
 */
export function IdentificationFields({ form, cnpj }: FieldsProps & { cnpj: LookupField }) {
  return (
    <FormSection
      title="Identificação empresarial"
      description="Dados fiscais, institucionais e comerciais. Digite o CNPJ e saia do campo para busca automática."
    >
      <TextField {...cnpj} className="c5" label="CNPJ" inputMode="numeric" mask={formatCnpj} />
      <TextField {...form.field('legalName')} className="c7" label="Razão Social" required />
      <TextField {...form.field('tradeName')} className="c6" label="Nome Fantasia" />
      <TextField {...form.field('stateRegistration')} className="c3" label="Inscrição Estadual" isReplaced />
      <TextField
        {...form.field('municipalRegistration')}
        className="c3"
        label="Inscrição Municipal"
        isReplaced
      />
      <OptionSelect
        {...form.field('taxRegime')}
        className="c4"
        label="Regime Tributário"
        placeholder="Selecione"
        options={TAX_REGIMES}
      />
      <TextField {...form.field('mainCnae')} className="c4" label="CNAE Principal" isReplaced />
      <TextField
        {...form.field('openingDate')}
        className="c4"
        label="Abertura"
        placeholder="dd/mm/aaaa"
        inputMode="numeric"
        mask={maskDateInput}
      />
      <TextField {...form.field('email')} className="c6" label="E-mail" type="email" />
      <TextField {...form.field('phone')} className="c3" label="Telefone" type="tel" mask={maskPhoneInput} />
      <TextField
        {...form.field('mobilePhone')}
        className="c3"
        label="Celular"
        type="tel"
        mask={maskPhoneInput}
      />
      <TextField {...form.field('website')} className="c12" label="Site" inputMode="url" />
    </FormSection>
  );
}

/**
 * The key type and the key are bound separately, and choosing another type here leaves the key as
 * it was typed. The type options come from PIX_KEY_TYPES through asOptions, so the form receives
 * the very texts of that list.
 */
export function BillingFields({ form }: FieldsProps) {
  return (
    <FormSection
      title="Financeiro e cobrança"
      description="Chave Pix, responsável técnico e parâmetros operacionais."
    >
      <OptionSelect
        {...form.field('pixKeyType')}
        className="c5"
        label="Tipo de chave Pix"
        placeholder="Selecione"
        options={asOptions(PIX_KEY_TYPES)}
      />
      <TextField {...form.field('pixKey')} className="c7" label="Chave Pix" isReplaced />
      <TextField {...form.field('technicalResponsibleName')} className="c6" label="Responsável técnico" />
      <TextField {...form.field('technicalResponsibleNote')} className="c6" label="Observação técnica" />
      <MoneyField
        {...form.field('kmRatePerKm')}
        className="c6"
        label="Valor por Km rodado (R$)"
        placeholder="Ex.: 2,50"
        helper="Aplicado no cálculo de deslocamento dos atendimentos"
      />
    </FormSection>
  );
}

/**
 * The zipCode prop works like cnpj above, with 8 digits. The UF field replaces the bound onChange,
 * which is why its own handler stands after the spread: changeStateCode gets the whole current
 * form along with the typed text, and returns the form that follows. Going back to the bound
 * handler would skip that function.
 */
export function AddressFields({ form, zipCode }: FieldsProps & { zipCode: LookupField }) {
  return (
    <FormSection title="Endereço" description="Digite o CEP e saia do campo para preenchimento automático.">
      <TextField
        {...zipCode}
        className="c5"
        label="CEP"
        placeholder="00000-000"
        inputMode="numeric"
        mask={formatCep}
      />
      <TextField
        {...form.field('stateCode')}
        className="c2"
        label="UF"
        maxLength={2}
        isReplaced
        onChange={(typed) => form.update((current) => changeStateCode(current, typed))}
      />
      <TextField {...form.field('street')} className="c5" label="Logradouro" />
      <StreetNumberField {...form.field('streetNumber')} className="c2" />
      <TextField {...form.field('district')} className="c4" label="Bairro" />
      <TextField {...form.field('city')} className="c6" label="Cidade" />
      <TextField {...form.field('complement')} className="c5" label="Complemento" />
      <TextField {...form.field('stateName')} className="c4" label="Estado" />
      <TextField {...form.field('ibgeCode')} className="c3" label="IBGE" inputMode="numeric" />
    </FormSection>
  );
}

/**
 * Only logoA is marked isForTopBar. LogoCard hands the mark to readCompanyLogoFile, which then
 * cuts the plain ground around a PNG, JPG or WEBP picture, while logoB is taken as it was chosen.
 * Both cards merely change the form, so a new picture is stored when the form is saved.
 */
export function LogoFields({ form }: FieldsProps) {
  return (
    <FormSection
      title="Logomarcas"
      description={
        <>
          <strong>Identidade visual principal</strong> aparece na topbar à direita — salve para atualizar
          imediatamente. A identidade visual para documentos é usada em impressões e artefatos oficiais.
        </>
      }
    >
      <LogoCard
        {...form.field('logoA')}
        title="Identidade visual principal (topbar)"
        name="Identidade visual principal"
        isForTopBar
      />
      <LogoCard
        {...form.field('logoB')}
        title="Identidade visual para documentos"
        name="Identidade visual para documentos"
      />
    </FormSection>
  );
}

/**
 * Both texts are bound straight to the form; the helper tells the user that the second one appears
 * in print.
 */
export function NotesFields({ form }: FieldsProps) {
  return (
    <FormSection
      title="Observações e impressão"
      description="Informações internas e texto personalizado para o rodapé de todos os documentos gerados."
    >
      <TextField {...form.field('notes')} className="c12" label="Observações internas" rows={4} />
      <TextField
        {...form.field('footerText')}
        className="c12"
        label="Texto do rodapé (impressão)"
        rows={3}
        helper="Aparece no rodapé de atendimentos e fechamentos em lote impressos."
      />
    </FormSection>
  );
}
