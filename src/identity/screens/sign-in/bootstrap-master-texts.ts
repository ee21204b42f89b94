/** A new installation, or a local database with records and without users. */
export type BootstrapMasterMode = 'initial' | 'recovery';

/**
 * What the screen says in one mode. firstMessage stands until the first submit, then
 * workingMessage takes its place; on the button, workingLabel replaces submitLabel only while the
 * creation runs.
 */
interface BootstrapMasterTexts {
  kicker: string;
  title: string;
  description: string;
  firstMessage: string;
  workingMessage: string;
  submitLabel: string;
  workingLabel: string;
}

/**
 * The Record type makes the compiler demand a full set of texts for each mode.
 * isBootstrapStatusError searches the messages for words such as "senha" and "erro", so a hint
 * that contained one of them would appear in the error tone.
 */
export const BOOTSTRAP_MASTER_TEXTS: Readonly<Record<BootstrapMasterMode, BootstrapMasterTexts>> = {
  initial: {
    kicker: 'Configuração inicial',
    title: 'Acesso master do sistema',
    description: 'Use esta ação somente para uma instalação inicial sem base local existente.',
    firstMessage: 'Crie o primeiro usuário master apenas quando esta for uma base nova.',
    workingMessage: 'Criando usuário master...',
    submitLabel: 'Criar usuário master',
    workingLabel: 'Criando...',
  },
  recovery: {
    kicker: 'Recuperação administrativa',
    title: 'Recuperar acesso desta base local',
    description:
      'Esta ação cria um usuário master para uma base local que já possui dados operacionais, mas perdeu a store de usuários. Os dados existentes serão preservados.',
    firstMessage:
      'Crie este master somente se você é responsável autorizado por esta base. Os dados existentes serão preservados.',
    workingMessage: 'Recuperando acesso administrativo...',
    submitLabel: 'Recuperar acesso administrativo',
    workingLabel: 'Recuperando...',
  },
};
