/*
 * Checks that `correctMistypedCosts` hands back the very same product for costs that may be right,
 * however far the next invoice is from them.
 */
import { aProduct } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { normalizeProductBatch } from './batches.ts';
import { correctMistypedCosts } from './mistyped-costs.ts';

const NOW = '2026-03-10T12:00:00.000Z';

it.each([
  ['8 % more', 32.4],
  ['60 % more', 48],
  ['a promotion', 15],
  ['a free box', 0],
  ['a box of twelve that was counted as one', 360],
  ['a box of six whose price covers that of one', 180],
])('leaves goods of R$ 30 at their cost when the next invoice tells of %s', (_, unitCost) => {
  const batches = ['soro', 'nota'].map((sourceReferenceId) =>
    normalizeProductBatch({ quantity: 5, unitCost: 30, sourceReferenceId }, NOW),
  );
  // The lot whose source is the product's own id counts as typed by hand, the other as bought, so
  // the second round tries a product that no invoice has reached.
  for (const lots of [batches, batches.slice(0, 1)]) {
    const product = aProduct({ id: 'soro', salePrice: 200, realCost: 30, lastCost: 30, batches: lots });
    expect(correctMistypedCosts(product, unitCost)).toBe(product);
  }
});
