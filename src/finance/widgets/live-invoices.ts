/*
 * Tells a live list how to load, filter and order the invoices; deleted ones are not listed.
 */
import type { RecordSource } from '@/app/live-records.ts';
import { notasFiscaisRepository } from '@/container/index.ts';
import type { NotaFiscal } from '@/finance/model/fiscal.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';

/** The clinic's service invoices, the newest first. */
export const INVOICES: RecordSource<NotaFiscal> = {
  table: 'notasFiscais',
  listInPages: () => notasFiscaisRepository.pages(),
  getById: (id) => notasFiscaisRepository.getById(id),
  isListed: ({ deletedAt }) => !deletedAt,
  // The operands are swapped to put later dates first; invoices of the same date go by ascending
  // id.
  compare: (a, b) => compareCodeUnits(b.dataEmissao, a.dataEmissao) || compareCodeUnits(a.id, b.id),
};
