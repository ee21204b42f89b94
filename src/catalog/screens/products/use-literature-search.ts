/*
 * Runs a literature search and holds its outcome for the screen. The hook's search marks loading,
 * clears the last error, and puts in place whatever find returns. Since find turns thrown failures
 * into an outcome too, search reaches the step that ends loading.
 */
import { useState } from 'react';
import type { LiteratureAnswer, LiteratureQuestion } from '@/catalog/model/literature.ts';
import { catalogUseCases } from '@/container/catalog.ts';
import { failureMessage } from '@/lib/failures.ts';
import { logger } from '@/platform/log.ts';

const YEARS_BACK = 5;

const log = logger.module('literature-search');

interface Outcome {
  answer?: LiteratureAnswer;
  error?: string;
  isOffline?: boolean;
}

/** Lives as long as the product's page: what was found shows again for the next dose. */
export function useLiteratureSearch() {
  const [outcome, setOutcome] = useState<Outcome>({});
  const [isLoading, setLoading] = useState(false);
  const [year, setYear] = useState(() => String(new Date().getFullYear() - YEARS_BACK));

  async function search(question: Omit<LiteratureQuestion, 'minYear'>): Promise<void> {
    setLoading(true);
    // Keeps the last answer in view while the new search runs, but drops its error and offline
    // mark.
    setOutcome((last) => ({ ...(last.answer && { answer: last.answer }) }));
    // An empty or non-numeric year gives 0 or NaN, so the default steps in: in 2026 that is 2021.
    const minYear = Number(year) || new Date().getFullYear() - YEARS_BACK;
    setOutcome(await find({ ...question, minYear }));
    setLoading(false);
  }

  return { ...outcome, isLoading, year, setYear, search };
}

async function find(question: LiteratureQuestion): Promise<Outcome> {
  try {
    const result = await catalogUseCases.literatureSearch.execute(question);
    if (result.success) return { answer: result };
    // Being offline is told to the user but not logged as an error.
    if (result.code === 'OFFLINE') return { error: result.message, isOffline: true };
    return reportFailure(result.message, question);
  } catch (failure) {
    return reportFailure(failureMessage(failure), question);
  }
}

function reportFailure(errorMessage: string, { activeIngredient }: LiteratureQuestion): Outcome {
  log.error('Falha na busca de literatura.', { errorMessage, activeIngredient });
  return { error: errorMessage || 'Não foi possível consultar a base científica.' };
}

export type LiteratureSearchState = ReturnType<typeof useLiteratureSearch>;
