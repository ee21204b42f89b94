/*
 * Builds the list that tells the sync how each kind of record is taken in, looked up and settled
 * after a refusal. A line names a table, its store and a reader that turns the server's record
 * into an entity; `receive` makes a `SyncedEntity` of these, either joining two versions or
 * replacing one by the other. Kinds with rules of their own come from their own functions, or have
 * single properties laid over what `receive` returns. The list holds no records itself: the stores
 * and the outbox are shared by the entries that need them.
 */
import type { Exam, ServiceRecord } from '@/catalog/model/billables.ts';
import { normalizeInventoryMovement } from '@/catalog/model/movements.ts';
import { normalizeReproductionFicha } from '@/clinical/model/reproduction.ts';
import { keepWhatWasRecorded } from '@/clinical/model/reproduction-parts.ts';
import { normalizeVaccineRecord } from '@/clinical/model/vaccine-record.ts';
import { normalizeEncounterItem } from '@/encounters/domain/model/item.ts';
import { normalizePrescription } from '@/encounters/domain/model/prescription.ts';
import { batchCloseFromServer } from '@/finance/model/batch-close.ts';
import { addUpUses } from '@/finance/model/client-credit-rules.ts';
import { notaFiscalFromServer, notaFiscalItemFromServer } from '@/finance/model/fiscal-readers.ts';
import { addUpSettlements } from '@/finance/model/payable-parts.ts';
import { normalizePayableTitle } from '@/finance/model/payable-title.ts';
import {
  installmentFromServer,
  normalizeClientCredit,
  normalizePayment,
} from '@/finance/model/receivables.ts';
import { normalizeClient } from '@/patients/model/client.ts';
import { clientSearchText } from '@/patients/model/client-form.ts';
import { isErasedBlindly, joinClientVersions } from '@/patients/model/client-versions.ts';
import { addUpLines } from '@/purchasing/model/order-parts.ts';
import { normalizePurchaseOrder } from '@/purchasing/model/order-reader.ts';
import type { Supplier } from '@/purchasing/model/supplier.ts';
import type { Stores } from '@/store/types.ts';
import { isMergedKind } from '../model/merged-kinds.ts';
import type { FollowUpWriter } from '../model/outbox.ts';
import { type JoinedKind, joinedRecords } from './joined-records.ts';
import { fichasIn } from './keyed-records.ts';
import type { SharedRecord } from './kind-writer.ts';
import { syncedAnimals } from './synced-animals.ts';
import { syncedCharges } from './synced-charges.ts';
import { syncedEncounters } from './synced-encounters.ts';
import type { SyncedEntity } from './synced-entity.ts';
import { syncedProducts } from './synced-products.ts';
import { syncedPurchaseDocuments } from './synced-purchase-documents.ts';
import { syncedStays } from './synced-stays.ts';
import { asSent, recordsOf } from './table-records.ts';

/**
 * The kinds of record that other devices change too, a line each; the pull passes over any other. `outbox` is one
 * without an audit trail: nobody acted.
 */
export function createSyncedRecords(stores: Stores, outbox: FollowUpWriter): SyncedEntity[] {
  // The merged kinds are listed by kind name, so `services` is looked up and not its table
  // `serviceRecords`; without a name the table stands for both. A kind outside that list gets only
  // its table, store, reader and name: `complete`, `finish`, `isDecided` and `takesLaterDeletion`
  // have no effect on it. Giving a line one of these is therefore not enough to have its versions
  // joined.
  const receive = <Entity extends SharedRecord>(kind: JoinedKind<Entity>) =>
    isMergedKind(kind.name ?? kind.table)
      ? joinedRecords(kind, { stores, outbox })
      : recordsOf(kind.table, kind.store, kind.read, kind.name);
  // A refused push is settled by the first entry whose `settledAs` holds its name, so no two
  // entries may share one. Where an entry is spread, what follows the spread wins: `services` is
  // pulled under two names but keeps the `settledAs` it was given. Installments, batch closes and
  // client credits go through one `map`, which makes a deletion pulled from another device leave
  // them as they are, whichever way `receive` built them.
  return [
    receive({
      table: 'clients',
      store: stores.clients,
      read: normalizeClient,
      complete: joinClientVersions,
      isDecided: isErasedBlindly,
      // The search text is derived from other fields of the client. It is worked out again from
      // the joined client, since the text of either version may describe values that the join
      // didn't keep.
      finish: (client) => ({ ...client, normalizedSearch: clientSearchText(client) }),
    }),
    syncedAnimals(stores, outbox),
    syncedEncounters(stores, outbox),
    receive({ table: 'encounterItems', store: stores.encounterItems, read: normalizeEncounterItem }),
    receive({
      table: 'vaccineRecords',
      store: stores.vaccineRecords,
      read: normalizeVaccineRecord,
      // A corrected visit edits them too, and knows nothing of a vaccination that was removed.
      takesLaterDeletion: true,
    }),
    receive({ table: 'prescriptions', store: stores.prescriptions, read: normalizePrescription }),
    syncedProducts(stores, outbox),
    {
      ...receive({
        table: 'serviceRecords',
        name: 'services',
        store: stores.serviceRecords,
        read: asSent<ServiceRecord>,
      }),
      // Other versions name the kind after its table.
      pulledAs: ['services', 'serviceRecords'],
    },
    receive({ table: 'exams', store: stores.exams, read: asSent<Exam> }),
    receive({
      table: 'inventoryMovements',
      store: stores.inventoryMovements,
      read: normalizeInventoryMovement,
    }),
    receive({
      table: 'purchaseOrders',
      store: stores.purchaseOrders,
      read: normalizePurchaseOrder,
      complete: addUpLines,
    }),
    syncedPurchaseDocuments(stores.xmlImportsKV, outbox),
    receive({ table: 'suppliers', store: stores.suppliers, read: asSent<Supplier> }),
    receive({
      table: 'payableTitles',
      store: stores.payableTitles,
      read: normalizePayableTitle,
      complete: addUpSettlements,
    }),
    syncedCharges(stores, outbox),
    receive({ table: 'payments', store: stores.payments, read: normalizePayment }),
    ...[
      receive({ table: 'installments', store: stores.installments, read: installmentFromServer }),
      receive({ table: 'batchCloses', store: stores.batchCloses, read: batchCloseFromServer }),
      receive({
        table: 'clientCredits',
        store: stores.clientCredits,
        read: normalizeClientCredit,
        complete: addUpUses,
      }),
    ].map((records) => ({ ...records, onPulledDeletion: 'ignore' as const })),
    receive({ table: 'notasFiscais', store: stores.notasFiscais, read: notaFiscalFromServer }),
    {
      ...receive({
        table: 'notasFiscaisItems',
        store: stores.notasFiscaisItems,
        read: notaFiscalItemFromServer,
      }),
      whileUnsent: 'apply',
    },
    syncedStays(stores, outbox),
    // Two vets may write about one mare on the same day.
    receive({
      table: 'reproducaoFichas',
      name: 'reproducao',
      store: fichasIn(stores.reproducaoKV),
      read: normalizeReproductionFicha,
      complete: keepWhatWasRecorded,
    }),
  ];
}
