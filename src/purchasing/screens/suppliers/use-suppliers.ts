/*
 * Keeps what the suppliers screen shares between its parts: the live records, the filters and the
 * dialog that is open. Counts and filtered list are derived from the records, so a live change
 * reaches both, while a change of filter leaves the counts alone. A form left behind reopens the
 * dialog with its input.
 */
import { useMemo, useState } from 'react';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import type { Supplier } from '@/purchasing/model/supplier.ts';
import { countSuppliers, filterSuppliers, type SupplierFilters } from '@/purchasing/model/supplier-list.ts';
import { SUPPLIERS } from '@/purchasing/widgets/live-suppliers.ts';

/**
 * A constant rather than a new [] per render, which would make both memos below recalculate each
 * time.
 */
const NO_SUPPLIERS: readonly Supplier[] = [];
const NO_FILTERS: SupplierFilters = { search: '', quickFilter: 'all', status: '' };

interface OpenSupplier {
  /** Without one, a new supplier is registered. */
  supplier?: Supplier | undefined;
  typed?: unknown;
}

/** Data, filters and the open dialog of the suppliers screen. */
export function useSuppliers() {
  const live = useLiveRecords(SUPPLIERS);
  const suppliers = live.records ?? NO_SUPPLIERS;
  const [wanted, setWanted] = useState(NO_FILTERS);
  const [open, setOpen] = useState<OpenSupplier | null>(null);

  // Passes no reader while a dialog is open. Unlike a missing order, a missing supplier still
  // opens the dialog, as a new supplier has no record yet.
  useFormLeftBehind('supplier', open ? undefined : SUPPLIERS.getById, (supplier, typed) =>
    setOpen({ supplier, typed }),
  );

  return {
    ...live,
    loading: !live.records && !live.hasFailed,
    counts: useMemo(() => countSuppliers(suppliers), [suppliers]),
    listed: useMemo(() => filterSuppliers(suppliers, wanted), [suppliers, wanted]),
    wanted,
    // Merges into the current filters, so a caller names just what it changes.
    filter: (change: Partial<SupplierFilters>) => setWanted((current) => ({ ...current, ...change })),
    clearFilters: () => setWanted(NO_FILTERS),
    open,
    // An object without a supplier means a new one; null means that the dialog is closed.
    create: () => setOpen({}),
    edit: (supplier: Supplier) => setOpen({ supplier }),
    close: () => setOpen(null),
  };
}

export type SuppliersScreen = ReturnType<typeof useSuppliers>;
