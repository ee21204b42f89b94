/*
 * Holds the Portuguese wording for discarding, saving and locked fields of a product; a failed
 * save shows its own message, or a general sentence when that is empty.
 */
import type { Question } from '@/app/confirmation.ts';

export const PRODUCT_TEXTS = {
  discardNew: {
    title: 'Descartar cadastro?',
    description: 'O produto em criação será descartado e os dados preenchidos serão perdidos.',
    confirmLabel: 'Descartar',
  },
  created: 'Produto cadastrado com sucesso.',
  updated: 'Produto atualizado com sucesso.',
  failed: (message: string) => message || 'Falha ao salvar o produto.',
} satisfies Record<string, Question | string | ((message: string) => string)>;

export const LOCKED_BY_PROFILE = 'Bloqueado por permissão do perfil atual.';
