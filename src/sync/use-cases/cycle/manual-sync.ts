import { requestSync } from '@/platform/window-events.ts';
import type { OutboxService } from '../outbox/outbox-service.ts';

export interface ManualSyncDependencies {
  outbox: Pick<OutboxService, 'resetBackoffForManualSync'>;
  /** Tells every open page through the background worker. */
  requestWorkerSync: (reason: string) => Promise<unknown>;
}

/** What the user asks for by hand: this page at once and, by way of the worker, the page that may sync. */
export class ManualSync {
  private readonly deps: ManualSyncDependencies;

  constructor(deps: ManualSyncDependencies) {
    this.deps = deps;
  }

  async request(mode = 'incremental', reason = `manual-${mode}`): Promise<void> {
    await this.deps.outbox.resetBackoffForManualSync();
    await this.deps.requestWorkerSync(`manual-${mode}`);
    requestSync({ reason });
  }
}
