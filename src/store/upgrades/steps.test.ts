/*
 * Checks upgrade steps one behaviour at a time, without going through the versions themselves. A
 * case gives rows as they were, a step, and the fields expected afterwards; the single test at the
 * end writes the rows to a test database, runs the step in a transaction through `overDexie` and
 * compares the tables named in `after`. Where a behaviour takes two steps, or the same one twice,
 * the case wraps them in one function, in the order in which the history runs them.
 */
import { openTestDatabase } from '@tests/support/local-database.ts';
import { expect, it } from 'vitest';
import type { StoreName } from '../tables.ts';
import { addSearchTexts } from './02-search-texts.ts';
import { unpackCatalogLists } from './03-catalog-records.ts';
import { addClinicalRecords } from './03-encounter-records.ts';
import { addEncounterBillingFields } from './04-encounter-billing-fields.ts';
import { addProductPurchaseFields } from './05-product-purchase-fields.ts';
import { addProductPharmacyFields } from './06-product-pharmacy-fields.ts';
import { addEncounterTags } from './07-encounter-tags.ts';
import { addOutboxKeys } from './08-outbox-keys.ts';
import { fillIndexFields } from './11-index-fields.ts';
import { addUserRoles } from './12-user-roles.ts';
import { fillIdempotencyKeys } from './13-idempotency-keys.ts';
import { addInstallments } from './16-installments.ts';
import { addChargeDiscounts } from './18-charge-discounts.ts';
import { backfillPurchaseDocumentKeys } from './26-correlation-keys.ts';
import { addReplenishmentFields } from './29-replenishment-fields.ts';
import { addShelfLifeFields } from './30-shelf-life-fields.ts';
import { addDefaultStockLocation } from './31-default-stock-location.ts';
import { overDexie } from './dexie-transaction.ts';
import type { UpgradeTransaction } from './transaction.ts';

/**
 * Table names are checked against the store, but rows are only `object`: they have the shapes of
 * earlier versions, with fields such as `nome` and amounts as text, which today's row types
 * needn't allow.
 */
type Rows = { readonly [Name in StoreName]?: readonly object[] };

interface StepCase {
  readonly behaviour: string;
  readonly step: (transaction: UpgradeTransaction) => Promise<void>;
  readonly before: Rows;
  /** The fields that matter; a row may have more. */
  readonly after: Rows;
}

/**
 * One fixed past time: where it turns up in `after`, as in `openedAt` or `nextRetryAt`, the step
 * took it from the row's own dates and not from the clock.
 */
const LONG_AGO = '2024-03-01T10:00:00.000Z';

/**
 * In the order of the history, from version 2 to 31. The case of the installments holds the most
 * rules: c1 splits 100 in three as 33.33, 33.33 and 33.34, the last part taking the odd cent so
 * that the sum stays 100; c2 has no count and gets one part; c3 already has `own` and gets no
 * other; c4 has a count of 11987654321 and gets one part of 60 instead of billions of rows.
 * `closeTo` allows for the rounding of binary fractions.
 */
const CASES: readonly StepCase[] = [
  {
    behaviour: 'an animal with Portuguese fields keeps every one of them',
    step: addSearchTexts,
    before: {
      clients: [{ id: 'c', name: 'José  Ávila', document: '123.456.789-09', updatedAt: LONG_AGO }],
      animals: [{ id: 'a', nome: 'Trovão', clienteId: 'c', especie: 'Equino', sexo: 'macho', peso: '412,5' }],
    },
    after: {
      clients: [
        { documentDigits: '12345678909', normalizedSearch: 'jose avila 12345678909', createdAt: LONG_AGO },
      ],
      animals: [
        {
          name: 'Trovão',
          clientId: 'c',
          species: 'Equino',
          sex: 'macho',
          status: 'ativo',
          weightKg: 412.5,
          normalizedSearch: 'trovao equino',
        },
      ],
    },
  },
  {
    behaviour: 'the product and exam lists become rows, and the list row goes',
    step: unpackCatalogLists,
    before: {
      products: [
        { id: 'items', value: [{ id: 7, name: 'Dipirona' }, { name: 'sem id' }, null] },
        { id: 'soro', value: { name: 'Soro' } },
      ],
      exams: [{ id: 'items', value: [{ id: 'e', schemaVersion: 2 }] }],
    },
    after: {
      products: [
        { id: '7', name: 'Dipirona', schemaVersion: 1 },
        { id: 'soro', name: 'Soro' },
      ],
      exams: [{ id: 'e', schemaVersion: 2 }],
    },
  },
  {
    behaviour: 'free notes become the anamnesis; records of the newer form stay',
    step: addClinicalRecords,
    before: {
      encounters: [
        { id: 'new', schemaVersion: 1, notes: 'x' },
        { id: 'old', notes: 'Claudica', createdAt: LONG_AGO },
      ],
    },
    after: {
      encounters: [
        { id: 'new', schemaVersion: 1, notes: 'x' },
        { clinicalRecord: { anamnesis: 'Claudica', diagnosis: '' }, openedAt: LONG_AGO, completedAt: null },
      ],
    },
  },
  {
    behaviour: 'a draft becomes a quote and an uploaded attachment is known as such',
    step: addEncounterBillingFields,
    before: {
      encounters: [
        {
          id: 'e',
          status: 'draft',
          openedAt: LONG_AGO,
          discountAmount: '5',
          attachments: [{ id: 'x', storageKey: 'k', content: null }, 'unreadable'],
        },
      ],
    },
    after: {
      encounters: [
        {
          status: 'quote',
          encounterDate: LONG_AGO,
          discountAmount: 0,
          attachments: [{ id: 'x', storageKey: 'k', uploadStatus: 'uploaded' }, 'unreadable'],
        },
      ],
    },
  },
  {
    behaviour: 'a cost typed with a comma stays a cost',
    // Both steps run, as for a database that comes from version 4. The text `12,50` has to be read
    // with its decimal comma: all three costs become 12.5, where a plain `Number` would give NaN.
    // The stock unit comes from `unit`, and a conversion factor of 1 leaves quantities as they
    // are.
    step: async (transaction) => {
      await addProductPurchaseFields(transaction);
      await addProductPharmacyFields(transaction);
    },
    before: { products: [{ id: 'p', baseCost: '12,50', unit: 'ML' }] },
    after: {
      products: [{ realCost: 12.5, avgCost: 12.5, lastCost: 12.5, stockUnit: 'ML', conversionFactor: 1 }],
    },
  },
  {
    behaviour: 'vital signs without a reading get an empty one',
    step: addEncounterTags,
    before: { encounters: [{ id: 'e', vitalSigns: { a: { pulso: 'Forte', fc: 40 }, b: null } }] },
    after: { encounters: [{ tags: [], vitalSigns: { a: { pulso: 'Forte', fc: 40, abdome: '' }, b: null } }] },
  },
  {
    behaviour: 'a waiting change gets its keys; a processed one counts as synced',
    step: addOutboxKeys,
    before: {
      outbox: [
        {
          id: 'o',
          type: 'client.saved',
          payload: { clientId: 'c' },
          status: 'processed',
          createdAt: LONG_AGO,
        },
      ],
      syncRecords: [{ id: 's', syncStatus: 'failed', errorMessage: 'HTTP 500', updatedAt: LONG_AGO }],
    },
    after: {
      outbox: [
        {
          status: 'synced',
          dedupeKey: 'client.saved:c:client.saved',
          idempotencyKey: 'client.saved:c:client.saved:0',
          nextRetryAt: LONG_AGO,
        },
      ],
      syncRecords: [{ lastErrorAt: LONG_AGO }],
    },
  },
  {
    behaviour: 'users are found by the twin of their active flag',
    // Versions 11 and 12 in turn. The text `nao` has to count as false, though a text that isn't
    // empty is truthy in JavaScript. IndexedDB can't index a boolean, hence the number 0 in
    // `isActiveKey` beside `isActive`.
    step: async (transaction) => {
      await fillIndexFields(transaction);
      await addUserRoles(transaction);
    },
    before: { users: [{ id: 'u', isActive: 'nao' }], charges: [{ id: 'c' }] },
    after: {
      users: [{ isActive: false, isActiveKey: 0, roleCodes: [], policyVersion: 1 }],
      charges: [{ dueAt: null }],
    },
  },
  {
    behaviour: 'a change without a key gets one of its own',
    step: fillIdempotencyKeys,
    before: {
      outbox: [
        { id: 'o1', aggregateType: 'clients', aggregateId: 'c', eventType: 'upsert' },
        { id: 'o2', idempotencyKey: 'kept' },
      ],
    },
    after: {
      outbox: [{ idempotencyKey: 'tenant-default:clients:c:upsert:o1' }, { idempotencyKey: 'kept' }],
    },
  },
  {
    behaviour: 'a charge is split to the cent, once',
    step: addInstallments,
    before: {
      charges: [
        { id: 'c1', totalAmount: 100, installmentCount: 3, dueAt: '2024-04-01' },
        { id: 'c2', totalAmount: '12,50', paidAmount: 5, status: 'partial' },
        { id: 'c3', totalAmount: 80 },
        { id: 'c4', totalAmount: 60, installmentCount: 11987654321 },
      ],
      installments: [{ id: 'own', chargeId: 'c3', amount: 80 }],
    },
    after: {
      installments: [
        { id: 'c1:inst:1', amount: 33.33, dueAt: '2024-04-01', status: 'open' },
        { id: 'c1:inst:2', amount: 33.33 },
        { id: 'c1:inst:3', amount: expect.closeTo(33.34, 9), totalInstallments: 3 },
        { id: 'c2:inst:1', amount: 12.5, paidAmount: 5, status: 'partial' },
        { id: 'c4:inst:1', amount: 60, totalInstallments: 1 },
        { id: 'own', amount: 80 },
      ],
    },
  },
  {
    behaviour: 'a charge without a discount is owed whole',
    step: addChargeDiscounts,
    before: { charges: [{ id: 'c', totalAmount: '12,50' }] },
    after: { charges: [{ grossAmount: 12.5, netAmount: 12.5, discountAmount: 0, discountType: 'value' }] },
  },
  {
    behaviour: 'a purchase document comes to the top of its row, also when the step runs twice',
    // The second run meets the results of the first and must not build keys upon keys:
    // `purchase:K` may not become `purchase:purchase:K`. The keys also tie rows together: the
    // title has K as its `sourceKey` and so shares the document's `purchase:K`, while its own key
    // adds the label, `payable:K:1/2`. A movement without a document falls back on its own id,
    // `inventory:m`.
    step: async (transaction) => {
      await backfillPurchaseDocumentKeys(transaction);
      await backfillPurchaseDocumentKeys(transaction);
    },
    before: {
      xmlImports: [{ key: 'K', value: { origin: 'xml_nfe', effectiveAt: ' ', accessKey: '35', items: [1] } }],
      payableTitles: [{ id: 't', sourceKey: 'K', dueAt: '2024-05-01', installmentLabel: '1/2' }],
      inventoryMovements: [{ id: 'm', productId: 'p' }],
      notasFiscais: [{ id: 'n', number: 42, type: 'nfse' }],
      syncRecords: [{ id: 's', entityName: 'clients', entityId: 'c', syncStatus: 'synced' }],
    },
    after: {
      xmlImports: [
        {
          documentKey: 'K',
          id: 'K',
          sourceType: 'NFE_XML',
          tipoOrigem: 'NFE_XML',
          correlationId: 'purchase:K',
          idempotencyKey: 'K:revision:0',
          status: 'EM_ANALISE',
          chaveAcesso: '35',
          items: [1],
        },
      ],
      payableTitles: [
        { correlationId: 'purchase:K', idempotencyKey: 'payable:K:1/2', dueDate: '2024-05-01' },
      ],
      inventoryMovements: [{ correlationId: 'inventory:m', aggregateId: 'm' }],
      notasFiscais: [{ number: 42, idempotencyKey: 'nota-fiscal:n:0' }],
      syncRecords: [{ status: 'synced', idempotencyKey: 'clients:c:0' }],
    },
  },
  {
    behaviour: 'two purchase documents stay two, however alike their keys',
    step: backfillPurchaseDocumentKeys,
    before: { xmlImports: [{ key: 'NF 7' }, { key: 'NF 7 ' }] },
    after: { xmlImports: [{ key: 'NF 7' }, { key: 'NF 7 ' }] },
  },
  {
    behaviour: 'a controlled product needs lots; its minimum stock is its safety stock',
    // Versions 29 and 30 in turn. The minimum stock of 2.5 becomes the safety stock, and the
    // missing lead time is filled in with 7. The 0 in `alertDaysBeforeExpiry` is a value and not a
    // gap: a default set with `||` would overwrite it.
    step: async (transaction) => {
      await addReplenishmentFields(transaction);
      await addShelfLifeFields(transaction);
    },
    before: { products: [{ id: 'p', controlado: true, minimumStock: 2.5, alertDaysBeforeExpiry: 0 }] },
    after: {
      products: [
        {
          safetyStockQuantity: 2.5,
          leadTimeDays: 7,
          requiresLot: true,
          alertDaysBeforeExpiry: 0,
          schemaVersion: 7,
        },
      ],
    },
  },
  {
    behaviour: 'the clinic as a stock location keeps the name it was given',
    step: addDefaultStockLocation,
    before: { stockLocations: [{ id: 'stock-location-clinic-default', name: 'Farmácia' }] },
    after: { stockLocations: [{ name: 'Farmácia' }] },
  },
];

it.each(CASES)('$behaviour', async ({ step, before, after }) => {
  const database = await openTestDatabase();
  for (const [name, rows] of Object.entries(before)) await database.table(name).bulkPut(rows);

  // Spans all tables, since Dexie refuses a step any table outside the transaction's scope, and a
  // step may work on several: `addInstallments` goes by the charges and writes installments. A
  // step that throws undoes its writes and fails the case.
  await database.transaction('rw', database.tables, (transaction) => step(overDexie(transaction)));

  for (const [name, rows] of Object.entries(after)) {
    // `toArray` gives rows by primary key, so `after` must stand in that order. `toMatchObject`
    // lets a row have more fields but not the table more rows: that is how the list row `items` is
    // seen to be gone.
    expect(await database.table(name).toArray(), name).toMatchObject(rows);
  }
});
