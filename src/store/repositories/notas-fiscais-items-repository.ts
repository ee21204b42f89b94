/*
 * Stores the items of notas and finds them by the nota they belong to. `deleteByNota` hands the
 * same index to the soft deletion of the base class, with one time taken for the whole call.
 */
import type { NotaFiscalItem } from '@/finance/model/fiscal.ts';
import { normalizeNotaFiscalItem } from '@/finance/model/fiscal-readers.ts';
import { storedAsIs } from '../mappers.ts';
import { SoftDeletingRepository } from './soft-deleting-repository.ts';

export class NotasFiscaisItemsRepository extends SoftDeletingRepository<'notasFiscaisItems', NotaFiscalItem> {
  constructor() {
    super('notasFiscaisItems', storedAsIs(normalizeNotaFiscalItem));
  }

  async listByNota(notaFiscalId: string): Promise<NotaFiscalItem[]> {
    return this.listWhere('notaFiscalId', notaFiscalId);
  }

  async deleteByNota(notaFiscalId: string): Promise<void> {
    await this.softDeleteWhere('notaFiscalId', notaFiscalId, new Date().toISOString());
  }
}
