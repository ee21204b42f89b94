/*
 * Checks that a failed first registration neither rejects nor ends the attempts: the periodic look
 * registers again.
 */
import { expect, it, vi } from 'vitest';
import { registerBackgroundWorker } from './register.ts';

it('registers the worker later when its script got lost on the way', async () => {
  vi.useFakeTimers({ toFake: ['setInterval'] });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const register = vi.fn<() => Promise<object>>().mockRejectedValueOnce(new TypeError('Failed to fetch'));
  register.mockResolvedValue({ update: async () => {} });
  // With a null `controller`, no files are fetched for offline use; the first `register` rejects,
  // so `ready` isn't reached.
  vi.stubGlobal('navigator', { serviceWorker: { controller: null, register, addEventListener() {} } });

  await registerBackgroundWorker();
  expect(register).toHaveBeenCalledOnce();
  vi.advanceTimersByTime(60_000);
  expect(register).toHaveBeenCalledTimes(2);
});
