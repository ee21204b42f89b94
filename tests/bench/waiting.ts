import type { Page } from '@playwright/test';

/**
 * How long a person waits: from the click or the key in `act` until `selector` shows another text than
 * before. Measured in the page, so that the test tool's own time stays out.
 */
export async function timeUntilChanged(
  page: Page,
  selector: string,
  act: () => Promise<unknown>,
): Promise<number> {
  // A key that is pressed before the page listens would never be noticed.
  const watch = await page.evaluateHandle(watchForChange, selector);
  await act();
  return watch.evaluate(({ waited }) => waited);
}

/** Runs in the page. The promise stands in an object, or the test tool would wait for it. */
function watchForChange(selector: string): { waited: Promise<number> } {
  const read = () => document.querySelector(selector)?.textContent;
  const before = read();
  let actedAt = Number.NaN;
  const note = ({ timeStamp }: Event) => {
    actedAt = timeStamp;
  };
  for (const event of ['click', 'keydown']) document.addEventListener(event, note, true);
  const waited = new Promise<number>((resolve, reject) => {
    setTimeout(() => reject(new Error(`Nothing changed in ${selector}.`)), 30_000);
    const look = () => {
      const now = read();
      if (now === undefined || now === before) requestAnimationFrame(look);
      // The frame that holds the change is on the screen only after this callback.
      else setTimeout(() => resolve(performance.now() - actedAt));
    };
    look();
  });
  return { waited };
}
