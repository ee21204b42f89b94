import { expect, it } from 'vitest';
import { findDisagreements } from './agreement.ts';
import { Story } from './story.ts';

it.each([1, 2, 3])('agrees in the end, seed %i', async (seed) => {
  const start = performance.now();
  const story = await Story.begin(seed);
  await story.happen(60);
  const t1 = performance.now();
  await story.settle();
  const t2 = performance.now();
  const found = await findDisagreements(story);
  console.log(seed, (t1 - start) | 0, (t2 - t1) | 0, (performance.now() - t2) | 0, found.length);
  expect(found).toEqual([]);
});
