/*
 * Assembles the writers through which edits to shared records are saved, one `KindWriter` for each
 * kind, all working with the same surroundings. An entry names its table and store and adds
 * options only where the kind differs, such as another name, other event names or a hook that
 * changes the record or its queued change. Stays, fichas and purchase documents lie in key-value
 * stores, so they are wrapped first to offer the writer a store of records.
 */
import { buildStayChange, countStayChange, nameStayChange } from '@/clinical/model/stay-changes.ts';
import { getOrCreateDeviceId, getStoredTenantId } from '@/platform/device-values.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';
import { fichasIn, keyOf, purchaseDocumentsIn, staysIn } from './keyed-records.ts';
import { KindWriter, type RecordKind, type SharedRecord, type WriterSurroundings } from './kind-writer.ts';
import { stampEdits } from './product-edits.ts';

/** The kinds of record that people change and all devices share: a line each, with what is peculiar to it. */
export function createRecordWriters(surroundings: WriterSurroundings & { stores: Stores }): RecordWriters {
  const { stores } = surroundings;
  // Generic so that each entry infers its own record type from its store, which also types the
  // hooks given with it.
  const write = <Entity extends SharedRecord>(kind: RecordKind<Entity>) => new KindWriter(kind, surroundings);
  return {
    clients: write({ table: 'clients', store: stores.clients }),
    animals: write({ table: 'animals', store: stores.animals }),
    encounters: write({ table: 'encounters', store: stores.encounters }),
    encounterItems: write({ table: 'encounterItems', store: stores.encounterItems }),
    vaccineRecords: write({ table: 'vaccineRecords', store: stores.vaccineRecords }),
    prescriptions: write({
      table: 'prescriptions',
      store: stores.prescriptions.withDeleted,
      event: { create: 'upsert' },
    }),
    hospitalizations: write({
      table: 'appState',
      store: staysIn(stores.appStateKV),
      name: 'hospitalizations',
      // The tenant is looked up each time the hook runs, not when the writers are created, so a
      // later change of tenant is taken into account.
      finish: (stay, stored) => countStayChange(stay, stored, getStoredTenantId()),
      // The change is named by comparing the stay with its stored version, so it can say what
      // happened to the stay.
      buildChange: (stay, stored, baseRevision) =>
        buildStayChange(nameStayChange(stay, stored), stay, baseRevision),
    }),
    reproductionFichas: write({
      table: 'reproducaoFichas',
      store: fichasIn(stores.reproducaoKV),
      name: 'reproducao',
      event: { create: 'upsert' },
    }),
    products: write({ table: 'products', store: stores.products, finish: stampEdits }),
    serviceRecords: write({
      table: 'serviceRecords',
      store: stores.serviceRecords,
      name: 'services',
      event: { subject: 'service', upsert: 'update' },
    }),
    exams: write({ table: 'exams', store: stores.exams, event: { subject: 'exam', upsert: 'update' } }),
    inventoryMovements: write({
      table: 'inventoryMovements',
      store: stores.inventoryMovements,
      // Only a movement with no stored version is given this device's id. Saving it again, perhaps
      // on another device, leaves its `deviceId` as it came.
      finish: (movement, stored) => (stored ? movement : { ...movement, deviceId: getOrCreateDeviceId() }),
    }),
    purchaseOrders: write({ table: 'purchaseOrders', store: stores.purchaseOrders }),
    purchaseDocuments: write({
      table: 'xmlImports',
      store: purchaseDocumentsIn(stores.xmlImportsKV),
      event: { subject: 'purchaseDocuments', create: 'upsert' },
      // The copy that is sent carries its key as `id`, replacing any `id` the document has.
      asSent: (document) => ({ ...document, id: keyOf(document) }),
      // The revision number comes from the document itself; no other kind in this list supplies
      // such a reader.
      readRevisionNumber: ({ revisionNumber }) => revisionNumber,
    }),
    suppliers: write({ table: 'suppliers', store: stores.suppliers }),
    payableTitles: write({ table: 'payableTitles', store: stores.payableTitles }),
    charges: write({ table: 'charges', store: stores.charges }),
    payments: write({ table: 'payments', store: stores.payments }),
    installments: write({ table: 'installments', store: stores.installments }),
    batchCloses: write({ table: 'batchCloses', store: stores.batchCloses }),
    clientCredits: write({ table: 'clientCredits', store: stores.clientCredits }),
    notasFiscais: write({ table: 'notasFiscais', store: stores.notasFiscais.withDeleted }),
    notasFiscaisItems: write({ table: 'notasFiscaisItems', store: stores.notasFiscaisItems.withDeleted }),
  };
}
