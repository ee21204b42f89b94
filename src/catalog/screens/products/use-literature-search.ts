import { useState } from 'react';
import type { LiteratureAnswer, LiteratureQuestion } from '@/catalog/model/literature.ts';
import { catalogUseCases } from '@/container/index.ts';
import { logger } from '@/platform/log.ts';

const YEARS_BACK = 5;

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
    setOutcome((last) => ({ ...(last.answer && { answer: last.answer }) }));
    const minYear = Number(year) || new Date().getFullYear() - YEARS_BACK;
    try {
      const result = await catalogUseCases.literatureSearch.execute({ ...question, minYear });
      if (result.success) setOutcome({ answer: result });
      else setOutcome({ error: result.message, isOffline: result.code === 'OFFLINE' });
    } catch (error) {
      const errorMessage = error instanceof Error ? error.message : 'desconhecido';
      const { activeIngredient } = question;
      logger
        .module('literature-search')
        .error('Falha na busca de literatura.', { errorMessage, activeIngredient });
      setOutcome({ error: errorMessage });
    } finally {
      setLoading(false);
    }
  }

  return { ...outcome, isLoading, year, setYear, search };
}

export type LiteratureSearchState = ReturnType<typeof useLiteratureSearch>;
