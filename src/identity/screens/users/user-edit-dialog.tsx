import { useState } from 'react';
import { useFormDraft } from '@/app/form-draft.ts';
import { type FormStep, StepDialog } from '@/app/step-dialog.tsx';
import { ErrorState, FormGrid, showToast } from '@/ui/index.ts';
import { AccessFields } from './access-fields.tsx';
import { IdentificationFields } from './identification-fields.tsx';
import type { UserAdministration } from './use-user-administration.ts';
import type { UserForm, UserFormErrors } from './user-form.ts';

type Step = 'identification' | 'access';

const STEPS: readonly FormStep<Step>[] = [
  { value: 'identification', label: '1. Identificação' },
  { value: 'access', label: '2. Acesso' },
];

export interface UserFieldsProps {
  form: UserForm;
  errors: UserFormErrors;
  onChange: (changes: Partial<UserForm>) => void;
  onErrors: (errors: UserFormErrors) => void;
}

interface UserEditDialogProps {
  initialForm: UserForm;
  saveUser: UserAdministration['saveUser'];
  onClose: () => void;
}

export function UserEditDialog({ initialForm, saveUser, onClose }: UserEditDialogProps) {
  const isNew = !initialForm.id;
  const { form, changes, hasChanges, update } = useFormDraft(() => initialForm);
  const [step, setStep] = useState<Step>('identification');
  const [errors, setErrors] = useState<UserFormErrors>({});
  const [isSaving, setIsSaving] = useState(false);

  function change(typed: Partial<UserForm>) {
    update(typed);
    setErrors({});
  }

  async function save() {
    setIsSaving(true);
    const found = await saveUser(form, changes);
    setIsSaving(false);
    if (found) {
      setErrors(found);
      if (found.fullName || found.login) setStep('identification');
      if (found.password) setStep('access');
      return;
    }
    showToast(isNew ? 'Usuário criado com sucesso.' : 'Usuário atualizado com sucesso.', 'success');
    onClose();
  }

  const Fields = step === 'identification' ? IdentificationFields : AccessFields;
  const { account: refusal, ...fieldErrors } = errors;
  return (
    <StepDialog
      title={isNew ? 'Novo usuário' : 'Editar usuário'}
      description="Cadastre credenciais, perfil e vínculo profissional do usuário."
      steps={STEPS}
      step={step}
      onStep={setStep}
      errors={fieldErrors}
      hasChanges={hasChanges}
      saveLabel="Salvar usuário"
      savingLabel="Salvando..."
      saving={isSaving}
      onSave={save}
      onClose={onClose}
    >
      {refusal && <ErrorState title="O usuário não foi salvo" description={refusal} />}
      <FormGrid>
        <Fields form={form} errors={errors} onChange={change} onErrors={setErrors} />
      </FormGrid>
    </StepDialog>
  );
}
