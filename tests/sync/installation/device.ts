import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import {
  DEVICE_ID_STORAGE_KEY,
  DEVICE_KEY_STORAGE_KEY,
  TENANT_ID_STORAGE_KEY,
} from '@/platform/device-values.ts';
import { SYNC_CYCLE_TIMEOUT_MS } from '@/sync/use-cases/cycle/cycle-control.ts';
import { SeededRandom } from '../../support/clinic/random.ts';
import { Life } from './life.ts';
import { type DeviceGlobals, loadProgram } from './load-program.ts';

type Program = Awaited<ReturnType<typeof loadProgram>>;

/** The true time, which no device knows exactly. */
export interface Clock {
  now: number;
}

export interface DeviceSurroundings {
  clock: Clock;
  seed: number;
  tenantId: string;
  deviceKey: string;
  fetch(device: Device, request: Request): Promise<Response>;
}

/** An installation of the application. Its databases outlive every crash. */
export class Device {
  readonly name: string;
  /** How far the device's clock is ahead of the true time, in milliseconds. */
  clockError = 0;
  /** What the application wrote to its console, for whoever looks into a failure. */
  readonly log: string[] = [];
  readonly #surroundings: DeviceSurroundings;
  readonly #random: SeededRandom;
  readonly #texts: Map<string, string>;
  readonly #databases = new IDBFactory();
  #life: Life | null = null;
  #windows: Promise<Program>[] = [];

  constructor(name: string, surroundings: DeviceSurroundings) {
    this.name = name;
    this.#surroundings = surroundings;
    this.#random = new SeededRandom(surroundings.seed);
    this.#texts = new Map([
      [DEVICE_ID_STORAGE_KEY, name],
      [TENANT_ID_STORAGE_KEY, surroundings.tenantId],
      [DEVICE_KEY_STORAGE_KEY, surroundings.deviceKey],
    ]);
  }

  /** The clinic whose data lie here. */
  get tenantId(): string | undefined {
    return this.#texts.get(TENANT_ID_STORAGE_KEY);
  }

  /** Whether it holds a key to the server. */
  get isAdmitted(): boolean {
    return this.#texts.has(DEVICE_KEY_STORAGE_KEY);
  }

  /**
   * Runs the task in a window of the application, which is opened when it isn't open. Null: the application was
   * killed before the end.
   */
  async run<Result>(task: (program: Program) => Promise<Result>, window = 0): Promise<Result | null> {
    if (!this.#life || this.#life.isOver) {
      this.#life = new Life();
      this.#windows = [];
    }
    const life = this.#life;
    this.#windows[window] ??= this.#start(life);
    const work = this.#windows[window].then(task);
    try {
      return await Promise.race([life.end, work]);
    } catch (failure) {
      if (life.isOver) return null;
      throw failure;
    }
  }

  /** What the user has to do once the data under the other windows were deleted. */
  closeOtherWindows(): void {
    this.#windows.length = Math.min(this.#windows.length, 1);
  }

  /** Whatever was under way goes on, but its time is up. */
  sleep(): void {
    for (const reachLimit of this.#life?.timeLimits ?? []) reachLimit();
  }

  /** Kills the application, at once or after a few more transactions. */
  crash(afterTransactions = 0): void {
    if (!this.#life) return;
    if (afterTransactions > 0) this.#life.transactionsLeft = afterTransactions;
    else this.#life.finish();
  }

  async #start(life: Life): Promise<Program> {
    const program = await loadProgram(this.#createGlobals(life));
    await program.start();
    return program;
  }

  #createGlobals(life: Life): DeviceGlobals {
    const { clock, fetch } = this.#surroundings;
    const texts = this.#texts;
    const random = this.#random;
    let ids = 0;
    const now = () => {
      // Nothing is done in no time.
      clock.now += 1;
      return clock.now + this.clockError;
    };
    const never = new Promise<never>(() => {});
    const log = (...parts: unknown[]) => void this.log.push(parts.map(describe).join(' '));
    return {
      indexedDB: life.open(this.#databases),
      IDBKeyRange,
      localStorage: {
        getItem: (key) => texts.get(key) ?? null,
        setItem: (key, text) => void (life.isOver || texts.set(key, text)),
        removeItem: (key) => void (life.isOver || texts.delete(key)),
      },
      sessionStorage: { getItem: () => null },
      BroadcastChannel: life.BroadcastChannel,
      crypto: {
        subtle: QUICK_CRYPTOGRAPHY,
        randomUUID: () => {
          // Digits alone would give two of many thousand records one id.
          ids += 1;
          return `${random.digits(8)}-0-0-0-${ids}`;
        },
        getRandomValues: (bytes) => bytes,
      },
      fetch: async (address, init) => {
        if (life.isOver) return never;
        const answer = await fetch(this, new Request(address, init));
        return life.isOver ? never : answer;
      },
      Date: new Proxy(Date, {
        construct: (target, given, newTarget) =>
          Reflect.construct(target, given.length > 0 ? given : [now()], newTarget),
        get: (target, name) => (name === 'now' ? now : Reflect.get(target, name)),
      }),
      Math: Object.create(Math, { random: { value: () => random.next() } }),
      // Waits of a few seconds are over at once, and others last until the device has slept.
      setTimeout(action, delayMs) {
        if (delayMs < 5_000) setImmediate(action);
        if (delayMs >= SYNC_CYCLE_TIMEOUT_MS) life.timeLimits.add(action);
        return action;
      },
      clearTimeout: (action) => void life.timeLimits.delete(action),
      // No other page could hold one.
      navigator: {
        locks: { request: (_name: string, _options: object, use: (lock: object) => unknown) => use({}) },
      },
      console: { debug: log, info: log, warn: log, error: log },
    };
  }
}

/** Passwords take half a second to check otherwise. */
const QUICK_CRYPTOGRAPHY = new Proxy(crypto.subtle, {
  get: (target, name) => {
    if (name === 'deriveBits') {
      return (given: Pbkdf2Params, key: CryptoKey, length: number) =>
        target.deriveBits({ ...given, iterations: 1 }, key, length);
    }
    const member: unknown = Reflect.get(target, name);
    return typeof member === 'function' ? member.bind(target) : member;
  },
});

function describe(part: unknown): string {
  return typeof part === 'string' ? part : JSON.stringify(part);
}
