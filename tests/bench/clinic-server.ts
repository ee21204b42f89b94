/*
 * Builds a clinic's server for the benchmarks and notes when devices ask it for records. The
 * central server is filled first, through a test device, and the HTTP server is created after
 * that, so filling leaves no trace in the noted times. One port then answers both kinds of
 * request: central calls go to the central server, everything else to the built site.
 */
import { createServer } from 'node:http';
import { createNodeHandler } from '../../server/central/node-handler.ts';
import { createCentralServer } from '../../server/central/server.ts';
import { TestDevice } from '../../server/central/test-device.ts';
import { CENTRAL_PATH, isCentralCall } from '../../server/service-paths.ts';
import { createSite } from '../../server/site.ts';
import { listSyncedRecords } from './synced-records.ts';

export const OWNER_LOGIN = 'helena';
const PUSHED_AT_ONCE = 500;

export interface ClinicServer {
  address: string;
  /** When each device asked for the pages of the feed, in milliseconds; the first device first. */
  pulls: () => number[][];
  close: () => void;
}

/** The central server with a clinic's records, in this process and in memory, and the built application. */
export async function openClinicServer(): Promise<ClinicServer> {
  const central = createCentralServer();
  await fillClinic(new TestDevice(central, 'clinic-office'));
  const pulls = new Map<unknown, number[]>();
  const handleSite = createNodeHandler(createSite('dist/client'));
  const server = createServer((request, response) => {
    if (request.url === `${CENTRAL_PATH}/sync/pull`) {
      const device = request.headers['x-device-id'];
      // A map keeps its keys in the order of their first insertion, so the device that pulled
      // first stays first in pulls(), whatever comes later.
      pulls.set(device, [...(pulls.get(device) ?? []), performance.now()]);
    }
    if (isCentralCall(request.url)) central.handle(request, response, { behind: CENTRAL_PATH });
    else handleSite(request, response);
  });
  // Port 0 lets the system pick a free one; which one it is can be read only once the server
  // listens.
  await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve));
  const address = server.address();
  const port = typeof address === 'object' ? address?.port : address;
  return {
    address: `http://localhost:${port}`,
    pulls: () => [...pulls.values()],
    close: () => server.close(),
  };
}

async function fillClinic(office: TestDevice): Promise<void> {
  await office.registerClinic('serra-azul', OWNER_LOGIN);
  const events = listSyncedRecords().map(({ type, record }) => office.event(type, { ...record }));
  // With 1,200 events this sends 500, 500 and 200.
  for (let first = 0; first < events.length; first += PUSHED_AT_ONCE) {
    const { rejected } = await office.call('/sync/push', {
      events: events.slice(first, first + PUSHED_AT_ONCE),
    });
    // One refused record ends the whole start, so that nothing is measured on a clinic with gaps.
    if (rejected.length > 0) throw new Error(`The server refused ${JSON.stringify(rejected[0])}`);
  }
}
