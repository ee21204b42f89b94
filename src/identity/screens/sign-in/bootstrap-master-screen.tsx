/*
 * Renders the form that creates a master user and passes what was typed to createBootstrapMaster.
 * The mode picks the texts, while the fields and the submission are the same for both. One message
 * state carries the hint, the progress and a refusal in turn, and its words decide whether it
 * shows as an error. Success sets no message and calls nothing further, so the working message
 * then stays.
 */
import { type FormEvent, useState } from 'react';
import { EntrancePage } from '@/app/entrance-page.tsx';
import { OptionSelect } from '@/app/fields/option-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useRecordForm } from '@/app/record-form.ts';
import { useAuth } from '@/identity/widgets/use-auth.ts';
import { BRAZILIAN_STATE_CODES } from '@/lib/brazilian-states.ts';
import { Button, FormGrid } from '@/ui/index.ts';
import { BOOTSTRAP_MASTER_TEXTS, type BootstrapMasterMode } from './bootstrap-master-texts.ts';
import { LoginField } from './login-field.tsx';
import { PasswordField } from './password-field.tsx';
import { isBootstrapStatusError, StatusMessage } from './status-message.tsx';
import { explainFailure } from './use-sign-in.ts';
import './sign-in.css';

export interface BootstrapMasterScreenProps {
  mode?: BootstrapMasterMode;
  /**
   * Without it the button back to the login is left out.
   */
  onCancel?: () => void;
}

/**
 * The state is preselected as SP; somebody registered elsewhere has to change it.
 */
const EMPTY_FORM = { fullName: '', login: '', password: '', crmvUf: 'SP', crmvNumber: '' };

/** The first account of an installation, or of a database that lost its users. */
export function BootstrapMasterScreen({ mode = 'initial', onCancel }: BootstrapMasterScreenProps) {
  const texts = BOOTSTRAP_MASTER_TEXTS[mode];
  const { createBootstrapMaster } = useAuth();
  const { form, field } = useRecordForm({ createForm: () => EMPTY_FORM });
  // Takes the mode's hint at mount only: a later change of mode would swap the other texts but
  // leave this message as it stands.
  const [message, setMessage] = useState(texts.firstMessage);
  const [isBusy, setIsBusy] = useState(false);

  async function submit(event: FormEvent) {
    event.preventDefault();
    // A second submit while the first is under way would ask for another master.
    if (isBusy) return;
    setIsBusy(true);
    // Replaces an earlier refusal, so that it doesn't stand there during the new attempt.
    setMessage(texts.workingMessage);
    try {
      const created = await createBootstrapMaster(form);
      // A refusal comes back as a value with its own message; what is thrown ends in the catch
      // below.
      if (!created.ok) setMessage(created.message);
    } catch (error) {
      setMessage(explainFailure('Falha ao criar o primeiro master', error));
    } finally {
      // Runs after success, refusal and exception alike; otherwise one refusal would lock the form
      // for good.
      setIsBusy(false);
    }
  }

  return (
    <EntrancePage isBusy={isBusy}>
      <p className="erp-kicker">{texts.kicker}</p>
      <h1>{texts.title}</h1>
      <p className="erp-desc">{texts.description}</p>
      <form className="erp-sign-in" onSubmit={submit} noValidate>
        <TextField {...field('fullName')} label="Nome completo" name="name" autoComplete="name" />
        <LoginField {...field('login')} label="E-mail" />
        <PasswordField {...field('password')} label="Senha" name="new-password" autoComplete="new-password" />
        <FormGrid>
          <OptionSelect
            {...field('crmvUf')}
            className="c4"
            label="UF CRMV"
            options={BRAZILIAN_STATE_CODES.map((code) => ({ value: code, label: code }))}
          />
          <TextField
            {...field('crmvNumber')}
            className="c8"
            label="Número CRMV"
            autoComplete="off"
            placeholder="Ex.: 12345"
          />
        </FormGrid>
        <StatusMessage isError={isBootstrapStatusError(message)}>{message}</StatusMessage>
        <div className="erp-sign-in__actions">
          {onCancel && (
            <Button size="lg" disabled={isBusy} onClick={() => onCancel()}>
              Voltar ao login
            </Button>
          )}
          <Button type="submit" tone="primary" size="lg" loading={isBusy}>
            {isBusy ? texts.workingLabel : texts.submitLabel}
          </Button>
        </div>
      </form>
    </EntrancePage>
  );
}
