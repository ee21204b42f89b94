/*
 * Edits a service or registers a new one, depending on whether a service is handed in. The record
 * form starts from serviceToForm and is bound to the inputs by field name. On saving, it hands its
 * changes to the service catalog together with the code on display. The dialog closes after a
 * successful save and stays open otherwise.
 */
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { FormDialog } from '@/app/form-dialog.tsx';
import { textsIn, useRecordForm } from '@/app/record-form.ts';
import { BILLABLE_PARTS } from '@/catalog/model/billables.ts';
import { serviceToForm, WORKFLOW_GRID_LABELS } from '@/catalog/model/service-form.ts';
import { SERVICES } from '@/catalog/widgets/live-catalog.ts';
import { serviceCatalog } from '@/container/catalog.ts';
import { MoneyField, showToast } from '@/ui/index.ts';
import type { OpenService } from './use-services-state.ts';

interface ServiceDialogProps extends OpenService {
  onClose: () => void;
}

export function ServiceDialog({ service, code, typed, onClose }: ServiceDialogProps) {
  // The id is undefined for a new service. What was typed earlier comes in through typed, apart
  // from createForm, which yields the starting values.
  const form = useRecordForm({
    name: 'service',
    id: service?.id,
    shared: textsIn(SERVICES, service?.id, serviceToForm, BILLABLE_PARTS),
    createForm: () => serviceToForm(service, code),
    typed,
  });

  async function saveService(): Promise<void> {
    // The shown code goes along because it was merely proposed when the dialog opened, and another
    // device may have used it since.
    const saved = await form.save(
      (changes) => serviceCatalog.save({ id: service?.id, changes, shownCode: form.form.code }),
      'Erro ao salvar serviço.',
    );
    if (!saved) return;
    // Set when the service got another code than the one shown: if SERV-000001 was taken
    // meanwhile, the user learns here that it became SERV-000002. When the shown code held,
    // nothing is said.
    if (saved.newCode) showToast(`Novo código: ${saved.newCode}.`, 'info');
    onClose();
  }

  return (
    <FormDialog
      form={form}
      title={service ? 'Editar serviço' : 'Novo serviço'}
      description="Cadastre somente os dados já suportados pelo contrato atual do módulo."
      onSave={saveService}
      onClose={onClose}
    >
      <TextField
        {...form.field('name')}
        className="c8"
        label="Nome"
        required
        autoFocus={!service}
        placeholder="Ex.: Consulta clínica equina"
      />
      <TextField
        {...form.field('code')}
        readOnly
        className="c4"
        label="Código"
        helper="O sistema gera o código automaticamente e preserva o valor em edições."
      />
      <TextField
        {...form.field('category')}
        className="c8"
        label="Categoria"
        placeholder="Ex.: Consulta, cirurgia, deslocamento"
      />
      <MoneyField
        {...form.field('salePrice')}
        className="c4"
        label="Preço de venda (R$)"
        placeholder="0,00"
      />
      <CodeSelect
        {...form.field('workflowGrid')}
        className="c12"
        label="Grade operacional"
        labels={WORKFLOW_GRID_LABELS}
        helper="Use agendamento apenas quando o serviço depender explicitamente da agenda no fluxo clínico."
      />
      <TextField
        {...form.field('notes')}
        id="service-notes"
        className="c12"
        label="Observações"
        rows={4}
        placeholder="Informações complementares relevantes para o time operacional."
      />
    </FormDialog>
  );
}
