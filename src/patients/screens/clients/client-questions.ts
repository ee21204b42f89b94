import type { Question } from '@/app/confirmation.ts';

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
