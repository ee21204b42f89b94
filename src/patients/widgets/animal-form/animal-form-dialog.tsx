/*
 * Shows the animal form as a dialog of three steps. One form state is created here and handed to
 * whichever step is on show, so what was typed in one step is still there in the next. The step
 * frame gets the same state together with the list of steps, and saving is held back while a photo
 * is being processed.
 */
import { type FormStep, StepDialog } from '@/app/step-dialog.tsx';
import type { AnimalForm } from '@/patients/model/animal-form.ts';
import { ContentStack } from '@/ui/index.ts';
import './animal-form.css';
import { AnimalPhotoStep } from './animal-photo-step.tsx';
import { ClinicalStep } from './clinical-step.tsx';
import { IdentityStep } from './identity-step.tsx';
import { type AnimalFormInput, type AnimalFormStep, useAnimalForm } from './use-animal-form.ts';

/**
 * Each `value` is compared again in the dialog's body to choose what is drawn, so a step added
 * here needs its content there too. Without that, the step would open empty.
 */
const STEPS: readonly FormStep<AnimalFormStep, keyof AnimalForm>[] = [
  { value: 'identity', label: '1. Identificação', fields: ['name', 'clientId', 'birthDate', 'ownerShares'] },
  { value: 'clinical', label: '2. Clínica', goOn: 'Continuar para revisão' },
  { value: 'photo', label: '3. Foto e revisão' },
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
    <StepDialog
      size="lg"
      title={title}
      steps={STEPS}
      step={form.step}
      onStep={form.setStep}
      form={form}
      saveLabel="Salvar animal"
      savingLabel="Salvando..."
      saveDisabled={form.photoProcessing}
      endsWithReview
      onSave={form.handleSave}
      onClose={onClose}
    >
      <ContentStack className="animal-form">
        {form.step === 'identity' && <IdentityStep form={form} hasCoOwners={hasCoOwners} />}
        {form.step === 'clinical' && <ClinicalStep form={form} />}
        {form.step === 'photo' && <AnimalPhotoStep form={form} />}
      </ContentStack>
    </StepDialog>
  );
}
