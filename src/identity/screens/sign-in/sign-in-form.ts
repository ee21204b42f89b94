/*
 * Defines the modes and the typed fields of the sign-in screen, and turns a mode into its title
 * and description. The form is one flat object for all modes, and each attempt reads just the
 * fields it needs.
 */
import type { BootstrapReason } from '@/app/app-state.tsx';

/** How the person gets in: known here, known to the server, as a new clinic, or with a new password. */
export type SignInMode = 'local' | 'existing_remote' | 'new_remote' | 'forgot_password';

/** Everything typed on the screen; changing the mode keeps it. */
export interface SignInForm {
  accountCode: string;
  clinicName: string;
  fullName: string;
  crmvUf: string;
  crmvNumber: string;
  login: string;
  password: string;
  /**
   * May also hold a recovery code with letters, so it can't be limited to digits.
   */
  totpCode: string;
  /**
   * Decides the step of a reset: blank asks for the mail, filled completes it.
   */
  resetToken: string;
  newPassword: string;
}

/**
 * Blank fields are empty strings, never undefined, so the attempts can trim them without a check.
 */
export const EMPTY_SIGN_IN_FORM: SignInForm = {
  accountCode: '',
  clinicName: '',
  fullName: '',
  crmvUf: '',
  crmvNumber: '',
  login: '',
  password: '',
  totpCode: '',
  resetToken: '',
  newPassword: '',
};

/**
 * Makes " Haras-Sul " into "haras-sul". Spaces inside the code stay, so the caller has to refuse
 * them.
 */
export function normalizeAccountCode(typed: string): string {
  return typed.trim().toLocaleLowerCase('pt-BR');
}

const TITLES: Readonly<Record<SignInMode, string>> = {
  local: 'Acesse sua conta',
  existing_remote: 'Acesse sua conta',
  new_remote: 'Criar nova conta',
  forgot_password: 'Recuperar senha',
};

const DESCRIPTIONS: Readonly<Record<SignInMode, string>> = {
  local: 'Entre com seu usuário e senha.',
  existing_remote: 'Entre com seu usuário e senha.',
  new_remote: 'Crie a conta da sua clínica e o usuário responsável.',
  forgot_password: 'Receba o token por e-mail e defina uma nova senha.',
};

const ORPHANED_DESCRIPTION =
  'Esta base local possui dados operacionais, mas nenhum usuário cadastrado. Recuperar acesso exige login remoto autorizado ou criação controlada de master local.';

/**
 * An orphaned database replaces the description in every mode, while the title still follows the
 * mode.
 */
export function describeMode(mode: SignInMode, reason: BootstrapReason | null) {
  const isOrphaned = reason === 'orphaned_local_database';
  return { title: TITLES[mode], description: isOrphaned ? ORPHANED_DESCRIPTION : DESCRIPTIONS[mode] };
}
