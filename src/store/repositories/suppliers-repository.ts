/*
 * Stores suppliers, lists those open for purchases and finds one by the digits of its document.
 */
import { isOneOf } from '@/lib/values.ts';
import type { Supplier } from '@/purchasing/model/supplier.ts';
import { supplierMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';

export class SuppliersRepository extends EntityRepository<'suppliers', Supplier> {
  constructor() {
    super('suppliers', supplierMapper);
  }

  /** Those the clinic may buy from. */
  async listActive(): Promise<Supplier[]> {
    const suppliers = await this.list();
    // Excludes two statuses instead of naming the allowed ones, so a supplier with any other
    // status is listed.
    return suppliers.filter(({ status }) => !isOneOf(['inactive', 'blocked'], status));
  }

  async getByDocumentDigits(digits: string): Promise<Supplier | undefined> {
    // If several suppliers share the digits, the first match is given.
    return (await this.listWhere('documentDigits', digits))[0];
  }
}
