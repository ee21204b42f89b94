import type { SyncEventEnvelope } from '@/sync/model/envelope.ts';
import type { SeededRandom } from '../support/clinic/random.ts';
import type { FragileServer } from './fragile-server.ts';
import type { Clock, Device } from './installation/device.ts';

/** What goes wrong with a request. */
const TROUBLES = [
  { trouble: 'no-connection', share: 3 },
  { trouble: 'reply-lost', share: 4 },
  { trouble: 'reply-too-late', share: 2 },
  { trouble: 'delivered-again', share: 3 },
  { trouble: 'server-crash', share: 2 },
  { trouble: 'device-crash', share: 2 },
] as const;

interface NetworkOptions {
  server: FragileServer;
  clock: Clock;
  random: SeededRandom;
  /** What happens while a request or its answer is on its way. */
  meanwhile(sender: Device): Promise<void>;
}

/** Carries the requests of all devices. Some get lost, some arrive twice, and nobody waits for them. */
export class PoorNetwork {
  /** How many of a hundred requests meet with trouble. */
  troublePercent = 0;
  /** The server gets every change, and nobody hears of it. */
  losesReplies = false;
  /** Of these kinds of record the server takes no change, for good. */
  refusedKinds: RegExp | null = null;
  /** Requests that brought changes. */
  pushes = 0;
  #isGood = false;
  readonly #options: NetworkOptions;
  readonly #offline = new Set<Device>();
  /** Copies that still wander about. */
  #strays: Request[] = [];

  constructor(options: NetworkOptions) {
    this.#options = options;
  }

  get isPoor(): boolean {
    return this.troublePercent > 0 || this.#offline.size > 0;
  }

  toggle(device: Device): void {
    if (!this.#offline.delete(device)) this.#offline.add(device);
  }

  async whileItWorks(work: () => Promise<void>): Promise<void> {
    this.#isGood = true;
    await work();
    this.#isGood = false;
  }

  recover(): void {
    this.troublePercent = 0;
    this.#offline.clear();
  }

  async carry(device: Device, request: Request): Promise<Response> {
    const { server, clock, random, meanwhile } = this.#options;
    clock.now += random.between(5, 400);
    const isPush = request.url.endsWith('/sync/push');
    if (isPush) this.pushes += 1;
    if (isPush && this.refusedKinds) return this.#refuse(request, this.refusedKinds);
    if (this.#isGood) return server.answer(request);
    const hasTrouble = random.chance(this.troublePercent / 100);
    const trouble = hasTrouble ? random.pickByShare(TROUBLES).trouble : null;
    if (this.#offline.has(device) || trouble === 'no-connection') throw new TypeError('fetch failed');
    if (trouble === 'delivered-again') this.#strays.push(request.clone());
    if (this.isPoor) await meanwhile(device);
    const answer = server.answer(request);
    if (trouble === 'server-crash') await server.crashDuring(answer);
    const response = await answer;
    if (this.isPoor) await meanwhile(device);
    if (trouble === 'device-crash') device.crash();
    if (trouble === 'reply-lost' || (isPush && this.losesReplies)) throw new TypeError('fetch failed');
    if (trouble === 'reply-too-late') throw new DOMException('This operation was aborted', 'AbortError');
    return response;
  }

  async #refuse(request: Request, kinds: RegExp): Promise<Response> {
    const { events }: { events: SyncEventEnvelope[] } = await request.clone().json();
    const isRefused = ({ aggregate }: SyncEventEnvelope) => kinds.test(aggregate.type);
    const rejected = events
      .filter(isRefused)
      .map(({ idempotencyKey }) => ({ idempotencyKey, error: 'Recusado.' }));
    const taken = events.filter((event) => !isRefused(event));
    if (taken.length === 0) return Response.json({ success: true, accepted: [], rejected });
    const { url, method, headers } = request;
    const body = JSON.stringify({ events: taken });
    const answer = await this.#options.server.answer(new Request(url, { method, headers, body }));
    const reply = await answer.json();
    return Response.json({ ...reply, rejected: [...reply.rejected, ...rejected] });
  }

  /** Requests that their devices gave up long ago reach the server after all. */
  async deliverStrays(): Promise<void> {
    const strays = this.#strays;
    this.#strays = [];
    // The server may go down meanwhile, and nobody waits for an answer.
    for (const request of strays) await this.#options.server.answer(request).catch(() => {});
  }
}
