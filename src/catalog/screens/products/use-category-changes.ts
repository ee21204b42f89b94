/*
 * Creates, renames and deletes categories, keeping the form's choice in step. Each operation goes
 * through run, which turns refusals and exceptions into one error text and returns null, so the
 * code after it handles success only.
 */
import { useState } from 'react';
import { isSameCategory } from '@/catalog/model/categories.ts';
import { catalogUseCases } from '@/container/catalog.ts';
import { failureMessage } from '@/lib/failures.ts';
import type { Refusal } from '@/lib/refusal.ts';
import { showToast } from '@/ui/index.ts';

interface ChosenCategory {
  categories: readonly string[];
  chosen: string;
  /** For the form behind, which goes on. */
  onSelect: (category: string) => void;
  /** Also ends the choice. */
  select: (category: string) => void;
}

/** Changes the clinic's categories. The chosen one follows. */
export function useCategoryChanges({ categories, chosen, onSelect, select }: ChosenCategory) {
  const [error, setError] = useState('');

  // Clears the previous error before starting. A refusal shows its own message; an exception shows
  // `failed`, followed by the failure's message if there is one.
  async function run<Changed extends { success: true }>(
    operation: () => Promise<Changed | Refusal>,
    failed: string,
  ): Promise<Changed | null> {
    setError('');
    try {
      const result = await operation();
      if (result.success) return result;
      setError(result.message);
    } catch (failure) {
      const message = failureMessage(failure);
      setError(message ? `${failed}: ${message}` : `${failed}.`);
    }
    return null;
  }

  return {
    error,
    async create(category: string) {
      const created = await run(
        () => catalogUseCases.categories.create(category),
        'Falha ao criar a categoria',
      );
      if (!created) return;
      showToast('Categoria criada com sucesso.', 'success');
      select(created.name);
    },
    /** Tells whether it has the new name. */
    async rename(from: string, to: string): Promise<boolean> {
      const renamed = await run(
        () => catalogUseCases.categories.rename(from, to),
        'Falha ao salvar a alteração da categoria',
      );
      if (!renamed) return false;
      const { name, isChanged } = renamed;
      showToast(
        isChanged ? 'Categoria atualizada com sucesso.' : 'Categoria mantida sem alterações.',
        'success',
      );
      // Uses onSelect, not select, so the form gets the new name while the choice stays open.
      if (isChanged && isSameCategory(from, chosen)) onSelect(name);
      return true;
    },
    async remove(category: string) {
      const removed = await run(
        () => catalogUseCases.categories.delete(category),
        'Falha ao excluir a categoria',
      );
      if (!removed) return;
      showToast('Categoria excluída com sucesso.', 'success');
      // Deleting a category that was not chosen leaves the form's value alone.
      if (!isSameCategory(category, chosen)) return;
      // The list still dates from before the deletion, so the deleted name must be skipped: from
      // ['A', 'B'], deleting 'A' selects 'B'. With no other category left, 'Medicamento' is
      // selected.
      select(categories.find((other) => other !== category) ?? 'Medicamento');
    },
  };
}
