import type { Stores } from '@/store/types.ts';
import { buildClientDataExport } from '../model/client-data-export.ts';

export type ExportedStores = Pick<
  Stores,
  | 'clients'
  | 'animals'
  | 'encounters'
  | 'vaccineRecords'
  | 'charges'
  | 'payments'
  | 'installments'
  | 'clientCredits'
  | 'batchCloses'
>;

/** Collects what a client may demand to see and to take along. */
export class LoadClientDataExportUseCase {
  private readonly stores: ExportedStores;

  constructor(stores: ExportedStores) {
    this.stores = stores;
  }

  /** Null when the client doesn't exist; a deleted one still has its rights. */
  async execute(clientId: string) {
    const { stores } = this;
    const subject = await stores.clients.getById(clientId);
    if (!subject) return null;
    const [animals, encounters, charges, installments, clientCredits, batchCloses] = await Promise.all([
      stores.animals.listByClient(clientId),
      stores.encounters.listByClient(clientId),
      stores.charges.listByClient(clientId),
      stores.installments.listByClient(clientId),
      stores.clientCredits.listByClient(clientId),
      stores.batchCloses.listByClient(clientId),
    ]);
    const vaccineRecords = await Promise.all(animals.map(({ id }) => stores.vaccineRecords.listByAnimal(id)));
    const payments = await Promise.all(charges.map(({ id }) => stores.payments.listByCharge(id)));
    return buildClientDataExport({
      subject,
      animals,
      encounters,
      vaccineRecords: vaccineRecords.flat(),
      charges,
      // One that was discarded was never received.
      payments: payments.flat().filter(({ deletedAt }) => !deletedAt),
      installments,
      clientCredits,
      batchCloses,
    });
  }
}
