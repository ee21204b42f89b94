import { aClient } from '@tests/support/records.ts';
import { openSyncingDevice } from '@tests/support/syncing-device.ts';
import { expect, it } from 'vitest';
import type { PulledRows } from './pulled-rows.ts';

it('hands over what came since the first sync, and again what could not be settled', async () => {
  const { changes, unsettled } = await openSyncingDevice();
  const pull = (id: string) => changes.apply([{ aggregateType: 'clients', record: aClient({ id }) }]);
  const watch = { signal: new AbortController().signal, progressed: () => {} };
  const settle = async (failing = '') => {
    const settled: string[] = [];
    const settlement = async (pulled: PulledRows) => {
      if (pulled('clients').includes(failing)) throw new Error('A faulty record.');
      settled.push(...pulled('clients'));
    };
    await unsettled.settle([settlement], watch);
    return settled.sort();
  };

  await unsettled.beginFirstPull();
  await pull('ten years');
  // The page was closed, and the first sync goes on.
  await unsettled.beginFirstPull();
  await pull('of clients');
  expect(await settle()).toEqual([]);

  await pull('ana');
  await pull('bia');
  expect(await settle('ana')).toEqual(['bia']);
  expect(await settle()).toEqual(['ana']);
  expect(await settle()).toEqual([]);
});
