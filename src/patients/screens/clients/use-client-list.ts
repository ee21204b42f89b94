import { useMemo, useState } from 'react';
import { useLiveRecords } from '@/app/live-records.ts';
import type { Client } from '@/patients/model/client.ts';
import { countClients, prepareClientSearch, searchClients } from '@/patients/model/client-search.ts';
import { CLIENTS } from '@/patients/widgets/live-patients.ts';

const NO_CLIENTS: readonly Client[] = [];

/** The clinic's clients, and those that the search leaves. */
export function useClientList() {
  const { records, hasFailed, show, reload } = useLiveRecords(CLIENTS);
  const clients = records ?? NO_CLIENTS;
  const [search, setSearch] = useState('');
  const searchable = useMemo(() => prepareClientSearch(clients), [clients]);
  return {
    /** Undefined until they are read. */
    records,
    clients,
    visibleClients: useMemo(() => searchClients(searchable, search), [searchable, search]),
    metrics: useMemo(() => countClients(searchable), [searchable]),
    loading: !records && !hasFailed,
    hasFailed,
    search,
    setSearch,
    showSaved: show,
    reload,
  };
}

export type ClientList = ReturnType<typeof useClientList>;
