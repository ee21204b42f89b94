/*
 * Lets tests plan faults for a device's calls and look at what the server received and stored.
 * Requests pass through disturb, which records them, applies the first fault that fits and
 * otherwise hands them to the given answer function. The control routes fill the list of faults
 * that disturb uses up, and read the requests that it kept. All of this state lives in memory and
 * ends with the object.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { type PlainObject, readNumberField, readStringField } from '@/lib/values.ts';
import { failureResponse, Refusal, type Routes, readJson } from './http.ts';
import type { Journal } from './journal/journal.ts';

/** What happens to a device's next calls of a path. Without a device, to everybody's. */
interface Fault {
  path: string;
  deviceId: string;
  /** "fail" answers with the status and does nothing; "drop" does all and loses the reply. */
  effect: string;
  status: number;
  milliseconds: number;
  callsLeft: number;
}

interface ReceivedRequest {
  path: string;
  deviceId: string;
  body: string;
}

/**
 * The oldest request is forgotten beyond this number, so a long run does not fill the memory.
 */
const KEPT_REQUESTS = 500;

/** Lets tests disturb the server and look into it. It exists only with the start option for it. */
export class TestControls {
  /**
   * This class only reads the map, by login; an unknown login gives a null token.
   */
  readonly resetTokens = new Map<string, string>();
  readonly clientUpdates = new Map<string, PlainObject>();
  readonly routes: Routes = {
    'POST /test/faults': async (request) => this.#addFault(await readJson(request)),
    'POST /test/client-update': async (request) => {
      const body = await readJson(request);
      // Stores the whole body, deviceId included. A second call for the same device replaces the
      // first.
      this.clientUpdates.set(readStringField(body, 'deviceId'), body);
      return { success: true };
    },
    'GET /test/reset-token': (request) => ({
      token: this.resetTokens.get(queryOf(request, 'login')) ?? null,
    }),
    'GET /test/requests': (request) => ({
      requests: this.#received.filter(({ deviceId }) => deviceId === queryOf(request, 'deviceId')),
    }),
    'GET /test/records': (request) => ({ records: this.#listRecords(queryOf(request, 'tenantId')) }),
  };
  readonly #journal: Journal;
  readonly #received: ReceivedRequest[] = [];
  readonly #faults: Fault[] = [];

  constructor(journal: Journal) {
    this.#journal = journal;
  }

  async disturb(request: Request, answer: (request: Request) => Promise<Response>): Promise<Response> {
    const { pathname: path } = new URL(request.url);
    // Control calls are neither recorded nor disturbed, so a test can always plan faults and its
    // own questions don't show up in the list.
    if (path.startsWith('/test/')) return answer(request);
    const deviceId = request.headers.get('X-Device-Id') ?? '';
    const isUpload = request.headers.get('Content-Type')?.startsWith('multipart/');
    // Reads a clone because a body can be read only once, and the handler still needs it. Uploads
    // are listed with an empty body.
    this.#received.push({ path, deviceId, body: isUpload ? '' : await request.clone().text() });
    if (this.#received.length > KEPT_REQUESTS) this.#received.shift();

    // An empty deviceId fits everybody. Faults that are used up stay in the list but are passed
    // over, so several for one path take effect in the order added.
    const fault = this.#faults.find(
      (each) => each.path === path && each.callsLeft > 0 && ['', deviceId].includes(each.deviceId),
    );
    if (!fault) return answer(request);
    // Counted down before the next await, so two calls at the same time cannot both use up the
    // last one.
    fault.callsLeft -= 1;
    // Returns before answer is called, so the request changes nothing, and the fault's delay is
    // not applied either.
    if (fault.effect === 'fail') {
      return failureResponse(new Refusal('Falha pedida pelo teste.', fault.status));
    }
    await wait(fault.milliseconds);
    const reply = await answer(request);
    // Thrown after answer has finished, so the work is done and only the reply is lost. A failed
    // fetch rejects with a TypeError as well.
    if (fault.effect === 'drop') throw new TypeError('The test drops this reply.');
    return reply;
  }

  #addFault(body: PlainObject) {
    const effect = readStringField(body, 'effect');
    if (!['fail', 'delay', 'drop'].includes(effect)) throw new Refusal('effect: fail, delay ou drop.', 400);
    // Without further details a fault hits one call, and a failure answers with 503.
    this.#faults.push({
      path: readStringField(body, 'path'),
      deviceId: readStringField(body, 'deviceId'),
      effect,
      status: readNumberField(body, 'status', 503),
      milliseconds: readNumberField(body, 'milliseconds'),
      callsLeft: readNumberField(body, 'times', 1),
    });
    return { success: true };
  }

  #listRecords(tenantId: string): PlainObject[] {
    const records = this.#journal.table(`records of ${tenantId}`);
    return [...records.entries()].map(([key]) => ({ key, record: records.readBody(key) }));
  }
}

function queryOf(request: Request, name: string): string {
  return new URL(request.url).searchParams.get(name) ?? '';
}
