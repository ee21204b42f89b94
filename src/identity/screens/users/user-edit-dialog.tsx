import { useState } from 'react';
import {
  ActionBar,
  Button,
  FormErrorSummary,
  FormGrid,
  InlineEmptyState,
  Modal,
  Segments,
  showToast,
} from '@/ui/index.ts';
import { AccessFields } from './access-fields.tsx';
import { IdentificationFields } from './identification-fields.tsx';
import type { UserAdministration } from './use-user-administration.ts';
import type { UserForm, UserFormErrors } from './user-form.ts';

const STEPS = [
  { value: 'identification', label: '1. Identificação' },
  { value: 'access', label: '2. Acesso' },
] as const;

type Step = (typeof STEPS)[number]['value'];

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
  const [form, setForm] = useState(initialForm);
  const [step, setStep] = useState<Step>('identification');
  const [errors, setErrors] = useState<UserFormErrors>({});
  const [isSaving, setIsSaving] = useState(false);

  function change(changes: Partial<UserForm>) {
    setForm((typed) => ({ ...typed, ...changes }));
    setErrors({});
  }

  async function save() {
    setIsSaving(true);
    const found = await saveUser(form);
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
  return (
    <Modal
      open
      title={isNew ? 'Novo usuário' : 'Editar usuário'}
      description="Cadastre credenciais, perfil e vínculo profissional do usuário."
      closeOnOutsideClick={false}
      onClose={onClose}
      toolbar={<Segments label="Etapas do cadastro" options={STEPS} value={step} onChange={setStep} />}
      footer={
        <ActionBar>
          <Button tone="ghost" disabled={isSaving} onClick={onClose}>
            Cancelar
          </Button>
          {step === 'access' && (
            <Button disabled={isSaving} onClick={() => setStep('identification')}>
              Voltar
            </Button>
          )}
          {step === 'identification' ? (
            <Button key="next" tone="primary" disabled={isSaving} onClick={() => setStep('access')}>
              Continuar
            </Button>
          ) : (
            <Button key="save" tone="primary" loading={isSaving} onClick={save}>
              Salvar usuário
            </Button>
          )}
        </ActionBar>
      }
    >
      <FormErrorSummary errors={errors} title={errors.account && 'O usuário não foi salvo'} />
      <FormGrid>
        <Fields form={form} errors={errors} onChange={change} onErrors={setErrors} />
      </FormGrid>
      {errors.account && <InlineEmptyState tone="danger">{errors.account}</InlineEmptyState>}
    </Modal>
  );
}
