import { logger } from '@/platform/log.ts';
import { safePersistentStore } from '@/platform/string-store.ts';
import type { RefreshClientNamesUseCase } from './refresh-client-names.ts';

const log = logger.module('clients');

/** The ids of clients whose encounters and bills may still carry the old name, one a line. */
const UNFINISHED_KEY = 'clients:unfinished-renames';

/**
 * Carries a client's new name over to the encounters and bills once the client is saved. A haras has hundreds of them, and
 * nobody should wait for that; what a page that closes leaves undone is finished the next time.
 */
export class ClientRenames {
  private readonly refreshNames: RefreshClientNamesUseCase;

  constructor(refreshNames: RefreshClientNamesUseCase) {
    this.refreshNames = refreshNames;
  }

  /** Before the client is saved: right after it the page may be gone. */
  announce(clientId: string): void {
    storeUnfinished([...readUnfinished(), clientId]);
  }

  async carryOver(clientId: string): Promise<void> {
    try {
      await this.refreshNames.execute(clientId);
      storeUnfinished(readUnfinished().filter((id) => id !== clientId));
    } catch (error) {
      log.warn('Falha ao atualizar o nome do cliente nos atendimentos.', { clientId, error: String(error) });
    }
  }

  async finishInterrupted(): Promise<void> {
    for (const clientId of readUnfinished()) await this.carryOver(clientId);
  }
}

function readUnfinished(): string[] {
  return (safePersistentStore.getItem(UNFINISHED_KEY) ?? '').split('\n').filter(Boolean);
}

function storeUnfinished(clientIds: readonly string[]): void {
  safePersistentStore.setItem(UNFINISHED_KEY, [...new Set(clientIds)].join('\n'));
}
