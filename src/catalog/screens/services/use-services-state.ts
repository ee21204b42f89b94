/*
 * Holds what the services screen works on: live records, filters and the service that is open. The
 * counts use the full records and the list uses the filtered ones. A new service opens only after
 * a code has been proposed for it, whereas an existing one opens at once.
 */
import { useMemo, useState } from 'react';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { attempt } from '@/app/outcomes.ts';
import type { ServiceRecord } from '@/catalog/model/billables.ts';
import { countServices, filterServices, type ServiceFilters } from '@/catalog/model/service-list.ts';
import { SERVICES } from '@/catalog/widgets/live-catalog.ts';
import { serviceCatalog } from '@/container/catalog.ts';

/** Without a service it registers a new one, under the proposed code. */
export interface OpenService {
  service?: ServiceRecord | undefined;
  code?: string;
  typed?: unknown;
}

const NO_SERVICES: readonly ServiceRecord[] = [];
const NO_FILTERS: ServiceFilters = { search: '', quickFilter: 'all', status: '' };

/** Data, filters and the open dialog of the services screen. */
export function useServicesState() {
  const live = useLiveRecords(SERVICES);
  const services = live.records ?? NO_SERVICES;
  const [wanted, setWanted] = useState(NO_FILTERS);
  const [open, setOpen] = useState<OpenService | null>(null);

  // Tells whether the dialog was opened. When no code can be proposed, open is left as it was.
  async function create(typed?: unknown): Promise<boolean> {
    const proposed = await attempt(
      async () => ({ code: await serviceCatalog.proposeCode() }),
      'Não foi possível abrir o cadastro do serviço.',
    );
    if (proposed) setOpen({ ...proposed, typed });
    return proposed !== null;
  }

  // While a dialog is open no reader is handed over. A form left behind reopens on its service, or
  // as a new one when there is none.
  useFormLeftBehind('service', open ? undefined : SERVICES.getById, (service, typed) =>
    service ? setOpen({ service, typed }) : create(typed),
  );

  return {
    loading: !live.records && !live.hasFailed,
    hasFailed: live.hasFailed,
    reload: live.reload,
    counts: useMemo(() => countServices(services), [services]),
    listed: useMemo(() => filterServices(services, wanted), [services, wanted]),
    wanted,
    filter: (change: Partial<ServiceFilters>) => setWanted((current) => ({ ...current, ...change })),
    clearFilters: () => setWanted(NO_FILTERS),
    open,
    // Takes no argument on purpose: used directly as a click handler, create would receive the
    // event as typed text.
    create: () => create(),
    edit: (service: ServiceRecord) => setOpen({ service }),
    close: () => setOpen(null),
  };
}

export type ServicesScreenState = ReturnType<typeof useServicesState>;
