import { useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { useRecordForm } from '@/app/record-form.ts';
import { type FormStep, StepDialog } from '@/app/step-dialog.tsx';
import { clientsUseCases } from '@/container/patients.ts';
import type { Client } from '@/patients/model/client.ts';
import { type ClientForm, createEmptyClientForm } from '@/patients/model/client-form.ts';
import { AddressStep, IdentityStep } from './client-create-steps.tsx';

export interface ClientCreateDialogProps {
  /** The new client may be one of them. */
  clients: readonly Client[];
  onSaved: (client: Client) => unknown;
  onClose: () => void;
}

type StepName = 'identity' | 'address';

const STEPS: readonly FormStep<StepName, keyof ClientForm>[] = [
  { value: 'identity', label: '1. Identificação', fields: ['name', 'document', 'email'] },
  { value: 'address', label: '2. Endereço', fields: ['stateCode'] },
];

/**
 * Registers a client from another screen, without leaving what is being done there. Show it only while it is open:
 * what was typed belongs to one opening.
 */
export function ClientCreateDialog({ clients, onSaved, onClose }: ClientCreateDialogProps) {
  const { permissions: userPermissions } = useCurrentUser();
  const [step, setStep] = useState<StepName>('identity');
  // Under the name of the clients screen: left behind, the form opens there.
  const form = useRecordForm({ name: 'clients', createForm: createEmptyClientForm });

  async function save() {
    const saved = await form.save(
      (changes) => clientsUseCases.saveClient.execute({ changes, clients, userPermissions }),
      'Erro ao salvar cliente.',
    );
    if (saved) await onSaved(saved.record);
  }

  return (
    <StepDialog
      size="lg"
      title="Cadastrar novo cliente"
      description="Criação rápida para uso dentro do atendimento. Campos adicionais podem ser completados depois no módulo Clientes."
      steps={STEPS}
      step={step}
      onStep={setStep}
      form={form}
      saveLabel="Cadastrar cliente"
      savingLabel="Salvando…"
      onSave={save}
      onClose={onClose}
    >
      {step === 'identity' ? <IdentityStep form={form} /> : <AddressStep form={form} />}
    </StepDialog>
  );
}
