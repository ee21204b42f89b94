/*
 * Puts the server together: a folder, the journal on top of it, the shared `central` object and
 * the routes that work with it. A request is looked up by method and path, its route runs, and the
 * reply is held back until the journal is synced. The same function serves direct calls and,
 * wrapped in a handler, Node's HTTP requests.
 */
import { randomId } from '@/lib/ids.ts';
import type { Central } from './central.ts';
import { FILES_PATH, fileRoutes } from './files.ts';
import { fiscalRoutes } from './fiscal/fiscal-routes.ts';
import { failureResponse, preflightResponse, Refusal, type Routes, toResponse } from './http.ts';
import { createIdentity } from './identity/identity.ts';
import { identityRoutes } from './identity/identity-routes.ts';
import type { DataFolder } from './journal/data-folder.ts';
import { DiskFolder } from './journal/disk-folder.ts';
import { Journal } from './journal/journal.ts';
import { MemoryFolder } from './journal/memory-folder.ts';
import { createNodeHandler, type NodeHandler } from './node-handler.ts';
import { syncRoutes } from './sync/sync-routes.ts';
import { TestControls } from './test-controls.ts';
import { MAX_FILE_BYTES } from './uploads.ts';

export interface CentralServerOptions {
  /** A path; without one everything is kept in memory. */
  dataFolder?: string | DataFolder;
  /**
   * Adds the test routes and lets the controls step in before each request is answered.
   */
  testControls?: boolean;
  now?: () => Date;
  newId?: () => string;
  print?: (line: string) => void;
}

export interface CentralServer {
  /** Answers without a socket; rejects where a device would see its connection break. */
  fetch(request: Request): Promise<Response>;
  handle: NodeHandler;
  /**
   * Syncs what was written before it closes the folder. It doesn't wait for requests that are
   * still running, so stop those first.
   */
  close(): Promise<void>;
}

export function createCentralServer(options: CentralServerOptions = {}): CentralServer {
  const { dataFolder = new MemoryFolder(), now = () => new Date(), newId = randomId } = options;
  const { print = console.log } = options;
  const folder = typeof dataFolder === 'string' ? new DiskFolder(dataFolder) : dataFolder;
  // Replays the whole journal here, so a damaged one makes the creation of the server fail.
  const journal = new Journal(folder);
  const controls = options.testControls ? new TestControls(journal) : null;
  const central: Central = {
    journal,
    folder,
    now,
    newId,
    // This server sends no e-mail: its console is the mailbox.
    sendResetToken(login, token) {
      print(`Código de recuperação de senha de ${login}: ${token}`);
      controls?.resetTokens.set(login, token);
    },
    clientUpdateFor: (deviceId) => controls?.clientUpdates.get(deviceId) ?? null,
  };
  const answer = createAnswer(central, controls?.routes);
  // Both `fetch` and `handle` go through this, so the controls disturb real connections as well as
  // direct calls.
  const fetch = (request: Request) => (controls ? controls.disturb(request, answer) : answer(request));
  return {
    fetch,
    handle: createNodeHandler(fetch),
    async close() {
      await journal.durable();
      folder.close();
    },
  };
}

function createAnswer(central: Central, testRoutes: Routes = {}): CentralServer['fetch'] {
  const identity = createIdentity(central);
  // Keys are the method, a space and the path. Later groups win over earlier ones with the same
  // key, so a test route can replace a real one.
  const routes: Routes = {
    'GET /health': () => ({
      status: 'ok',
      appEnv: 'ok',
      attachmentBackend: 'r2',
      maxAttachmentBytes: MAX_FILE_BYTES,
    }),
    ...identityRoutes(identity),
    ...syncRoutes(central, identity.devices),
    ...fileRoutes(central, identity.devices),
    ...fiscalRoutes(central),
    ...testRoutes,
  };
  return async (request) => {
    if (request.method === 'OPTIONS') return preflightResponse();
    const { pathname } = new URL(request.url);
    // Addresses of files differ in what follows the prefix, but the table is searched by exact
    // key, so all of them share one.
    const path = pathname.startsWith(FILES_PATH) ? FILES_PATH : pathname;
    try {
      const route = routes[`${request.method} ${path}`];
      if (!route) throw new Refusal('Endereço desconhecido.', 404);
      const reply = toResponse(await route(request));
      // Nobody learns of anything that a crash could still undo, not even another device in its pull.
      await central.journal.durable();
      return reply;
    } catch (failure) {
      // Refusals end here, and so does a failed sync: the route's finished reply is then dropped
      // and the device gets a failure instead.
      return failureResponse(failure);
    }
  };
}
