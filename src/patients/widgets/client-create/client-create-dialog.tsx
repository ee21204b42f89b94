import { useState } from 'react';
import { type FormStep, StepDialog } from '@/app/step-dialog.tsx';
import { AddressStep, IdentityStep, type QuickClientFields } from './client-create-steps.tsx';

export interface ClientCreateDialogProps extends QuickClientFields {
  open: boolean;
  saving: boolean;
  onSave: () => unknown;
  onClose: () => void;
}

type StepName = 'identity' | 'address';

const STEPS: readonly FormStep<StepName>[] = [
  { value: 'identity', label: '1. Identificação' },
  { value: 'address', label: '2. Endereço' },
];

/** Registers a client from another screen, without leaving what is being done there. */
export function ClientCreateDialog({ open, ...props }: ClientCreateDialogProps) {
  return open && <OpenDialog {...props} />;
}

function OpenDialog({ saving, onSave, onClose, ...fields }: Omit<ClientCreateDialogProps, 'open'>) {
  const [step, setStep] = useState<StepName>('identity');
  const [opened] = useState(fields.form);

  async function save() {
    await onSave();
    // Still open, something was refused: what can be is on the first step.
    setStep('identity');
  }

  return (
    <StepDialog
      size="lg"
      title="Cadastrar novo cliente"
      description="Criação rápida para uso dentro do atendimento. Campos adicionais podem ser completados depois no módulo Clientes."
      steps={STEPS}
      step={step}
      onStep={setStep}
      errors={fields.errors}
      hasChanges={fields.form !== opened}
      saveLabel="Cadastrar cliente"
      savingLabel="Salvando…"
      saving={saving}
      onSave={save}
      onClose={onClose}
    >
      {step === 'identity' ? <IdentityStep {...fields} /> : <AddressStep {...fields} />}
    </StepDialog>
  );
}
