import type { RecordSource } from '@/app/live-records.ts';
import { suppliersRepository } from '@/container/index.ts';
import type { Supplier } from '../model/supplier.ts';
import { compareSuppliers } from '../model/supplier-lookup.ts';

/** Inactive and blocked ones too: an invoice may come from any of them. */
export const SUPPLIERS: RecordSource<Supplier> = {
  table: 'suppliers',
  listInPages: () => suppliersRepository.pages(),
  getById: (id) => suppliersRepository.getById(id),
  isListed: () => true,
  compare: compareSuppliers,
};
