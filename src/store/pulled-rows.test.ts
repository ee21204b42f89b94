/*
 * Drives rows from other devices through noting and settling on a syncing test device. The
 * settlement used here records each client id it is handed and can be made to fail on one of them.
 */
import { aClient } from '@tests/support/records.ts';
import { openSyncingDevice } from '@tests/support/syncing-device.ts';
import { expect, it } from 'vitest';
import type { PulledRows } from './pulled-rows.ts';

it('hands over what came since the first sync, and again what could not be settled', async () => {
  const { changes, unsettled } = await openSyncingDevice();
  const pull = (...ids: string[]) =>
    changes.apply(ids.map((id) => ({ aggregateType: 'clients', record: aClient({ id }) })));
  const watch = { signal: new AbortController().signal, progressed: () => {} };
  const settle = async (failing = '') => {
    const settled: string[] = [];
    async function* settlement(pulled: PulledRows) {
      for (const id of pulled('clients'))
        yield async () => {
          if (id === failing) throw new Error('A faulty record.');
          settled.push(id);
        };
    }
    await unsettled.settle([settlement], watch);
    return settled.sort();
  };

  await unsettled.beginFirstPull();
  await pull('ten years');
  // The page was closed, and the first sync goes on.
  await unsettled.beginFirstPull();
  await pull('of clients');
  // The mark set before the first rows kept both pulls from being noted. This settle also removes
  // it, so the pulls below are noted.
  expect(await settle()).toEqual([]);

  await pull('ana', 'bia');
  await pull('caio');
  expect(await settle('ana')).toEqual(['bia', 'caio']);
  // Notes are kept or dropped by page: the failure of ana kept the page she shares with bia, while
  // the page of caio was removed.
  expect(await settle()).toEqual(['ana', 'bia']);
  expect(await settle()).toEqual([]);
});
