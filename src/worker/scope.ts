/** What this worker uses of its global scope: the compiler's types for workers exclude those for pages. */
export interface WorkerScope {
  readonly clients: OpenPages & { claim(): Promise<void> };
  skipWaiting(): Promise<void>;
  addEventListener<Type extends keyof WorkerEvents>(
    type: Type,
    listener: (event: WorkerEvents[Type]) => void,
  ): void;
}

interface OpenPages {
  matchAll(options: {
    type: 'window';
    includeUncontrolled: true;
  }): Promise<readonly { postMessage(message: unknown): void }[]>;
}

interface WorkerEvents {
  install: LastingEvent;
  activate: LastingEvent;
  fetch: LastingEvent & { readonly request: Request; respondWith(response: Promise<Response>): void };
  message: LastingEvent & { readonly data: unknown };
  sync: LastingEvent & { readonly tag: string };
}

interface LastingEvent {
  /** The browser may end the worker once everything handed in here has completed. */
  waitUntil(work: Promise<unknown>): void;
}
