/*
 * Puts the company form together with its save, reload and clear actions. useCompany supplies the
 * form, the permission to change it and the confirmation dialog; the two lookups work on that same
 * form, so what they find appears in the sections at once. The save button stands outside the form
 * element and reaches it through COMPANY_FORM_ID, and its submit ends in company.save.
 */
import { useAppField } from '@/app/app-state.tsx';
import { RecordFoot } from '@/app/record-foot.tsx';
import { companyProfileStore } from '@/container/index.ts';
import { formatDateTimeBR } from '@/lib/formats.ts';
import { Badge, Button, ConfirmDialog, FormErrorSummary, Page, PageHeader } from '@/ui/index.ts';
import {
  AddressFields,
  BillingFields,
  IdentificationFields,
  LogoFields,
  NotesFields,
} from './company-fields.tsx';
import { COMPANY_FORM_ID, useCompany } from './use-company.ts';
import { CEP_LOOKUP, CNPJ_LOOKUP, useCompanyLookup } from './use-company-lookup.tsx';
import './company.css';

export function CompanyModuleScreen() {
  const company = useCompany();
  const { form, mayChange, confirmation, isReloading } = company;
  // Their isRunning flags hold back the save button, so the form isn't saved through it while an
  // answer that would fill more fields is still on its way.
  const cnpj = useCompanyLookup(form, CNPJ_LOOKUP);
  const zipCode = useCompanyLookup(form, CEP_LOOKUP);
  return (
    <Page>
      <PageHeader
        title="Empresa"
        description="Cadastro mestre da empresa que funciona mesmo sem internet, com busca automática por CNPJ/CEP (BrasilAPI) e identidade visual conectada à topbar."
      />
      <SaveStatus hasChanges={form.hasChanges} />
      <form
        id={COMPANY_FORM_ID}
        noValidate
        onSubmit={(event) => {
          // Keeps the browser from sending the form and loading the page anew.
          event.preventDefault();
          // Asked again here, so that a submit which doesn't come from the button is held back
          // too.
          if (mayChange) company.save();
        }}
      >
        <h2 className="sr">Dados da empresa</h2>
        <FormErrorSummary errors={form.errors} />
        <IdentificationFields form={form} cnpj={cnpj.field} />
        <BillingFields form={form} />
        <AddressFields form={form} zipCode={zipCode.field} />
        <LogoFields form={form} />
        <NotesFields form={form} />
      </form>
      <RecordFoot
        seldom={[
          {
            label: isReloading ? 'Atualizando...' : 'Atualizar cadastro',
            disabled: form.saving || isReloading,
            onSelect: company.askToReload,
          },
          {
            label: 'Limpar',
            tone: 'danger',
            disabled: !mayChange || form.saving,
            onSelect: company.askToClear,
          },
        ]}
      >
        <Button
          tone="primary"
          type="submit"
          form={COMPANY_FORM_ID}
          disabled={!mayChange || cnpj.isRunning || zipCode.isRunning}
          loading={form.saving}
        >
          {form.saving ? 'Salvando...' : 'Salvar'}
        </Button>
      </RecordFoot>
      <ConfirmDialog {...confirmation.dialog} />
    </Page>
  );
}

function SaveStatus({ hasChanges }: { hasChanges: boolean }) {
  // Only a time after 1970 counts as a synchronization: an empty text parses to NaN and the epoch
  // itself to 0, and neither is greater than 0.
  const { updatedAt } = useAppField('syncSummary');
  // Read at every render and not kept in state, so the date is as fresh as the last render.
  const savedAt = companyProfileStore.readCompanySavedAt();
  return (
    <p className="company-status">
      {hasChanges ? <Badge tone="warning">Alterações não salvas</Badge> : <Badge tone="success">Salvo</Badge>}
      <Badge>Último save: {savedAt ? formatDateTimeBR(savedAt) : 'nunca salvo'}</Badge>
      <Badge>
        Sincronização: {Date.parse(updatedAt) > 0 ? formatDateTimeBR(updatedAt) : 'ainda não consolidado'}
      </Badge>
    </p>
  );
}
