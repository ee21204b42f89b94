/*
 * Checks what `FirstSync` does when its cycle fails: whether the stored device key goes or stays,
 * and whether lifecycle triggers are released. The engine is made of mocks whose cycle succeeds or
 * throws a given text, and the key lies in stubbed storage that the test reads back.
 */
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { expect, it, vi } from 'vitest';
import { DEVICE_KEY_STORAGE_KEY } from '@/platform/device-values.ts';
import { FirstSync } from './first-sync.ts';

function createFirstSync(failure?: string) {
  const engine = {
    suppressLifecycleSyncTriggers: vi.fn(),
    releaseLifecycleSyncTriggers: vi.fn(),
    bindLifecycle: vi.fn(),
    refreshSyncFigures: vi.fn(async () => {}),
    hasCaughtUp: vi.fn(() => false),
    runRemoteSyncCycle: vi.fn(async () => {
      if (failure !== undefined) throw new Error(failure);
    }),
  };
  const firstSync = new FirstSync({ engine, isOnline: () => true, hasDeviceKey: () => true });
  return { engine, firstSync };
}

// The first text counts as a rejection only through its 401, since the pattern for invalid keys is
// English; the second has no status and needs that pattern.
it.each([
  ['HTTP 401 em /sync/pull: Chave de dispositivo inválida', false],
  ['Invalid device key', false],
  ['HTTP 500 em /sync/pull: pedido 8401 recusado', true],
  ['Timeout ao acessar /sync/pull', true],
])('after "%s" the device key is kept: %s', async (failure, isKept) => {
  const texts = stubStringStorage().set(DEVICE_KEY_STORAGE_KEY, 'key-1');
  await createFirstSync(failure).firstSync.afterSignIn(vi.fn());
  expect(texts.has(DEVICE_KEY_STORAGE_KEY)).toBe(isKept);
});

it('keeps the key of a sign-in that came while the old one was being refused', async () => {
  const texts = stubStringStorage().set(DEVICE_KEY_STORAGE_KEY, 'key-2');
  const { engine, firstSync } = createFirstSync('HTTP 401 em /sync/pull');
  // The 401 alone would remove the key, so what keeps it here is this answer.
  engine.hasCaughtUp.mockReturnValue(true);
  await firstSync.afterSignIn(vi.fn());
  expect(texts.has(DEVICE_KEY_STORAGE_KEY)).toBe(true);
});

it('hears connection changes again even when the start-up ends early', async () => {
  const { engine, firstSync } = createFirstSync();
  // Fails before the worker is awaited, so only the `finally` block can still release the
  // triggers.
  engine.refreshSyncFigures.mockRejectedValue(new Error('Banco indisponível'));
  await expect(firstSync.afterStartUp(vi.fn(), Promise.resolve())).rejects.toThrow('Banco indisponível');
  expect(engine.runRemoteSyncCycle).not.toHaveBeenCalled();
  expect(engine.releaseLifecycleSyncTriggers).toHaveBeenCalledOnce();
});
