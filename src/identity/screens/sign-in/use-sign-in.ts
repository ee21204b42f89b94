/*
 * Keeps the state behind the sign-in form: the current mode, the typed values, the message shown,
 * a busy flag and whether a code is asked for. Submitting hands mode and form to attemptSignIn,
 * which can report texts and open the code field while it runs; the value it resolves to becomes
 * the message. Whatever it throws is logged and told in plain words instead.
 */
import { useEffect, useState } from 'react';
import { useBackButton } from '@/app/back-button.ts';
import { useLiveQuery } from '@/app/live-query.ts';
import { useRecordForm } from '@/app/record-form.ts';
import { authService, companyProfileStore } from '@/container/index.ts';
import { useAuth } from '@/identity/widgets/use-auth.ts';
import { FULL_DISK_MESSAGE, isDiskFull } from '@/platform/full-disk.ts';
import { logger } from '@/platform/log.ts';
import { requestSync } from '@/platform/window-events.ts';
import { attemptSignIn } from './sign-in-attempts.ts';
import { EMPTY_SIGN_IN_FORM, type SignInMode } from './sign-in-form.ts';

const signInLog = logger.module('sign-in');

/** What to tell when nothing came of it. Without free space on the device, trying again doesn't help. */
export function explainFailure(what: string, error: unknown): string {
  // The raw error goes to the log only; the person reads the general sentence with one of two
  // endings.
  signInLog.error(what, { error: String(error) });
  return `Erro ao concluir a operação. ${isDiskFull(error) ? FULL_DISK_MESSAGE : 'Tente novamente.'}`;
}

/**
 * Fills in the trade name only while the stored profile has neither a trade name nor a legal name,
 * so a sign-in never overwrites a name entered before.
 */
async function nameClinic(tradeName: string): Promise<void> {
  const profile = await companyProfileStore.readCompanyProfile();
  if (profile.tradeName || profile.legalName) return;
  await companyProfileStore.changeCompanyProfile((stored) => ({ ...stored, tradeName }));
}

/** Also stands on the panel that leads out of there. */
export const NO_USERS_MESSAGE =
  'Nenhum usuário local foi encontrado neste navegador. Informe o e-mail cadastrado para autorizar este dispositivo. Crie um master apenas quando esta for uma instalação inicial real.';

const MESSAGE_OF_MODE: Readonly<Record<SignInMode, string>> = {
  local: 'Informe usuário e senha.',
  existing_remote: 'Informe usuário e senha.',
  new_remote: 'Preencha os dados para criar a conta da sua clínica.',
  forgot_password: 'Informe seu e-mail para receber o token de recuperação.',
};

/**
 * Defined once outside the hook, so useLiveQuery gets the same function on every render.
 */
const findDismissed = () => authService.findDismissed();

export function useSignIn(bootstrapRequired: boolean) {
  const auth = useAuth();
  const { result: dismissed } = useLiveQuery(findDismissed);
  const [mode, setMode] = useState<SignInMode>(bootstrapRequired ? 'existing_remote' : 'local');
  const { form, field, update } = useRecordForm({ createForm: () => EMPTY_SIGN_IN_FORM });
  const [outcome, setMessage] = useState<string>();
  const welcome = dismissed
    ? `Acesso encerrado: a administração da clínica inativou a conta de ${dismissed}. Se for engano, fale com ela.`
    : 'Pronto. Informe usuário e senha.';
  // A reported outcome hides the opening text. Until there is one, a device that needs a first
  // user shows the no-users text, even if a dismissed account was found.
  const message = outcome ?? (bootstrapRequired ? NO_USERS_MESSAGE : welcome);
  const [isBusy, setIsBusy] = useState(false);
  const [asksForCode, setAsksForCode] = useState(false);
  const { availableUsers } = auth;
  // Where leaving the other modes leads: with one or more users on this device to local, with none
  // to existing_remote.
  const signInMode = availableUsers.length > 0 ? 'local' : 'existing_remote';

  // Rights changed elsewhere hold from this sign-in on: they come with a whole sync, and a quiet device runs none.
  const isPasswordBegun = form.password !== '';
  // Depends on whether a password is begun, not on its text: typing eight characters asks for one
  // sync, at the first. Emptying the field and starting over asks again.
  useEffect(() => {
    if (isPasswordBegun) requestSync({ reason: 'sign-in' });
  }, [isPasswordBegun]);

  function changeMode(next: SignInMode) {
    setMode(next);
    setMessage(MESSAGE_OF_MODE[next]);
  }

  function showCodeField() {
    setAsksForCode(true);
    if (mode !== 'forgot_password') return;
    // The token is used up: sent again, it would be refused, as if the password had not been reset.
    setMode(signInMode);
    // The password just chosen moves into the sign-in field, so the next submit carries it without
    // retyping.
    update({ password: form.newPassword });
  }

  async function submit() {
    if (isBusy) return;
    setIsBusy(true);
    try {
      setMessage(await attemptSignIn({ auth, mode, form, report: setMessage, showCodeField, nameClinic }));
    } catch (error) {
      setMessage(explainFailure('Falha ao entrar', error));
    } finally {
      setIsBusy(false);
    }
  }

  const goBack = () => changeMode(signInMode);
  const isElsewhere = mode === 'new_remote' || mode === 'forgot_password';
  useBackButton(goBack, isElsewhere);

  return {
    mode,
    form,
    field,
    message,
    isBusy,
    asksForCode,
    availableUsers,
    selectedUser: availableUsers.find(({ login }) => login === form.login),
    changeMode,
    goBack,
    submit,
  };
}

export type SignIn = ReturnType<typeof useSignIn>;
