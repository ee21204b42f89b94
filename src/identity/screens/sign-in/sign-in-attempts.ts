import type { Refusal } from '@/identity/model/outcome.ts';
import { LOCKED_MESSAGE } from '@/identity/model/sign-in-lock.ts';
import { findCrmvUfError, normalizeLogin } from '@/identity/model/user.ts';
import type { useAuth } from '@/identity/widgets/use-auth.ts';
import { isEmail } from '@/lib/email.ts';
import { readPlatformOnline } from '@/platform/network-status.ts';
import { normalizeAccountCode, type SignInForm, type SignInMode } from './sign-in-form.ts';

export interface Attempt {
  auth: Pick<
    ReturnType<typeof useAuth>,
    | 'availableUsers'
    | 'login'
    | 'loginExistingAccount'
    | 'registerRemoteTenantMaster'
    | 'requestRemotePasswordReset'
    | 'confirmRemotePasswordReset'
  >;
  mode: SignInMode;
  form: SignInForm;
  /** Tells the person what is going on. */
  report: (message: string) => void;
  showCodeField: () => void;
  /** Puts the name on the clinic's papers, unless these have one. */
  nameClinic: (tradeName: string) => Promise<void>;
}

/** Tries to let the person in; gives the message that stays. */
export function attemptSignIn(attempt: Attempt): Promise<string> {
  if (attempt.mode === 'new_remote') return registerClinic(attempt);
  if (attempt.mode === 'forgot_password') return recoverPassword(attempt);
  return signIn(attempt);
}

async function signIn(attempt: Attempt): Promise<string> {
  const { auth, mode, form } = attempt;
  if (!form.login.trim()) return 'Informe o e-mail cadastrado do usuário.';
  if (!form.password.trim()) return 'Informe a senha.';
  // A login in other letter case is first left to the server.
  const listed = auth.availableUsers.find(({ login }) => login === form.login);
  const isForDevice = mode === 'local' && listed && !listed.isServerAskedFirst;
  return isForDevice ? signInHere(attempt) : signInThroughServer(attempt);
}

async function signInHere(attempt: Attempt): Promise<string> {
  const { auth, form, report } = attempt;
  const { login, password, totpCode } = form;
  report('Validando credenciais locais...');
  const here = await auth.login(login, password, totpCode);
  if (here.ok) return 'Acesso local liberado. Redirecionando...';
  // The code can be typed while the server is being asked.
  const codeMessage = here.requiresTotp && askForCode(attempt, here.message);
  if (!codeMessage) report('Credenciais locais não conferiram. Tentando reautorizar pela nuvem...');
  // An administrator may have turned the second factor off, or the password may be a new one: the server knows.
  const remote = await auth.loginExistingAccount({ login, password, totpCode });
  if (remote.ok) return 'Conta reautorizada pela nuvem. A base local será reidratada pelo sync.';
  if (codeMessage) return codeMessage;
  if (remote.requiresTotp) return askForCode(attempt, remote.message);
  return describeRefusals(here, remote);
}

async function signInThroughServer(attempt: Attempt): Promise<string> {
  const { auth, mode, form, report } = attempt;
  const { login, password, totpCode } = form;
  report('Localizando a conta pelo e-mail e autorizando este dispositivo...');
  const remote = await auth.loginExistingAccount({ login, password, totpCode });
  if (remote.ok) return 'Conta autorizada. A base local será reidratada pelo sync.';
  if (remote.requiresTotp) return askForCode(attempt, remote.message);
  const isKnownHere = auth.availableUsers.some(
    (user) => normalizeLogin(user.login) === normalizeLogin(login),
  );
  // Who asked for the server learns what it said.
  if (mode !== 'local' || !isKnownHere) return remote.message;
  // In a stable without a network, a capital letter must not shut out somebody whom this device knows.
  const here = await auth.login(login, password, totpCode);
  if (here.ok) return 'Acesso local liberado. Redirecionando...';
  return here.requiresTotp ? askForCode(attempt, here.message) : describeRefusals(here, remote);
}

function describeRefusals(here: Refusal, remote: Refusal): string {
  // During a lock the right password opens nothing either: the person has to know that it is a matter of minutes.
  const refusal = here.message === LOCKED_MESSAGE ? LOCKED_MESSAGE : 'Credenciais locais não conferiram.';
  return `${refusal} Reautorização pela nuvem não concluída: ${remote.message}`;
}

function askForCode({ form, showCodeField }: Attempt, refusal: string): string {
  showCodeField();
  return form.totpCode.trim() ? refusal : 'Senha conferida. Digite o código do seu aplicativo autenticador.';
}

async function registerClinic({ auth, form, report, nameClinic }: Attempt): Promise<string> {
  const { clinicName: tenantName, fullName, login, password, crmvUf, crmvNumber } = form;
  const tenantSlug = normalizeAccountCode(form.accountCode);
  if (![tenantSlug, tenantName, fullName, login].every((text) => text.trim())) {
    return 'Preencha conta, nome da clínica/cliente, responsável e e-mail.';
  }
  if (/\s/.test(tenantSlug)) return 'Código da conta inválido: use um código sem espaços.';
  // A forgotten password is only ever sent there.
  if (!isEmail(login.trim())) return 'E-mail inválido: confira o endereço do master.';
  const crmvUfError = findCrmvUfError(crmvUf);
  if (crmvUfError) return crmvUfError;
  report('Criando conta remota e usuário master...');
  const master = { fullName, login, password, crmvUf, crmvNumber };
  const registered = await auth.registerRemoteTenantMaster({ tenantSlug, tenantName, ...master });
  if (!registered.ok) return registered.message;
  await nameClinic(tenantName.trim());
  return 'Conta criada. A base local inicial será preparada pelo sync.';
}

async function recoverPassword({ auth, form, report, showCodeField }: Attempt): Promise<string> {
  if (!readPlatformOnline()) return 'Redefinir a senha exige internet. Conecte-se e tente de novo.';
  const { login, resetToken: token, newPassword } = form;
  if (!token.trim()) {
    if (!login.trim()) return 'Informe login ou e-mail para receber as instruções de recuperação.';
    report('Solicitando recuperação de senha...');
    return (await auth.requestRemotePasswordReset({ login })).message;
  }
  if (!newPassword.trim()) return 'Informe a nova senha para concluir a recuperação.';
  report('Redefinindo senha e autorizando este dispositivo...');
  const reset = await auth.confirmRemotePasswordReset({ token, newPassword });
  if (reset.ok) return 'Senha redefinida. Dispositivo autorizado e base local preparada para uso offline.';
  if (reset.requiresTotp) showCodeField();
  return reset.message;
}
