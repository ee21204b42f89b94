import { useEffect, useEffectEvent, useState } from 'react';
import type { Product } from '@/catalog/model/types.ts';
import { comprasUseCases } from '@/container/index.ts';
import { logger } from '@/platform/log.ts';
import type { PurchaseSuggestion } from '@/purchasing/model/purchase-suggestion.ts';

const NONE: ReadonlyMap<string, PurchaseSuggestion> = new Map();

/** For the products in sight; each is worked out once while the dialog is open. */
export function usePurchaseSuggestions(
  products: readonly Product[],
): ReadonlyMap<string, PurchaseSuggestion> {
  const [known, setKnown] = useState(NONE);
  const shown = products.map(({ id }) => id).join();

  const complete = useEffectEvent(async () => {
    const missing = products.filter(({ id }) => !known.has(id));
    if (missing.length === 0) return;
    try {
      const found = await comprasUseCases.suggestions.execute(missing);
      setKnown((before) => new Map([...before, ...found]));
    } catch (error) {
      // The product can be ordered without.
      logger.module('purchasing').error('Falha ao calcular sugestões de compra.', { error: String(error) });
    }
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: other products are shown
  useEffect(() => {
    complete();
  }, [shown]);

  return known;
}
