import { useState } from 'react';
import { ActionBar, Button, FormErrorSummary, Modal, Segments } from '@/ui/index.ts';
import { AddressStep, IdentityStep, type QuickClientFields } from './client-create-steps.tsx';

export interface ClientCreateDialogProps extends QuickClientFields {
  open: boolean;
  saving: boolean;
  onSave: () => unknown;
  onClose: () => void;
}

const STEPS = [
  { value: 'identity', label: '1. Identificação' },
  { value: 'address', label: '2. Endereço' },
] as const;

type StepName = (typeof STEPS)[number]['value'];

/** Registers a client from another screen, without leaving what is being done there. */
export function ClientCreateDialog({ open, ...props }: ClientCreateDialogProps) {
  return open && <OpenDialog {...props} />;
}

function OpenDialog({ saving, onSave, onClose, ...fields }: Omit<ClientCreateDialogProps, 'open'>) {
  const [step, setStep] = useState<StepName>('identity');
  const isLastStep = step === 'address';

  async function save() {
    await onSave();
    // Still open, something was refused: what can be is on the first step.
    setStep('identity');
  }

  return (
    <Modal
      open
      size="lg"
      title="Cadastrar novo cliente"
      description="Criação rápida para uso dentro do atendimento. Campos adicionais podem ser completados depois no módulo Clientes."
      onClose={() => !saving && onClose()}
      closeOnOutsideClick={false}
      toolbar={
        <div inert={saving}>
          <Segments label="Etapas do cadastro" options={STEPS} value={step} onChange={setStep} />
        </div>
      }
      footer={
        <ActionBar>
          <Button tone="ghost" disabled={saving} onClick={onClose}>
            Cancelar
          </Button>
          {isLastStep && (
            <Button disabled={saving} onClick={() => setStep('identity')}>
              Voltar
            </Button>
          )}
          {isLastStep ? (
            <Button key="save" tone="primary" loading={saving} onClick={save}>
              {saving ? 'Salvando…' : 'Cadastrar cliente'}
            </Button>
          ) : (
            <Button tone="primary" disabled={saving} onClick={() => setStep('address')}>
              Continuar
            </Button>
          )}
        </ActionBar>
      }
    >
      <FormErrorSummary errors={fields.errors} />
      {isLastStep ? <AddressStep {...fields} /> : <IdentityStep {...fields} />}
    </Modal>
  );
}
