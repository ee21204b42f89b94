/*
 * Builds the writers through which people's changes to shared records are stored and queued, and
 * says for each kind how versions from other devices are read and merged. `createKinds` passes one
 * entry of settings per kind to `SharedKind`, along with the same stores, outbox and transactions.
 * On the way out, `finish`, `asSent`, `event` and `buildChange` shape the record and its queued
 * change; on the way in, `read` normalizes it and `receive` adapts the usual handling. `versions`
 * is either a set of merge rules or a word for kinds whose versions stand whole.
 */
import { BILLABLE_PARTS, type Exam, type ServiceRecord } from '@/catalog/model/billables.ts';
import { normalizeInventoryMovement } from '@/catalog/model/movements.ts';
import { normalizeProduct } from '@/catalog/model/product.ts';
import {
  isHospitalizationRecord,
  normalizeHospitalization,
} from '@/clinical/model/hospitalization-record.ts';
import { normalizeReproductionFicha } from '@/clinical/model/reproduction.ts';
import { FICHA_PARTS, keepWhatWasRecorded } from '@/clinical/model/reproduction-parts.ts';
import { buildStayChange, countStayChange, nameStayChange } from '@/clinical/model/stay-changes.ts';
import { keepWhatWasDone, STAY_PARTS } from '@/clinical/model/stay-parts.ts';
import { normalizeVaccineRecord, VACCINATION_PARTS } from '@/clinical/model/vaccine-record.ts';
import { isChildEncounter } from '@/encounters/domain/model/animal-group.ts';
import { normalizeEncounter } from '@/encounters/domain/model/encounter.ts';
import { ENCOUNTER_PARTS } from '@/encounters/domain/model/encounter-parts.ts';
import {
  asOthersReadEncounter,
  joinEncounterVersions,
} from '@/encounters/domain/model/encounter-versions.ts';
import { normalizeEncounterItem } from '@/encounters/domain/model/item.ts';
import { ITEM_PARTS } from '@/encounters/domain/model/item-parts.ts';
import { joinItemVersions } from '@/encounters/domain/model/item-versions.ts';
import { normalizePrescription } from '@/encounters/domain/model/prescription.ts';
import { batchCloseFromServer } from '@/finance/model/batch-close.ts';
import { normalizeCharge } from '@/finance/model/charge.ts';
import { BATCH_PARTS, CHARGE_PARTS, CREDIT_PARTS } from '@/finance/model/charge-parts.ts';
import { joinChargeVersions } from '@/finance/model/charge-versions.ts';
import { addUpUses } from '@/finance/model/client-credit-rules.ts';
import { notaFiscalFromServer, notaFiscalItemFromServer } from '@/finance/model/fiscal-readers.ts';
import { addUpSettlements, PAYABLE_PARTS } from '@/finance/model/payable-parts.ts';
import { normalizePayableTitle } from '@/finance/model/payable-title.ts';
import {
  installmentFromServer,
  normalizeClientCredit,
  normalizePayment,
} from '@/finance/model/receivables.ts';
import { normalizeAnimal } from '@/patients/model/animal.ts';
import { asOthersReadAnimal, joinAnimalVersions } from '@/patients/model/animal-versions.ts';
import { normalizeClient } from '@/patients/model/client.ts';
import { clientSearchText } from '@/patients/model/client-form.ts';
import { isErasedBlindly, joinClientVersions } from '@/patients/model/client-versions.ts';
import { animalSearchText } from '@/patients/model/owner-shares.ts';
import { ANIMAL_PARTS, CLIENT_PARTS } from '@/patients/model/patient-parts.ts';
import { getOrCreateDeviceId, getStoredTenantId } from '@/platform/device-values.ts';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import { addUpLines, ORDER_PARTS } from '@/purchasing/model/order-parts.ts';
import { normalizePurchaseOrder } from '@/purchasing/model/order-reader.ts';
import { SUPPLIER_PARTS, type Supplier } from '@/purchasing/model/supplier.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';
import type { FollowUpWriter } from '@/sync/model/outbox.ts';
import { fichasIn, keyOf, purchaseDocumentsIn, staysIn } from './keyed-records.ts';
import type { Kind, SharedRecord } from './kind.ts';
import type { WriterSurroundings } from './kind-writer.ts';
import { stampEdits } from './product-edits.ts';
import { SharedKind } from './shared-kind.ts';
import type { SyncedEntity } from './synced-entity.ts';
import { syncedProducts } from './synced-products.ts';
import { syncedPurchaseDocuments } from './synced-purchase-documents.ts';
import { asSent } from './table-records.ts';

/**
 * A single writer gets by with three stores. The kinds need all of them, since each entry picks
 * its own table and some records lie in tables of named values.
 */
export interface KindSurroundings extends WriterSurroundings {
  stores: Stores;
  /**
   * Besides the writers, the receiving sides of products and purchase documents are handed this
   * outbox, which is why a plain `OutboxWriter` isn't enough.
   */
  outbox: FollowUpWriter;
}

/**
 * The kinds of record that people change and all devices of the clinic share: an entry each. The pull passes over any
 * other. The clinic's profile, its agenda and the accepted terms are stored in ways of their own: see `synced.ts` of
 * their modules.
 */
export function createKinds(surroundings: KindSurroundings) {
  const { stores, outbox } = surroundings;
  // Writer and receiver share this one store, so that both find a document under the key that
  // `keyOf` gives it.
  const purchaseDocuments = purchaseDocumentsIn(stores.xmlImportsKV);
  // Generic, so that each entry's entity type is inferred from its own store, reader and rules: a
  // reader for another type doesn't compile.
  const share = <Entity extends SharedRecord>(kind: Kind<Entity>) => new SharedKind(kind, surroundings);
  // The keys are the names by which the program asks for a writer; the server knows a kind by
  // `name` or, failing that, by `table`. Renaming either also changes where known revisions and
  // waiting changes are looked up. `event` replaces single words only: an edited service is queued
  // as `sync.service.update`, a new one as `sync.service.create`, both still under the kind
  // `services`. `satisfies` at the end checks the set against `RecordWriters` without widening the
  // entries' types.
  return {
    clients: share({
      table: 'clients',
      store: stores.clients,
      earlierNames: ['client'],
      label: 'Cliente',
      read: normalizeClient,
      versions: {
        ...CLIENT_PARTS,
        complete: joinClientVersions,
        isDecided: isErasedBlindly,
        // The search text is derived from other fields. A merge may take these from both versions,
        // so the text that either version brought along could fit neither; it is computed anew
        // from the merged client.
        finish: (client) => ({ ...client, normalizedSearch: clientSearchText(client) }),
      },
    }),
    animals: share({
      table: 'animals',
      store: stores.animals,
      earlierNames: ['animal'],
      label: 'Animal',
      read: normalizeAnimal,
      versions: {
        ...ANIMAL_PARTS,
        complete: joinAnimalVersions,
        readShared: asOthersReadAnimal,
        // Derived from the merged animal for the same reason as a client's search text.
        finish: (animal) => ({ ...animal, normalizedSearch: animalSearchText(animal) }),
      },
    }),
    encounters: share({
      table: 'encounters',
      store: stores.encounters,
      earlierNames: ['encounter'],
      label: 'Atendimento',
      read: normalizeEncounter,
      versions: {
        ...ENCOUNTER_PARTS,
        complete: joinEncounterVersions,
        readShared: asOthersReadEncounter,
        // An animal's part of a visit copies the visit's texts: whoever chose there would be asked again for each animal.
        isDecided: ({ own }) => isChildEncounter(own),
        // Only copies of a visit's parts are deleted: its next change of status writes them anew.
        takesLaterDeletion: true,
      },
    }),
    encounterItems: share({
      table: 'encounterItems',
      store: stores.encounterItems,
      earlierNames: ['encounteritem'],
      label: 'Item de atendimento',
      read: normalizeEncounterItem,
      versions: { ...ITEM_PARTS, complete: joinItemVersions },
    }),
    vaccineRecords: share({
      table: 'vaccineRecords',
      store: stores.vaccineRecords,
      earlierNames: ['vaccinerecord'],
      label: 'Vacinação',
      read: normalizeVaccineRecord,
      // A corrected visit edits them too, and knows nothing of a vaccination that was removed.
      versions: { ...VACCINATION_PARTS, takesLaterDeletion: true },
    }),
    prescriptions: share({
      table: 'prescriptions',
      store: stores.prescriptions.withDeleted,
      label: 'Prescrição',
      event: { create: 'upsert' },
      read: normalizePrescription,
      versions: 'none-gives-way',
    }),
    hospitalizations: share({
      table: 'appState',
      store: staysIn(stores.appStateKV),
      name: 'hospitalizations',
      label: 'Internação',
      read: normalizeHospitalization,
      // One person is at the stall, another at the desk: each writes into the same stay.
      versions: {
        ...STAY_PARTS,
        complete: keepWhatWasDone,
        // It differs between two devices that know the same: they would send each other the stay for ever.
        readShared: ({ revisionNumber: _count, ...stay }) => stay,
        // A merged stay is a new revision, so it counts on from the higher of the two: own 4 and
        // the server's 6 give 7. Taking over either number would give two different contents the
        // same count.
        finish: (merged, { own, servers }) => ({
          ...merged,
          revisionNumber: Math.max(own.revisionNumber, servers.revisionNumber) + 1,
        }),
      },
      // This one runs when people edit a stay, while the `finish` within `versions` is for merged
      // ones. The writer calls it after dating the change and before stamping it, so that whatever
      // it adds is stamped, stored and sent with the edit. The tenant is read at each change, not
      // once when the kinds are built.
      finish: (stay, stored) => countStayChange(stay, stored, getStoredTenantId()),
      // With this in place the writer leaves its own event words, repeat keys and place in the
      // queue aside: what is queued is what `buildStayChange` returns, plus the replaced fields.
      // The name is chosen by comparing the stay with the stored one. Where no revision is known,
      // `baseRevision` arrives as `NO_REVISION`.
      buildChange: (stay, baseRevision, stored) =>
        buildStayChange(nameStayChange(stay, stored), stay, baseRevision),
      // The spread has to come first: the `storePulled` below replaces the one that it copies.
      receive: (usual) => ({
        ...ignoringDeletions(usual),
        // Whatever isn't a stay is dropped before the usual handling sees it. That is still called
        // when nothing remains, with an empty list.
        storePulled: (pulled) => usual.storePulled(pulled.filter(isHospitalizationRecord)),
      }),
    }),
    reproductionFichas: share({
      table: 'reproducaoFichas',
      store: fichasIn(stores.reproducaoKV),
      name: 'reproducao',
      earlierNames: ['reproducaoequina'],
      label: 'Ficha de reprodução',
      event: { create: 'upsert' },
      read: normalizeReproductionFicha,
      // Two vets may write about one mare on the same day.
      versions: { ...FICHA_PARTS, complete: keepWhatWasRecorded },
    }),
    products: share({
      table: 'products',
      store: stores.products,
      earlierNames: ['product'],
      label: 'Produto',
      read: normalizeProduct,
      versions: 'later-stands',
      finish: stampEdits,
      // Sales are counted lot by lot.
      receive: (usual) => syncedProducts(usual, stores, outbox),
    }),
    serviceRecords: share({
      table: 'serviceRecords',
      store: stores.serviceRecords,
      name: 'services',
      earlierNames: ['service'],
      label: 'Serviço',
      event: { subject: 'service', upsert: 'update' },
      read: asSent<ServiceRecord>,
      versions: BILLABLE_PARTS,
      // Other versions name the kind after its table.
      receive: (usual) => ({ ...usual, pulledAs: ['services', 'serviceRecords'] }),
    }),
    exams: share({
      table: 'exams',
      store: stores.exams,
      earlierNames: ['exam'],
      label: 'Exame',
      event: { subject: 'exam', upsert: 'update' },
      read: asSent<Exam>,
      versions: BILLABLE_PARTS,
    }),
    inventoryMovements: share({
      table: 'inventoryMovements',
      store: stores.inventoryMovements,
      earlierNames: ['inventorymovement', 'inventorymovements'],
      label: 'Movimentação de estoque',
      read: normalizeInventoryMovement,
      versions: 'later-stands',
      // Only a new movement gets this device's id. A later edit, perhaps made on another device,
      // leaves the id as the changed record has it, so the movement keeps naming where it was
      // made.
      finish: (movement, stored) => (stored ? movement : { ...movement, deviceId: getOrCreateDeviceId() }),
    }),
    purchaseOrders: share({
      table: 'purchaseOrders',
      store: stores.purchaseOrders,
      earlierNames: ['purchaseorder', 'purchaseorders'],
      label: 'Pedido de compra',
      read: normalizePurchaseOrder,
      versions: { ...ORDER_PARTS, complete: addUpLines },
    }),
    purchaseDocuments: share({
      table: 'xmlImports',
      store: purchaseDocuments,
      earlierNames: ['xmlimports'],
      label: 'Documento de compra',
      event: { subject: 'purchaseDocuments', create: 'upsert' },
      // Only the copy that is sent gets the document key as its id; the stored record keeps its
      // own. The writer's `put` looks for the stored row under this id as well, so it has to be
      // the key under which `purchaseDocumentsIn` stores the row. Were they to differ, an edit
      // would pass for a creation.
      asSent: (document) => ({ ...document, id: keyOf(document) }),
      // The document's own count takes the place of the revision last known from the server:
      // number 3 is sent with base '2' and place 3, number 1 with base '0' and place 1. Changes
      // that still wait aren't considered, and this kind has no `finish` to raise the number, so
      // whoever changes a document has to raise it. Two changes with one number would claim the
      // same place.
      readRevisionNumber: ({ revisionNumber }) => revisionNumber,
      read: asSent<PurchaseDocument>,
      versions: 'later-stands',
      // Takes the keyed store along with the usual handling, as the row's key may differ from the
      // document's id.
      receive: (usual) => syncedPurchaseDocuments(usual, purchaseDocuments, outbox),
    }),
    suppliers: share({
      table: 'suppliers',
      store: stores.suppliers,
      earlierNames: ['supplier'],
      label: 'Fornecedor',
      read: asSent<Supplier>,
      versions: SUPPLIER_PARTS,
    }),
    payableTitles: share({
      table: 'payableTitles',
      store: stores.payableTitles,
      earlierNames: ['payabletitle'],
      label: 'Conta a pagar',
      read: normalizePayableTitle,
      versions: { ...PAYABLE_PARTS, complete: addUpSettlements },
    }),
    charges: share({
      table: 'charges',
      store: stores.charges,
      earlierNames: ['charge'],
      label: 'Título financeiro',
      read: normalizeCharge,
      versions: { ...CHARGE_PARTS, complete: joinChargeVersions },
      // Nobody deletes bills, and no list would leave out a deleted one.
      receive: (usual) => ({
        ...usual,
        // If the former values include a deletion date, null is passed on in their place, so that
        // undoing a change doesn't bring the deletion back. A missing or empty date lets the
        // former values through as they are. Where the usual handling has no `putBack`, nothing
        // happens.
        putBack: async (id, replaced) => usual.putBack?.(id, replaced?.['deletedAt'] ? null : replaced),
      }),
    }),
    payments: share({
      table: 'payments',
      store: stores.payments,
      earlierNames: ['payment'],
      label: 'Pagamento',
      read: normalizePayment,
      versions: 'later-stands',
    }),
    installments: share({
      table: 'installments',
      store: stores.installments,
      label: 'Parcela',
      read: installmentFromServer,
      // All of one bill are written together.
      versions: 'later-stands',
      receive: ignoringDeletions,
    }),
    batchCloses: share({
      table: 'batchCloses',
      store: stores.batchCloses,
      earlierNames: ['batchcloses'],
      label: 'Fechamento em lote',
      read: batchCloseFromServer,
      versions: BATCH_PARTS,
      receive: ignoringDeletions,
    }),
    clientCredits: share({
      table: 'clientCredits',
      store: stores.clientCredits,
      earlierNames: ['clientcredits'],
      label: 'Crédito de cliente',
      read: normalizeClientCredit,
      versions: { ...CREDIT_PARTS, complete: addUpUses },
      receive: ignoringDeletions,
    }),
    notasFiscais: share({
      table: 'notasFiscais',
      store: stores.notasFiscais.withDeleted,
      earlierNames: ['notasfiscais'],
      label: 'Nota fiscal',
      read: notaFiscalFromServer,
      versions: 'later-stands',
    }),
    notasFiscaisItems: share({
      table: 'notasFiscaisItems',
      store: stores.notasFiscaisItems.withDeleted,
      earlierNames: ['notasfiscaisitems'],
      label: 'Item de nota fiscal',
      read: notaFiscalItemFromServer,
      versions: 'later-stands',
      // Set for the items alone; the notes themselves, in the entry above, keep the usual setting.
      receive: (usual) => ({ ...usual, whileUnsent: 'apply' }),
    }),
  } satisfies RecordWriters;
}

/**
 * Returns a copy, so the handling that was passed in keeps its own setting. Installments, batch
 * closes and client credits use it as their whole `receive`; hospitalizations spread its result
 * and add a filter. It bears on arriving deletions only, not on what is deleted here.
 */
function ignoringDeletions(usual: SyncedEntity): SyncedEntity {
  return { ...usual, onPulledDeletion: 'ignore' };
}
