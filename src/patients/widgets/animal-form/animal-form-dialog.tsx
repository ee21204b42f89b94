import { ActionBar, Button, ContentStack, FormErrorSummary, Modal, Segments } from '@/ui/index.ts';
import './animal-form.css';
import { AnimalPhotoStep } from './animal-photo-step.tsx';
import { ClinicalStep } from './clinical-step.tsx';
import { IdentityStep } from './identity-step.tsx';
import {
  type AnimalFormInput,
  type AnimalFormState,
  type AnimalFormStep,
  useAnimalForm,
} from './use-animal-form.ts';

const STEPS: readonly { value: AnimalFormStep; label: string; goOn: string }[] = [
  { value: 'identity', label: '1. Identificação', goOn: 'Continuar' },
  { value: 'clinical', label: '2. Clínica', goOn: 'Continuar para revisão' },
  { value: 'photo', label: '3. Foto e revisão', goOn: 'Salvar animal' },
];

export interface AnimalFormDialogProps extends AnimalFormInput {
  title: string;
  /** Whether the bills can be split between several owners. */
  hasCoOwners?: boolean | undefined;
  onClose: () => void;
}

/** Registers or edits an animal. Show it only while it is open: what was typed belongs to one opening. */
export function AnimalFormDialog({ title, hasCoOwners = false, onClose, ...input }: AnimalFormDialogProps) {
  const form = useAnimalForm(input);
  return (
    <Modal
      open
      size="lg"
      title={title}
      onClose={() => !form.saving && onClose()}
      // Neither a slip of the hand nor of a key may throw away what was typed.
      closeOnOutsideClick={false}
      closeOnEscape={!form.hasChanges}
      toolbar={
        <div inert={form.saving}>
          <Segments label="Etapas do cadastro" options={STEPS} value={form.step} onChange={form.setStep} />
        </div>
      }
      footer={<AnimalFormActions form={form} onClose={onClose} />}
    >
      <ContentStack className="animal-form">
        <FormErrorSummary errors={form.errors} />
        {form.step === 'identity' && <IdentityStep form={form} hasCoOwners={hasCoOwners} />}
        {form.step === 'clinical' && <ClinicalStep form={form} />}
        {form.step === 'photo' && <AnimalPhotoStep form={form} />}
      </ContentStack>
    </Modal>
  );
}

function AnimalFormActions({ form, onClose }: { form: AnimalFormState; onClose: () => void }) {
  const { saving, setStep } = form;
  const place = STEPS.findIndex(({ value }) => value === form.step);
  const previous = STEPS[place - 1];
  const next = STEPS[place + 1];
  const label = STEPS[place]?.goOn;
  return (
    <ActionBar>
      <Button tone="ghost" disabled={saving} onClick={onClose}>
        Cancelar
      </Button>
      {previous && (
        <Button disabled={saving} onClick={() => setStep(previous.value)}>
          Voltar
        </Button>
      )}
      {next ? (
        <Button tone="primary" onClick={() => setStep(next.value)}>
          {label}
        </Button>
      ) : (
        <Button
          key="save"
          tone="primary"
          autoFocus
          loading={saving}
          disabled={form.photoProcessing}
          onClick={form.handleSave}
        >
          {saving ? 'Salvando...' : label}
        </Button>
      )}
    </ActionBar>
  );
}
