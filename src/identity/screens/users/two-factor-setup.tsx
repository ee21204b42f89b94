/*
 * Shows the key to type into an authenticator app, then confirms it with a code from that app and
 * the account's password. The key comes from the owner, who also decides what follows: recovery
 * codes, refusals and cancelling all leave through callbacks.
 */
import { type FormEvent, useState } from 'react';
import { twoStepVerification } from '@/container/index.ts';
import { groupSecretForDisplay } from '@/identity/model/authenticator.ts';
import { ActionBar, Button, FormGrid, Input } from '@/ui/index.ts';

interface TwoFactorSetupProps {
  /**
   * The key displayed and the one sent for confirmation must be the same, otherwise the app's
   * codes wouldn't match it. Grouping is for reading only; the ungrouped value is sent.
   */
  secret: string;
  onEnabled: (recoveryCodes: readonly string[]) => void;
  onRefused: (message: string) => void;
  onCancel: () => void;
}

export function TwoFactorSetup({ secret, onEnabled, onRefused, onCancel }: TwoFactorSetupProps) {
  // A refusal leaves both inputs as they are, so a mistyped or expired code can be replaced
  // without entering the password again.
  const [code, setCode] = useState('');
  const [password, setPassword] = useState('');
  const [isBusy, setIsBusy] = useState(false);

  async function confirm(event: FormEvent) {
    // Otherwise the browser would submit the form itself and reload the page.
    event.preventDefault();
    setIsBusy(true);
    try {
      const enabled = await twoStepVerification.confirmTotpSetup(secret, code, password);
      // The recovery codes are handed over here and not kept in this form, so the owner has to
      // show them.
      if (enabled.ok) onEnabled(enabled.recoveryCodes);
      else onRefused(enabled.message);
    } catch {
      onRefused('Não foi possível ativar a verificação em duas etapas.');
    } finally {
      // Runs after a refusal or an error too, which makes both buttons usable again.
      setIsBusy(false);
    }
  }

  return (
    <form className="erp-two-factor__setup" onSubmit={confirm}>
      <ol>
        <li>
          Abra o app autenticador (Google Authenticator, Authy, 2FAS…) e escolha{' '}
          <b>adicionar conta por chave</b>.
        </li>
        <li>
          Digite esta chave: <code>{groupSecretForDisplay(secret)}</code>
        </li>
        <li>Digite abaixo o código de 6 dígitos que o app mostrar.</li>
      </ol>
      <FormGrid>
        <Input
          label="Código do aplicativo"
          inputMode="numeric"
          autoComplete="one-time-code"
          placeholder="000000"
          autoFocus
          value={code}
          onChange={(event) => setCode(event.target.value)}
        />
        <Input
          type="password"
          label="Sua senha"
          autoComplete="current-password"
          value={password}
          onChange={(event) => setPassword(event.target.value)}
        />
      </FormGrid>
      <p>
        A ativação precisa de internet: é o servidor que passa a exigir o código nos outros aparelhos. Depois
        de ativada, ela <b>funciona offline</b>.
      </p>
      <ActionBar>
        <Button type="submit" tone="primary" loading={isBusy} disabled={!code.trim() || !password.trim()}>
          Ativar
        </Button>
        <Button tone="ghost" disabled={isBusy} onClick={() => onCancel()}>
          Cancelar
        </Button>
      </ActionBar>
    </form>
  );
}
