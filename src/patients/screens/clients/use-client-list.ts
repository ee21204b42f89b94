import { useEffect, useMemo, useRef, useState } from 'react';
import { useLiveRecords } from '@/app/live-records.ts';
import { clientsUseCases } from '@/container/index.ts';
import type { Client } from '@/patients/model/client.ts';
import { countClients, prepareClientSearch, searchClients } from '@/patients/model/client-search.ts';
import { CLIENTS } from '@/patients/widgets/live-patients.ts';
import { logger } from '@/platform/log.ts';

const NO_CLIENTS: readonly Client[] = [];

/** The clinic's clients, and those that the search leaves. */
export function useClientList() {
  const { records, hasFailed, show, reload } = useLiveRecords(CLIENTS);
  const clients = records ?? NO_CLIENTS;
  const [search, setSearch] = useState('');
  const searchable = useMemo(() => prepareClientSearch(clients), [clients]);
  const isRepairDue = useRef(true);

  // Only when the list is opened or asked for anew: joining two entries must not take away the one being edited.
  useEffect(() => {
    if (!records || !isRepairDue.current) return;
    isRepairDue.current = false;
    joinDuplicates(records);
  }, [records]);

  return {
    clients,
    visibleClients: useMemo(() => searchClients(searchable, search), [searchable, search]),
    metrics: useMemo(() => countClients(searchable), [searchable]),
    loading: !records && !hasFailed,
    hasFailed,
    search,
    setSearch,
    showSaved: show,
    reload: () => {
      isRepairDue.current = true;
      return reload();
    },
  };
}

export type ClientList = ReturnType<typeof useClientList>;

async function joinDuplicates(clients: readonly Client[]): Promise<void> {
  try {
    await clientsUseCases.repairClientDuplicates.execute(clients);
  } catch (error) {
    logger.module('clients').error('Falha ao unir cadastros repetidos.', { error: String(error) });
  }
}
