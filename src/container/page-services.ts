import type { PlainObject } from '@/lib/values.ts';

/** What the sync needs of the running page. A test, or a page that is still starting, has none of it. */
export interface PageServices {
  requestWorkerSync(reason: string): Promise<unknown>;
  setRequiredClientUpdate(notice: PlainObject | null): void;
}

let connected: PageServices | null = null;

export function connectPageServices(services: PageServices): void {
  connected = services;
}

export const pageServices: PageServices = {
  requestWorkerSync: async (reason) => connected?.requestWorkerSync(reason) ?? false,
  setRequiredClientUpdate: (notice) => connected?.setRequiredClientUpdate(notice),
};
