import type { Question } from '@/app/confirmation.ts';
import { type Client, clientDisplayName } from '@/patients/model/client.ts';

/** What the screen asks before something is lost. */
export const CLIENT_CONFIRM_DIALOGS = {
  discard_new: {
    title: 'Descartar cadastro?',
    description: 'O cadastro em criação será descartado e os dados preenchidos serão perdidos.',
    confirmLabel: 'Descartar',
  },
  cancel_edit: {
    title: 'Cancelar edição?',
    description: 'As alterações não salvas serão perdidas.',
    confirmLabel: 'Cancelar edição',
  },
  unsaved_back: {
    title: 'Voltar para a lista?',
    description: 'As alterações não salvas serão perdidas.',
    confirmLabel: 'Voltar sem salvar',
  },
  delete_client: {
    title: 'Excluir cliente?',
    description: 'Esta ação remove o cadastro atual. Use somente se você tiver certeza.',
    confirmLabel: 'Excluir cliente',
  },
} as const satisfies Record<string, Question>;

export type ClientQuestion = keyof typeof CLIENT_CONFIRM_DIALOGS;

export function describeAnonymization(client: Client): Question {
  const name = clientDisplayName(client) || 'este cliente';
  return {
    title: 'Anonimizar dados do titular (LGPD)?',
    description: `Isto remove DEFINITIVAMENTE os dados pessoais de ${name} (nome, documento, contato, endereço e anotações). Os registros fiscais e clínicos (atendimentos, cobranças, notas) são PRESERVADOS por obrigação legal, mas deixam de identificar o titular. Esta ação não pode ser desfeita.`,
    confirmLabel: 'Anonimizar',
    runningLabel: 'Anonimizando...',
  };
}
