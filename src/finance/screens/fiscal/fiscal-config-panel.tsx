/*
 * Edits the stored fiscal settings in a form that remains on the page after saving. The stored
 * record, which may be null, is converted to form values both when the form is created and
 * whenever a different record arrives. Saving goes through the form to the use case, and the toast
 * depends on what the form returns.
 */
import { useEffect } from 'react';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useRecordForm } from '@/app/record-form.ts';
import { notaFiscalUseCases } from '@/container/finance.ts';
import {
  FISCAL_ENVIRONMENT_LABELS,
  type FiscalConfig,
  NFSE_PROVIDER_LABELS,
  TAX_REGIME_LABELS,
} from '@/finance/model/fiscal.ts';
import { fiscalConfigToForm } from '@/finance/model/fiscal-config-form.ts';
import { Button, FormGrid, Section, showToast } from '@/ui/index.ts';

export function FiscalConfigPanel({ stored }: { stored: FiscalConfig | null }) {
  // A null record is passed to the same conversion as a real one, so a clinic without settings
  // still gets a form.
  const form = useRecordForm({ createForm: () => fiscalConfigToForm(stored), staysOpen: true });
  const { countAsLoaded } = form;
  // createForm alone would not follow later changes of the stored record, so this hands each new
  // one to the form. countAsLoaded is a dependency: if its identity changed on every render, the
  // effect would run on every render too.
  useEffect(() => countAsLoaded(fiscalConfigToForm(stored)), [stored, countAsLoaded]);

  async function save() {
    // The use case receives the changes handed over by the form, not the stored record.
    const saved = await form.save(
      (changes) => notaFiscalUseCases.saveFiscalConfig.execute(changes),
      'Falha ao salvar configurações fiscais.',
    );
    // A falsy result shows no success message; the failure text was already given to form.save.
    if (saved) showToast('Configurações fiscais salvas com sucesso.', 'success');
  }

  return (
    <Section title="Configuração fiscal" description="Parâmetros oficiais de emissão da clínica.">
      <FormGrid>
        <TextField {...form.field('ie')} className="c3" label="IE" isReplaced />
        <TextField {...form.field('im')} className="c3" label="IM" isReplaced />
        <CodeSelect {...form.field('crt')} label="CRT" labels={TAX_REGIME_LABELS} />
        <CodeSelect
          {...form.field('nfseAmbiente')}
          className="c4 whole-on-phone"
          label="Ambiente NFS-e"
          labels={FISCAL_ENVIRONMENT_LABELS}
        />
        <CodeSelect
          {...form.field('nfseProvedor')}
          className="c4 whole-on-phone"
          label="Provedor"
          labels={NFSE_PROVIDER_LABELS}
        />
        <TextField {...form.field('aliquotaIss')} className="c2" label="Alíquota ISS" inputMode="decimal" />
        <div className="c2 fiscal-save">
          <Button tone="primary" loading={form.saving} onClick={save}>
            Salvar configurações
          </Button>
        </div>
      </FormGrid>
    </Section>
  );
}
