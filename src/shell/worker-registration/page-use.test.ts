import { expect, it, vi } from 'vitest';
import { reloadOnceNothingIsLost, watchPageUse } from './page-use.ts';

const reload = vi.hoisted(() => vi.fn());
vi.mock('@/app/reload.ts', () => ({ reloadApp: reload }));

it('reloads a page once nothing that was typed there can be lost, whoever typed it', () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  const page = Object.assign(new EventTarget(), { querySelector: () => null });
  vi.stubGlobal('document', page);
  vi.stubGlobal('location', { hash: '#clientes' });
  watchPageUse();
  reloadOnceNothingIsLost();

  // Nobody is signed in: the code for a new password is being looked up in the mailbox.
  page.dispatchEvent(new Event('input'));
  vi.advanceTimersByTime(600_000);
  expect(reload).not.toHaveBeenCalled();

  page.dispatchEvent(new Event('keydown'));
  vi.stubGlobal('location', { hash: '#agenda' });
  vi.advanceTimersByTime(4_000);
  expect(reload).not.toHaveBeenCalled();
  // The new page may take a while to come.
  vi.advanceTimersByTime(10_000);
  expect(reload).toHaveBeenCalledOnce();
});
