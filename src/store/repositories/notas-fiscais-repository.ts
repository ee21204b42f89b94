/*
 * Stores notas fiscais and finds them by charge, client, status or time of issue. It also finds
 * the last number used in a series, for which it walks the number index from its upper end instead
 * of loading the table.
 */
import type { NotaFiscal, NotaFiscalStatus } from '@/finance/model/fiscal.ts';
import { normalizeNotaFiscal } from '@/finance/model/fiscal-readers.ts';
import { isFiniteNumber } from '@/lib/values.ts';
import { storedAsIs } from '../mappers.ts';
import { SoftDeletingRepository } from './soft-deleting-repository.ts';

export class NotasFiscaisRepository extends SoftDeletingRepository<'notasFiscais', NotaFiscal> {
  constructor() {
    super('notasFiscais', storedAsIs(normalizeNotaFiscal));
  }

  async listByCharge(chargeId: string): Promise<NotaFiscal[]> {
    return this.listWhere('chargeId', chargeId);
  }

  async listByClient(clientId: string): Promise<NotaFiscal[]> {
    return this.listWhere('clientId', clientId);
  }

  async listByStatus(status: NotaFiscalStatus): Promise<NotaFiscal[]> {
    return this.listWhere('status', status);
  }

  /** The highest number that a service invoice of the series has; a deleted one keeps its number. */
  async getLastNfseNumber(serie: string): Promise<number> {
    const byNumber = this.table.orderBy('number').reverse();
    // Text sorts above numbers in an index, so the walk from the top would meet it first; the
    // check for a finite number passes over it.
    const isCounted = (nota: NotaFiscal) =>
      nota.type === 'nfse' && nota.serie === serie && isFiniteNumber(nota.number);
    // The walk ends at the first match: with 12 in another series and 9 in this one, it passes 12
    // and gives 9.
    const last = await byNumber.filter(isCounted).first();
    // 0 stands for a series without a numbered service invoice.
    return last?.number ?? 0;
  }

  /** By time of issue, both ends included. */
  async listByPeriod(from: string, to: string): Promise<NotaFiscal[]> {
    const rows = await this.table.where('dataEmissao').between(from, to, true, true).toArray();
    // Rows taken straight from the table haven't been through `isListed`, so it is asked here.
    return this.toEntities(rows.filter((row) => this.isListed(row)));
  }
}
