/*
 * Holds the wording for saving, discarding, deleting and anonymizing clients. The fixed texts are
 * constants, while the question about anonymizing is built for each client because it names them.
 */
import type { Question } from '@/app/confirmation.ts';
import { type Client, clientDisplayName } from '@/patients/model/client.ts';

export const CLIENT_TEXTS = {
  discardNew: {
    title: 'Descartar cadastro?',
    description: 'O cadastro em criação será descartado e os dados preenchidos serão perdidos.',
    confirmLabel: 'Descartar',
  },
  created: 'Cliente cadastrado.',
  updated: 'Cliente atualizado.',
  failed: 'Erro ao salvar cliente.',
};

/**
 * Mentions no name, so the same object serves for whichever client is deleted.
 */
export const CLIENT_DELETION: Question = {
  title: 'Excluir cliente?',
  description: 'Esta ação remove o cadastro atual. Use somente se você tiver certeza.',
  confirmLabel: 'Excluir cliente',
};

export function describeAnonymization(client: Client): Question {
  // An empty display name falls back too; with ?? it would pass and leave a gap in the sentence.
  const name = clientDisplayName(client) || 'este cliente';
  return {
    title: 'Anonimizar dados do titular (LGPD)?',
    description: `Isto remove DEFINITIVAMENTE os dados pessoais de ${name} (nome, documento, contato, endereço e anotações). Os registros fiscais e clínicos (atendimentos, cobranças, notas) são PRESERVADOS por obrigação legal, mas deixam de identificar o titular. Esta ação não pode ser desfeita.`,
    confirmLabel: 'Anonimizar',
    runningLabel: 'Anonimizando...',
  };
}
