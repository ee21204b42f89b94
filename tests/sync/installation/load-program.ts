import { fileURLToPath } from 'node:url';
import { compileFunction } from 'node:vm';
import { build } from 'vite';
import type { WindowChannel } from './window-channel.ts';

type ClientProgram = typeof import('./client-program.ts');

/**
 * What the program finds in place of the browser's globals. Each device has its own, so that several of them
 * can run in one thread without sharing a clock, a string store or an identifier.
 */
export interface DeviceGlobals {
  indexedDB: IDBFactory;
  IDBKeyRange: typeof IDBKeyRange;
  localStorage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
  sessionStorage: Pick<Storage, 'getItem'>;
  BroadcastChannel: new (name: string) => WindowChannel;
  crypto: Pick<Crypto, 'randomUUID' | 'getRandomValues' | 'subtle'>;
  fetch: typeof fetch;
  Date: DateConstructor;
  Math: Math;
  setTimeout: (action: () => void, delayMs: number) => () => void;
  clearTimeout: (action: () => void) => void;
  navigator: { locks: unknown };
  console: Pick<Console, 'debug' | 'info' | 'warn' | 'error'>;
}

/** Without a page there are no events, and all windows may sync. */
const ABSENT_GLOBALS = ['window'] as const;

type Evaluate = (...globals: readonly unknown[]) => ClientProgram;

let compiling: Promise<Evaluate> | null = null;

/** Evaluates the client's data layer anew. */
export async function loadProgram(globals: DeviceGlobals): Promise<ClientProgram> {
  compiling ??= compile(Object.keys(globals));
  const evaluate = await compiling;
  // Modules look at `globalThis` too, and the database library changes it.
  const ownGlobals = Object.create(globalThis, Object.getOwnPropertyDescriptors({ Promise, ...globals }));
  for (const name of ABSENT_GLOBALS) ownGlobals[name] = undefined;
  ownGlobals.globalThis = ownGlobals;
  return evaluate(ownGlobals, ...ABSENT_GLOBALS.map(() => undefined), ...Object.values(globals));
}

async function compile(names: readonly string[]): Promise<Evaluate> {
  const code = `${await bundle()}\nreturn program;`;
  const parameters = ['globalThis', ...ABSENT_GLOBALS, ...names];
  const evaluate = compileFunction(code, parameters, { filename: 'client-program.js' });
  return (...globals) => evaluate(...globals);
}

async function bundle(): Promise<string> {
  const entry = fileURLToPath(new URL('client-program.ts', import.meta.url));
  const output = await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    resolve: { tsconfigPaths: true, alias: { dexie: 'dexie/dist/dexie.mjs' } },
    build: {
      write: false,
      minify: false,
      target: 'esnext',
      lib: { entry, formats: ['iife'], name: 'program' },
      rolldownOptions: { external: ['fake-indexeddb'], output: { codeSplitting: false } },
    },
  });
  const [bundled] = Array.isArray(output) ? output : [];
  const [chunk] = bundled?.output ?? [];
  if (!chunk) throw new Error('The client was not bundled.');
  return chunk.code;
}
