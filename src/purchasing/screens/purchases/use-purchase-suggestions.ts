import { useEffect, useEffectEvent, useState } from 'react';
import type { Product } from '@/catalog/model/product-record.ts';
import { comprasUseCases } from '@/container/purchasing.ts';
import { logger } from '@/platform/log.ts';
import type { PurchaseSuggestion } from '@/purchasing/model/purchase-suggestion.ts';

type Suggestions = ReadonlyMap<string, PurchaseSuggestion>;

const NONE: Suggestions = new Map();

/** For the products in sight; each is worked out once while the dialog is open. */
export function usePurchaseSuggestions(products: readonly Product[]) {
  const [known, setKnown] = useState(NONE);
  const shown = products.map(({ id }) => id).join();

  async function complete(wanted: readonly Product[]): Promise<Suggestions> {
    const missing = wanted.filter(({ id }) => !known.has(id));
    if (missing.length === 0) return known;
    const found = await suggest(missing);
    setKnown((before) => new Map([...before, ...found]));
    return found;
  }

  const completeShown = useEffectEvent(() => complete(products));
  // biome-ignore lint/correctness/useExhaustiveDependencies: other products are shown
  useEffect(() => {
    completeShown();
  }, [shown]);

  return {
    suggestions: known,
    /** Doesn't wait for those of the other products. */
    suggestFor: async (product: Product) => (await complete([product])).get(product.id),
  };
}

async function suggest(products: readonly Product[]): Promise<Suggestions> {
  try {
    return await comprasUseCases.suggestions.execute(products);
  } catch (error) {
    // A product can be ordered without.
    logger.module('purchasing').error('Falha ao calcular sugestões de compra.', { error: String(error) });
    return NONE;
  }
}
