/*
 * Creates or edits an account in a dialog of two steps. `useRecordForm` holds the values for both
 * steps, and saving passes only the changes on to `saveUser`. Problems come back through
 * `form.errors`: those of a field stay with the form, and a refusal of the whole save is shown
 * above the fields.
 */
import { useState } from 'react';
import { type RecordForm, useRecordForm } from '@/app/record-form.ts';
import { type FormStep, StepDialog } from '@/app/step-dialog.tsx';
import type { User } from '@/identity/model/user.ts';
import { ErrorState, FormGrid, showToast } from '@/ui/index.ts';
import { AccessFields } from './access-fields.tsx';
import { IdentificationFields } from './identification-fields.tsx';
import type { UserAdministration } from './use-user-administration.ts';
import { type UserForm, userToForm } from './user-form.ts';

type Step = 'identification' | 'access';

/**
 * Together the steps list the four fields that `validateUserForm` can object to. A field that
 * gains a check there needs a place here as well.
 */
const STEPS: readonly FormStep<Step, keyof UserForm>[] = [
  { value: 'identification', label: '1. Identificação', fields: ['fullName', 'login', 'crmvUf'] },
  { value: 'access', label: '2. Acesso', fields: ['password'] },
];

export interface UserFieldsProps {
  form: RecordForm<UserForm>;
}

interface UserEditDialogProps {
  /** As the account stood when the dialog opened; none for a new one. */
  user?: User | undefined;
  /**
   * What a form left behind still held. It goes to `useRecordForm` as it is; its shape isn't
   * checked here.
   */
  typed?: unknown;
  saveUser: UserAdministration['saveUser'];
  onClose: () => void;
}

export function UserEditDialog({ user, typed, saveUser, onClose }: UserEditDialogProps) {
  const [step, setStep] = useState<Step>('identification');
  // `unkept` names the password and the signature as fields not to be kept from an unfinished
  // form.
  const form = useRecordForm({
    name: 'user',
    id: user?.id,
    createForm: () => userToForm(user),
    typed,
    unkept: ['password', 'signature'],
  });

  async function save() {
    const saved = await form.save((changes) => saveUser(user, changes), 'Erro ao salvar usuário.');
    // Without a result the dialog stays open and keeps what was typed.
    if (!saved) return;
    showToast(user ? 'Usuário atualizado com sucesso.' : 'Usuário criado com sucesso.', 'success');
    onClose();
  }

  // The step only picks which fields are drawn. The values live in `form`, above both components,
  // so changing steps loses nothing.
  const Fields = step === 'identification' ? IdentificationFields : AccessFields;
  // `saveUser` files under "id" what belongs to no single field. It is taken out here, so that the
  // steps receive only errors of real fields.
  const { id: refusal, ...fieldErrors } = form.errors;
  return (
    <StepDialog
      title={user ? 'Editar usuário' : 'Novo usuário'}
      description="Cadastre credenciais, perfil e vínculo profissional do usuário."
      steps={STEPS}
      step={step}
      onStep={setStep}
      form={{ ...form, errors: fieldErrors }}
      saveLabel="Salvar usuário"
      savingLabel="Salvando..."
      onSave={save}
      onClose={onClose}
    >
      {refusal && <ErrorState title="O usuário não foi salvo" description={refusal} />}
      <FormGrid>
        <Fields form={form} />
      </FormGrid>
    </StepDialog>
  );
}
