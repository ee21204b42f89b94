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
  const waiting = page.evaluate(waitForChange, selector);
  await act();
  return waiting;
}

function waitForChange(selector: string): Promise<number> {
  const read = () => document.querySelector(selector)?.textContent;
  const before = read();
  let actedAt = Number.NaN;
  const note = ({ timeStamp }: Event) => {
    actedAt = timeStamp;
  };
  for (const event of ['click', 'keydown']) document.addEventListener(event, note, true);
  return new Promise((resolve) => {
    const look = () => {
      const now = read();
      if (now === undefined || now === before) requestAnimationFrame(look);
      // The frame that holds the change is on the screen only after this callback.
      else setTimeout(() => resolve(performance.now() - actedAt));
    };
    look();
  });
}
