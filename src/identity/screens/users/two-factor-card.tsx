/*
 * Lets the signed-in person turn the second factor on or off. Turning it on goes from begin to the
 * setup form and then to the recovery codes; turning it off goes through a password dialog. The
 * child components talk to the service and report back through callbacks, while this card holds
 * the message, the pending setup and the codes.
 */
import { useState } from 'react';
import { twoStepVerification } from '@/container/index.ts';
import type { TotpSetup } from '@/identity/model/authenticator.ts';
import { isTwoStepOn, type User } from '@/identity/model/user.ts';
import { keepServerWords } from '@/sync/model/server-words.ts';
import { Badge, Button, InlineEmptyState, SurfaceCard } from '@/ui/index.ts';
import { RecoveryCodes } from './recovery-codes.tsx';
import { TwoFactorDisableDialog } from './two-factor-disable-dialog.tsx';
import { TwoFactorSetup } from './two-factor-setup.tsx';

interface Message {
  text: string;
  isRefusal: boolean;
}

/** The signed-in person's own second factor. */
export function TwoFactorCard({ user }: { user: User }) {
  // Read from the user passed in, not from local state: badge and button change once the owner
  // passes an updated user.
  const isOn = isTwoStepOn(user);
  const [setup, setSetup] = useState<TotpSetup | null>(null);
  // Held in memory only, so unmounting the card loses them.
  const [recoveryCodes, setRecoveryCodes] = useState<readonly string[]>([]);
  const [isDisabling, setIsDisabling] = useState(false);
  const [message, setMessage] = useState<Message | null>(null);
  const refuse = (text: string) => setMessage({ text: keepServerWords(text), isRefusal: true });

  // Clears what an earlier round left, so old codes or a refusal don't stand beside a new key.
  function begin() {
    setMessage(null);
    setRecoveryCodes([]);
    setSetup(twoStepVerification.beginTotpSetup(user.login));
  }

  return (
    <SurfaceCard
      className="erp-two-factor"
      title="Verificação em duas etapas"
      eyebrow={<Badge tone={isOn ? 'success' : 'neutral'}>{isOn ? 'Ativa' : 'Desativada'}</Badge>}
    >
      <p>
        Além da senha, o acesso passa a exigir um código de 6 dígitos do seu aplicativo autenticador.{' '}
        <b>Funciona sem internet</b> — o código vem do relógio, não da rede.
      </p>
      {message && (
        <div role={message.isRefusal ? 'alert' : 'status'}>
          <InlineEmptyState tone={message.isRefusal ? 'danger' : 'success'}>{message.text}</InlineEmptyState>
        </div>
      )}
      {recoveryCodes.length > 0 && (
        <RecoveryCodes codes={recoveryCodes} onKept={() => setRecoveryCodes([])} />
      )}
      {setup && (
        <TwoFactorSetup
          secret={setup.secret}
          onRefused={refuse}
          onEnabled={(codes) => {
            // A refused code may have come before the accepted one, and its alert would otherwise
            // stay above the recovery codes.
            setMessage(null);
            setRecoveryCodes(codes);
            setSetup(null);
          }}
          onCancel={() => {
            // Dropping the setup also drops its secret; the next attempt calls beginTotpSetup
            // again.
            setMessage(null);
            setSetup(null);
          }}
        />
      )}
      {!setup &&
        (isOn ? (
          <Button tone="danger" onClick={() => setIsDisabling(true)}>
            Desativar
          </Button>
        ) : (
          <Button onClick={begin}>Ativar verificação em 2 etapas</Button>
        ))}
      {isDisabling && (
        <TwoFactorDisableDialog
          onDisabled={() => {
            setMessage({ text: 'Verificação em duas etapas desativada.', isRefusal: false });
            setIsDisabling(false);
          }}
          onClose={() => setIsDisabling(false)}
        />
      )}
    </SurfaceCard>
  );
}
