import type { Exam, ServiceRecord } from '@/catalog/model/billables.ts';
import { normalizeInventoryMovement } from '@/catalog/model/movements.ts';
import { normalizeReproductionFicha } from '@/clinical/model/reproduction.ts';
import { FICHA_PARTS, keepWhatWasRecorded } from '@/clinical/model/reproduction-parts.ts';
import { normalizeVaccineRecord } from '@/clinical/model/vaccine-record.ts';
import { normalizeEncounterItem } from '@/encounters/domain/model/item.ts';
import { normalizePrescription } from '@/encounters/workspace/model/prescription.ts';
import { batchCloseFromServer } from '@/finance/model/batch-close.ts';
import { notaFiscalFromServer, notaFiscalItemFromServer } from '@/finance/model/fiscal-readers.ts';
import { addUpSettlements, PAYABLE_PARTS } from '@/finance/model/payable-parts.ts';
import { normalizePayableTitle } from '@/finance/model/payable-title.ts';
import {
  installmentFromServer,
  normalizeClientCredit,
  normalizePayment,
} from '@/finance/model/receivables.ts';
import { normalizeClient } from '@/patients/model/client.ts';
import { normalizePurchaseOrder } from '@/purchasing/model/order-reader.ts';
import type { Supplier } from '@/purchasing/model/supplier.ts';
import type { Stores } from '@/store/types.ts';
import type { FollowUpWriter, OutboxWriter } from '../model/outbox.ts';
import { joinedRecords } from './joined-records.ts';
import { fichasIn } from './keyed-records.ts';
import { syncedAnimals } from './synced-animals.ts';
import { syncedCharges } from './synced-charges.ts';
import { syncedEncounters } from './synced-encounters.ts';
import type { SyncedEntity } from './synced-entity.ts';
import { syncedProducts } from './synced-products.ts';
import { syncedPurchaseDocuments } from './synced-purchase-documents.ts';
import { syncedStays } from './synced-stays.ts';
import { asSent, markSyncedIn, recordsOf } from './table-records.ts';

/**
 * The kinds of record that other devices change too; the pull passes over any other. `outbox` is one without
 * an audit trail: nobody acted.
 */
export function createSyncedRecords(stores: Stores, outbox: FollowUpWriter): SyncedEntity[] {
  const { purchaseOrders, exams } = stores;
  return [
    recordsOf('clients', stores.clients, normalizeClient),
    syncedAnimals(stores.animals, outbox),
    syncedEncounters(stores, outbox),
    recordsOf('encounterItems', stores.encounterItems, normalizeEncounterItem),
    recordsOf('vaccineRecords', stores.vaccineRecords, normalizeVaccineRecord),
    recordsOf('prescriptions', stores.prescriptions, normalizePrescription),
    syncedProducts(stores, outbox),
    syncedServices(stores.serviceRecords),
    { ...recordsOf('exams', exams, asSent<Exam>), markSynced: markSyncedIn(exams) },
    recordsOf('inventoryMovements', stores.inventoryMovements, normalizeInventoryMovement),
    {
      ...recordsOf('purchaseOrders', purchaseOrders, normalizePurchaseOrder),
      markSynced: markSyncedIn(purchaseOrders),
    },
    syncedPurchaseDocuments(stores.xmlImportsKV),
    recordsOf('suppliers', stores.suppliers, asSent<Supplier>),
    joinedRecords(
      {
        table: 'payableTitles',
        store: stores.payableTitles,
        read: normalizePayableTitle,
        parts: PAYABLE_PARTS,
        complete: addUpSettlements,
        readShared: (title) => title,
      },
      { stores, outbox },
    ),
    syncedCharges(stores, outbox),
    recordsOf('payments', stores.payments, normalizePayment),
    ...[
      recordsOf('installments', stores.installments, installmentFromServer),
      recordsOf('batchCloses', stores.batchCloses, batchCloseFromServer),
      recordsOf('clientCredits', stores.clientCredits, normalizeClientCredit),
    ].map((records) => ({ ...records, onPulledDeletion: 'ignore' as const })),
    recordsOf('notasFiscais', stores.notasFiscais, notaFiscalFromServer),
    {
      ...recordsOf('notasFiscaisItems', stores.notasFiscaisItems, notaFiscalItemFromServer),
      whileUnsent: 'apply',
    },
    syncedStays(stores, outbox),
    syncedReproduction(stores, outbox),
  ];
}

/** Other versions name the kind after its table. */
function syncedServices(services: Stores['serviceRecords']): SyncedEntity {
  return {
    ...recordsOf('serviceRecords', services, asSent<ServiceRecord>, 'services'),
    pulledAs: ['services', 'serviceRecords'],
    markSynced: markSyncedIn(services),
  };
}

/** Two vets may write about one mare on the same day. */
function syncedReproduction(stores: Stores, outbox: OutboxWriter): SyncedEntity {
  const fichas = fichasIn(stores.reproducaoKV);
  const records = joinedRecords(
    {
      table: 'reproducaoFichas',
      name: 'reproducao',
      store: fichas,
      read: (record) => ({ ...normalizeReproductionFicha(record), syncStatus: 'synced' }),
      parts: FICHA_PARTS,
      complete: keepWhatWasRecorded,
      readShared: ({ syncStatus: _own, ...ficha }) => ficha,
      finish: (merged) => ({ ...merged, syncStatus: 'pending_update' }),
    },
    { stores, outbox },
  );
  return { ...records, markSynced: markSyncedIn(fichas) };
}
