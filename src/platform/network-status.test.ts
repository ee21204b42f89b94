/*
 * Checks the connection and foreground subscriptions against a stubbed native shell, above all
 * that nothing is heard once they are stopped.
 */
import { stubNativeShell } from '@tests/support/native-shell.ts';
import { afterEach, expect, it, vi } from 'vitest';
import { onAppForeground } from './lifecycle.ts';
import { watchPlatformConnection } from './network-status.ts';

afterEach(() => {
  vi.unstubAllGlobals();
});

it('follows the connection that the native shell reports until it is stopped', async () => {
  const shell = stubNativeShell();
  shell.setConnected(false);
  const heard: boolean[] = [];
  const stop = watchPlatformConnection((connected) => heard.push(connected));
  await vi.waitFor(() => expect(heard).toEqual([false]));
  shell.setConnected(true);
  stop();
  shell.setConnected(false);
  expect(heard).toEqual([false, true]);
});

it('counts as online in a shell that cannot tell', async () => {
  const { plugins } = stubNativeShell();
  // With no plugin to ask, the watcher reports true by itself.
  delete plugins.network;
  const heard: boolean[] = [];
  watchPlatformConnection((connected) => heard.push(connected));
  await vi.waitFor(() => expect(heard).toEqual([true]));
});

it('leaves no listener in the shell when it is stopped before the shell has registered it', async () => {
  const { lifecycle } = stubNativeShell();
  // An empty object is enough to pass the check for a document; the shell's path uses none of its
  // methods.
  vi.stubGlobal('document', {});
  const onForeground = vi.fn();
  // Subscribes and stops in one go, while the registration still waits in a microtask.
  onAppForeground(onForeground)();
  // A timer runs after the pending microtasks, so registration and removal have both had their
  // turn.
  await new Promise((resolve) => setTimeout(resolve));
  lifecycle.emit({ isActive: true });
  expect(lifecycle.listeners.size).toBe(0);
  expect(onForeground).not.toHaveBeenCalled();
});
