import { createId } from '@/lib/ids.ts';
import { listOf, textOr } from '@/lib/stored-values.ts';
import { asPlainObject } from '@/lib/values.ts';
import { logger } from '@/platform/log.ts';
import type { SyncCycleWatch } from '@/sync/model/cycle-watch.ts';
import type { Stores } from './stores.ts';
import type { StoreName } from './tables.ts';
import { letSavesPass } from './transactions.ts';

/** The rows of a table that other devices changed. */
export type PulledRows = (table: StoreName) => readonly string[];

/**
 * What a module does about changes that crossed those of other devices: a step for each visit, client or invoice that the
 * rows concern. One that fails holds up no other.
 */
export type Settlement = (pulled: PulledRows) => AsyncIterable<() => Promise<void>>;

const NOTES = 'pulled-rows:';
const FIRST_PULL = 'first-pull';

/**
 * What came from other devices and has yet to be settled. It lies beside the rows themselves: a page may be closed
 * between their arrival and the end of the pull.
 */
export class UnsettledRows {
  private readonly stores: Pick<Stores, 'appStateKV' | 'clients'>;

  constructor(stores: Pick<Stores, 'appStateKV' | 'clients'>) {
    this.stores = stores;
  }

  /** Where nobody has worked yet, nothing can contradict what comes: the others have settled it. */
  async beginFirstPull(): Promise<void> {
    if ((await this.stores.clients.count()) === 0) await this.stores.appStateKV.put(FIRST_PULL, true);
  }

  /** Call it in the transaction that stores the rows. */
  async note(rows: Partial<Record<StoreName, readonly string[]>>): Promise<void> {
    const { appStateKV } = this.stores;
    if (!(await appStateKV.get(FIRST_PULL))) await appStateKV.put(`${NOTES}${createId('page')}`, rows);
  }

  /** Page by page, each by all of `settlements`. One of which a step failed comes again the next time. */
  async settle(settlements: readonly Settlement[], watch: SyncCycleWatch): Promise<void> {
    const { appStateKV } = this.stores;
    if (await appStateKV.get(FIRST_PULL)) await appStateKV.remove(FIRST_PULL);
    for await (const notes of appStateKV.pagesUnder(NOTES)) {
      for (const { key, value } of notes) {
        watch.signal.throwIfAborted();
        await letSavesPass();
        const rows = asPlainObject(value);
        const pulled: PulledRows = (table) => listOf(rows[table], (id) => textOr(id));
        const outcomes = [];
        for (const settle of settlements) outcomes.push(await takeSteps(settle(pulled)));
        if (outcomes.every(Boolean)) await appStateKV.remove(key);
        watch.progressed();
      }
    }
  }
}

/** False when any of them failed. */
export async function takeSteps(steps: ReturnType<Settlement>): Promise<boolean> {
  let areDone = true;
  try {
    for await (const step of steps) areDone = (await step().then(() => true, reportFailure)) && areDone;
  } catch (error) {
    return reportFailure(error);
  }
  return areDone;
}

function reportFailure(error: unknown): false {
  logger.module('sync').error('Falha ao conferir alterações de outros aparelhos.', { error: String(error) });
  return false;
}
