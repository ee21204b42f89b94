import type { Locator } from '@playwright/test';
import { median } from './median.ts';
import { formatMilliseconds, report } from './results.ts';

/** Between two letters of somebody who types quickly. */
const TYPIST_MS = 120;
/** Nobody notices that a letter took so long. */
const TWO_FRAMES_MS = 2000 / 60;

/**
 * How long a letter takes to stand in the field while somebody types on, whatever the page makes of the letters
 * before it.
 */
export async function reportLetters(what: string, field: Locator, texts: readonly string[]): Promise<void> {
  const times: number[] = [];
  for (const text of texts) {
    const watch = await field.evaluateHandle(watchLetters);
    await field.pressSequentially(text, { delay: TYPIST_MS });
    times.push(...(await watch.evaluate(({ stop }) => stop())));
    await field.clear();
  }
  const usual = median(times);
  report({
    what: `A letter in ${what}`,
    figure: formatMilliseconds(usual),
    comparison: {
      ratio: usual / TWO_FRAMES_MS,
      reference: `two frames; the slowest took ${formatMilliseconds(Math.max(...times))}`,
      limit: 1,
    },
  });
}

/** Runs in the page. */
function watchLetters(field: Element): { stop: () => Promise<number[]> } {
  const times: Promise<number>[] = [];
  const note = ({ timeStamp }: Event) => {
    times.push(
      new Promise((resolve) => {
        // The frame that holds the letter is on the screen only after this callback.
        requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - timeStamp)));
      }),
    );
  };
  field.addEventListener('keydown', note);
  return {
    stop: () => {
      field.removeEventListener('keydown', note);
      return Promise.all(times);
    },
  };
}
