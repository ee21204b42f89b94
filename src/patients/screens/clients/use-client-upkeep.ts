import { useEffect } from 'react';
import { clientsUseCases } from '@/container/patients.ts';
import type { Client } from '@/patients/model/client.ts';
import { logger } from '@/platform/log.ts';

/**
 * Puts right what the list would show wrongly. Not while a client is open: joining two entries must not take away
 * the one that is being edited.
 */
export function useClientUpkeep(clients: readonly Client[], isListShown: boolean): void {
  useEffect(() => {
    clientsUseCases.clientRenames.finishInterrupted();
  }, []);

  useEffect(() => {
    if (isListShown) joinDuplicates(clients);
  }, [clients, isListShown]);
}

async function joinDuplicates(clients: readonly Client[]): Promise<void> {
  try {
    await clientsUseCases.repairClientDuplicates.execute(clients);
  } catch (error) {
    logger.module('clients').error('Falha ao unir cadastros repetidos.', { error: String(error) });
  }
}
