import type { MemoryFolder } from '../../server/central/journal/memory-folder.ts';
import { type CentralServer, createCentralServer } from '../../server/central/server.ts';
import type { SeededRandom } from '../support/clinic/random.ts';
import type { Clock } from './installation/device.ts';
import { Receipts } from './receipts.ts';

/** The clinics' server, which loses power now and then. */
export class FragileServer {
  readonly problems: string[] = [];
  readonly #receipts = new Receipts();
  #folder: MemoryFolder;
  #server: CentralServer;
  readonly #clock: Clock;
  readonly #random: SeededRandom;

  constructor(folder: MemoryFolder, clock: Clock, random: SeededRandom) {
    this.#clock = clock;
    this.#random = random;
    this.#folder = folder.afterCrash();
    this.#server = this.#start();
  }

  /** Fails when the server went down before it had answered. */
  async answer(request: Request): Promise<Response> {
    const server = this.#server;
    const copy = request.clone();
    const response = await server.fetch(request);
    if (server !== this.#server) throw new TypeError('fetch failed: connection reset');
    if (response.status === 500) this.problems.push(`The server failed at ${request.url}.`);
    if (request.url.endsWith('/sync/push')) {
      this.problems.push(...(await this.#receipts.findRepeated(copy, response.clone())));
    }
    return response;
  }

  /** Comes back at once, with what had reached the disk. */
  crash(): void {
    this.#folder = this.#folder.afterCrash(this.#random.between(0, 500));
    this.#server = this.#start();
  }

  /** Somewhere between the first look at the request and the answer. */
  async crashDuring(answer: Promise<unknown>): Promise<void> {
    answer.catch(() => {});
    for (let step = this.#random.between(0, 12); step > 0; step -= 1) await null;
    this.crash();
  }

  #start(): CentralServer {
    const random = this.#random;
    return createCentralServer({
      dataFolder: this.#folder,
      now: () => new Date(this.#clock.now),
      newId: () => random.id('server'),
    });
  }
}
