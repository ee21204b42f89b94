/*
 * Draws the sign-in page around the state that useSignIn holds: the mode, what was typed, the
 * message and whether an attempt is running. The mode picks the title, the fields and the links
 * beside them; submitting hands over to signIn.submit, and the message tells how it goes. Only the
 * choice to show passwords lives here. When no user is known and the caller can create a master,
 * the recovery panel joins the form.
 */
import { type FormEvent, useState } from 'react';
import type { BootstrapReason } from '@/app/app-state.tsx';
import { EntrancePage } from '@/app/entrance-page.tsx';
import { keepServerWords } from '@/sync/model/server-words.ts';
import { Button, PlainButton } from '@/ui/index.ts';
import { AccessRecovery } from './access-recovery.tsx';
import { ModeFields } from './mode-fields.tsx';
import { describeMode } from './sign-in-form.ts';
import { isErrorStatusMessage, StatusMessage } from './status-message.tsx';
import { NO_USERS_MESSAGE, type SignIn, useSignIn } from './use-sign-in.ts';
import './sign-in.css';

export interface LoginScreenProps {
  /** The installation has no user at all. */
  bootstrapRequired?: boolean;
  /**
   * Affects the description only together with bootstrapRequired; the recovery panel gets it in
   * either case.
   */
  bootstrapReason?: BootstrapReason;
  /**
   * Without it the recovery panel never shows, even on a device that knows nobody.
   */
  onCreateBootstrapMaster?: () => void;
}

export function LoginScreen({
  bootstrapRequired = false,
  bootstrapReason = 'empty_installation',
  onCreateBootstrapMaster,
}: LoginScreenProps) {
  const signIn = useSignIn(bootstrapRequired);
  // Kept above the mode fields, so the choice survives a change of mode.
  const [showsPasswords, setShowsPasswords] = useState(false);
  const { mode, message, isBusy, selectedUser } = signIn;
  // Null gives the mode's ordinary description, whatever default the reason has.
  const { title, description } = describeMode(mode, bootstrapRequired ? bootstrapReason : null);
  const isSigningIn = mode === 'local' || mode === 'existing_remote';
  const words = keepServerWords(message);
  // Holds the callback itself or a falsy value, so checking it also proves to the compiler that
  // the panel gets a function. While the panel shows, NO_USERS_MESSAGE is dropped from the status
  // line, since the panel opens by saying that no user was found.
  const showsRecovery = isSigningIn && signIn.availableUsers.length === 0 && onCreateBootstrapMaster;
  // A message that keepServerWords gives back changed counts as an error whatever it says. An
  // unchanged one is judged by its words: "Falha de rede." is an error, "Informe a senha." is not.
  const isError = words !== message || isErrorStatusMessage(message);

  function submit(event: FormEvent) {
    event.preventDefault();
    // The event handler doesn't wait for the attempt; progress comes back through the hook's
    // state.
    void signIn.submit();
  }

  return (
    <EntrancePage isBusy={isBusy}>
      <p className="erp-kicker">Acesso à conta</p>
      <h1>{title}</h1>
      <p className="erp-desc">{description}</p>
      {/* Logins from before e-mails were asked for must get through. */}
      <form className="erp-sign-in" onSubmit={submit} noValidate>
        <ModeFields signIn={signIn} showsPasswords={showsPasswords} />
        <div className="erp-sign-in__options">
          <label>
            <input
              type="checkbox"
              checked={showsPasswords}
              onChange={(event) => setShowsPasswords(event.target.checked)}
            />
            Mostrar senha
          </label>
          <OtherWays signIn={signIn} isSigningIn={isSigningIn} />
        </div>
        {!(showsRecovery && message === NO_USERS_MESSAGE) && (
          <StatusMessage isError={isError} isUrgent={isError}>
            {words}
          </StatusMessage>
        )}
        {isSigningIn && selectedUser?.crmv && (
          <p className="erp-sign-in__who">
            Profissional selecionado: <b>{selectedUser.fullName}</b> · <span>{selectedUser.crmv}</span>
          </p>
        )}
        <Button type="submit" tone="primary" size="lg" loading={isBusy}>
          {isBusy ? 'Processando...' : 'Continuar'}
        </Button>
      </form>
      {showsRecovery && <AccessRecovery reason={bootstrapReason} onCreateMaster={onCreateBootstrapMaster} />}
    </EntrancePage>
  );
}

/**
 * From a new account or a password reset the only link leads back; from either sign-in mode the
 * links lead to those two.
 */
function OtherWays({ signIn, isSigningIn }: { signIn: SignIn; isSigningIn: boolean }) {
  if (!isSigningIn) {
    return (
      <PlainButton className="link" onClick={signIn.goBack}>
        ← Voltar para o login
      </PlainButton>
    );
  }
  return (
    <>
      <PlainButton className="link" onClick={() => signIn.changeMode('new_remote')}>
        Criar nova conta
      </PlainButton>
      <PlainButton className="link" onClick={() => signIn.changeMode('forgot_password')}>
        Esqueci minha senha
      </PlainButton>
    </>
  );
}
