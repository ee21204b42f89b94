import { type FormEvent, useState } from 'react';
import { EntrancePage } from '@/app/entrance-page.tsx';
import { useAuth } from '@/identity/widgets/use-auth.ts';
import { BRAZILIAN_STATE_CODES } from '@/lib/brazilian-states.ts';
import { logger } from '@/platform/log.ts';
import { Button, FormGrid, Input, Select } from '@/ui/index.ts';
import { BOOTSTRAP_MASTER_TEXTS, type BootstrapMasterMode } from './bootstrap-master-texts.ts';
import { LoginField } from './login-field.tsx';
import { PasswordField } from './password-field.tsx';
import { isBootstrapStatusError, StatusMessage } from './status-message.tsx';
import { FAILED_OPERATION_MESSAGE } from './use-sign-in.ts';
import './sign-in.css';

export interface BootstrapMasterScreenProps {
  mode?: BootstrapMasterMode;
  onCancel?: () => void;
}

const EMPTY_FORM = { fullName: '', login: '', password: '', crmvUf: 'SP', crmvNumber: '' };

/** The first account of an installation, or of a database that lost its users. */
export function BootstrapMasterScreen({ mode = 'initial', onCancel }: BootstrapMasterScreenProps) {
  const texts = BOOTSTRAP_MASTER_TEXTS[mode];
  const { createBootstrapMaster } = useAuth();
  const [form, setForm] = useState(EMPTY_FORM);
  const [message, setMessage] = useState(texts.firstMessage);
  const [isBusy, setIsBusy] = useState(false);
  const change = (changes: Partial<typeof EMPTY_FORM>) => setForm((typed) => ({ ...typed, ...changes }));

  async function submit(event: FormEvent) {
    event.preventDefault();
    if (isBusy) return;
    setIsBusy(true);
    setMessage(texts.workingMessage);
    try {
      const created = await createBootstrapMaster(form);
      if (!created.ok) setMessage(created.message);
    } catch (error) {
      logger.module('sign-in').error('Falha ao criar o primeiro master', { error: String(error) });
      setMessage(FAILED_OPERATION_MESSAGE);
    } finally {
      setIsBusy(false);
    }
  }

  return (
    <EntrancePage isBusy={isBusy}>
      <p className="erp-kicker">{texts.kicker}</p>
      <h1>{texts.title}</h1>
      <p className="erp-desc">{texts.description}</p>
      <form className="erp-sign-in" onSubmit={submit} noValidate>
        <Input
          label="Nome completo"
          name="name"
          autoComplete="name"
          value={form.fullName}
          onChange={(event) => change({ fullName: event.target.value })}
        />
        <LoginField label="E-mail" value={form.login} onChange={(login) => change({ login })} />
        <PasswordField
          label="Senha"
          name="new-password"
          autoComplete="new-password"
          value={form.password}
          onChange={(password) => change({ password })}
        />
        <FormGrid>
          <Select
            className="c4"
            label="UF CRMV"
            options={BRAZILIAN_STATE_CODES.map((code) => ({ value: code, label: code }))}
            value={form.crmvUf}
            onChange={(event) => change({ crmvUf: event.target.value })}
          />
          <Input
            className="c8"
            label="Número CRMV"
            autoComplete="off"
            placeholder="Ex.: 12345"
            value={form.crmvNumber}
            onChange={(event) => change({ crmvNumber: event.target.value })}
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
