/*
 * Turns the live client records into a searchable form, from which both the visible rows and the
 * metrics are derived. The search narrows only the rows.
 */
import { useMemo, useState } from 'react';
import { useLiveRecords } from '@/app/live-records.ts';
import type { Client } from '@/patients/model/client.ts';
import { countClients, prepareClientSearch, searchClients } from '@/patients/model/client-search.ts';
import { CLIENTS } from '@/patients/widgets/live-patients.ts';

/**
 * One shared array: a new one on each render would make the memos below run again until the
 * records arrive.
 */
const NO_CLIENTS: readonly Client[] = [];

/** The clinic's clients, and those that the search leaves. */
export function useClientList() {
  const live = useLiveRecords(CLIENTS);
  const clients = live.records ?? NO_CLIENTS;
  const [search, setSearch] = useState('');
  const searchable = useMemo(() => prepareClientSearch(clients), [clients]);
  return {
    ...live,
    clients,
    visibleClients: useMemo(() => searchClients(searchable, search), [searchable, search]),
    metrics: useMemo(() => countClients(searchable), [searchable]),
    loading: !live.records && !live.hasFailed,
    search,
    setSearch,
  };
}
