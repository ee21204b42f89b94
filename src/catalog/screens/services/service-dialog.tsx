import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useRecordForm } from '@/app/record-form.ts';
import { serviceToForm, WORKFLOW_GRID_LABELS } from '@/catalog/model/service-form.ts';
import { serviceCatalog } from '@/container/catalog.ts';
import { DialogForm, MoneyField, showToast } from '@/ui/index.ts';
import type { OpenService } from './use-services-state.ts';

interface ServiceDialogProps extends OpenService {
  onClose: () => void;
}

export function ServiceDialog({ service, code, typed, onClose }: ServiceDialogProps) {
  const { form, field, errors, saving, save, forget } = useRecordForm({
    name: 'service',
    id: service?.id,
    createForm: () => serviceToForm(service, code),
    typed,
  });

  async function saveService(): Promise<void> {
    const saved = await save(
      (changes) => serviceCatalog.save({ id: service?.id, changes, shownCode: form.code }),
      'Erro ao salvar serviço.',
    );
    if (!saved) return;
    if (saved.newCode) showToast(`Novo código: ${saved.newCode}.`, 'info');
    onClose();
  }

  return (
    <DialogForm
      open
      title={service ? 'Editar serviço' : 'Novo serviço'}
      description="Cadastre somente os dados já suportados pelo contrato atual do módulo."
      errors={errors}
      saving={saving}
      onSave={saveService}
      onClose={() => {
        forget();
        onClose();
      }}
    >
      <TextField
        {...field('name')}
        className="c8"
        label="Nome"
        required
        autoFocus={!service}
        placeholder="Ex.: Consulta clínica equina"
      />
      <TextField
        {...field('code')}
        readOnly
        className="c4"
        label="Código"
        helper="O sistema gera o código automaticamente e preserva o valor em edições."
      />
      <TextField
        {...field('category')}
        className="c8"
        label="Categoria"
        placeholder="Ex.: Consulta, cirurgia, deslocamento"
      />
      <MoneyField {...field('salePrice')} className="c4" label="Preço de venda (R$)" placeholder="0,00" />
      <CodeSelect
        {...field('workflowGrid')}
        className="c12"
        label="Grade operacional"
        labels={WORKFLOW_GRID_LABELS}
        helper="Use agendamento apenas quando o serviço depender explicitamente da agenda no fluxo clínico."
      />
      <TextField
        {...field('notes')}
        id="service-notes"
        className="c12"
        label="Observações"
        rows={4}
        placeholder="Informações complementares relevantes para o time operacional."
      />
    </DialogForm>
  );
}
