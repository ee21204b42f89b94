/*
 * Keeps the database's past as data: a list, in rising order of version, of the table
 * declarations, row moves and steps that lead from one version to the next. Nothing runs here; the
 * step functions are only referred to. An entry tells just the difference from the one before it,
 * so a table's shape at some version is its latest declaration up to there: `products` at version
 * 28 is still what version 6 declared. Laid over each other from first to last, with dropped
 * tables left out, the declarations must equal `DATABASE_SCHEMA`, which upgrades.test.ts checks.
 */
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
import { fillProductStock } from './15-product-stock.ts';
import { addInstallments } from './16-installments.ts';
import { addChargeDiscounts } from './18-charge-discounts.ts';
import { backfillPurchaseDocumentKeys } from './26-correlation-keys.ts';
import { addReplenishmentFields } from './29-replenishment-fields.ts';
import { addShelfLifeFields } from './30-shelf-life-fields.ts';
import { addDefaultStockLocation } from './31-default-stock-location.ts';
import type { UpgradeTransaction } from './transaction.ts';

/**
 * Declarations are written as Dexie reads them: the primary key first, then the indexes, where
 * `*animalIds` has an index entry for each animal in the list and `[entityName+entityId]` one for
 * the pair. A declaration replaces the former one of its table whole, so a new index means writing
 * out the old ones again: version 5 repeats `id, code, status, category, updatedAt` to add `ean`
 * and `supplierId`, and an index left out would be deleted. Fields without an index don't appear,
 * which is why version 7 can add `tags` to encounters with a step alone.
 */
export interface SchemaVersion {
  /**
   * May have one decimal, since Dexie multiplies it by ten for the browser's whole-numbered
   * version: 2, 2.1, 2.2 and 3 become 20, 21, 22 and 30. That leaves room to change the primary
   * key of `products` and `exams` from `key` to `id`: 2.1 moves their rows to `productList` and
   * `examList`, 2.2 drops the old tables, and 3 makes them anew, takes the rows back and gives up
   * the waiting tables. Numbers may be skipped, as from 18 to 26, but the order must rise.
   */
  readonly version: number;
  /** The tables that the version creates, changes or drops (null); the others stay as they were. */
  readonly tables?: Readonly<Record<string, string | null>>;
  /** Tables between which all rows move, from and to, before the steps run. */
  readonly moves?: readonly (readonly [from: string, to: string])[];
  /**
   * Fill or reshape rows where a declaration isn't enough, as an index finds only rows that hold
   * its field. Version 3 needs its moves done first: `unpackCatalogLists` looks for the lists in
   * `products` and `exams`, which are new and empty until then. A function named here is as much a
   * part of the past as the declaration beside it: changing what it does changes what older
   * databases go through. `backfillPurchaseDocumentKeys` stands under 26 and 28, so a database
   * from before 26 runs it twice, and it must leave its own results as they are.
   */
  readonly steps?: readonly ((transaction: UpgradeTransaction) => Promise<void>)[];
}

/**
 * For tables of named values: `key` is the primary key and only `updatedAt` is indexed, so finding
 * a row by its contents means reading rows. Versions 1, 6 and 14 share this text, and changing it
 * would alter all of them at once. A table that outgrows it gets a declaration of its own, as
 * `xmlImports` does in version 26, with `key` still in front so that the primary key stays the
 * same.
 */
const KEY_VALUE = 'key, updatedAt';

/**
 * How every version became the next one, up to what `TABLES` declares. What stands here has run on clinics' data: an
 * entry never changes.
 */
export const SCHEMA_HISTORY: readonly SchemaVersion[] = [
  {
    version: 1,
    tables: {
      clients: 'id, name, status, updatedAt',
      animals: 'id, clientId, name, status, updatedAt',
      encounters: 'id, clientId, status, updatedAt',
      auditEvents:
        'id, entityName, entityId, eventType, occurredAt, correlationId, module, outcome, syncStatus',
      outbox: 'id, status, aggregateType, aggregateId, dedupeKey, nextRetryAt, updatedAt, createdAt',
      syncRecords: 'id, entityName, entityId, syncStatus, updatedAt, lastSuccessAt',
      company: KEY_VALUE,
      catalogs: KEY_VALUE,
      products: KEY_VALUE,
      productLots: KEY_VALUE,
      productDictionaries: KEY_VALUE,
      services: KEY_VALUE,
      serviceDictionaries: KEY_VALUE,
      exams: KEY_VALUE,
      xmlImports: KEY_VALUE,
      appState: KEY_VALUE,
    },
  },
  {
    version: 2,
    tables: {
      clients: 'id, name, status, documentDigits, updatedAt',
      animals: 'id, clientId, name, status, normalizedSearch, updatedAt',
    },
    steps: [addSearchTexts],
  },
  // A table can't change its primary key: the rows wait elsewhere until the tables are dropped and made anew.
  {
    version: 2.1,
    tables: { productList: 'id', examList: 'id' },
    moves: [
      ['products', 'productList'],
      ['exams', 'examList'],
    ],
  },
  { version: 2.2, tables: { products: null, exams: null } },
  {
    version: 3,
    tables: {
      productList: null,
      examList: null,
      productLots: null,
      productDictionaries: null,
      serviceDictionaries: null,
      services: null,
      encounters: 'id, clientId, *animalIds, status, responsibleUserId, openedAt, updatedAt',
      products: 'id, code, status, category, updatedAt',
      exams: 'id, code, status, type, updatedAt',
      encounterItems: 'id, encounterId, animalId, type, updatedAt',
      vaccineRecords: 'id, animalId, encounterId, appliedAt, updatedAt',
      charges: 'id, encounterId, clientId, status, updatedAt',
      payments: 'id, chargeId, receivedAt, updatedAt',
      serviceRecords: 'id, code, status, category, updatedAt',
      suppliers: 'id, documentDigits, status, updatedAt',
      payableTitles: 'id, supplierId, sourceKey, status, dueAt, updatedAt',
    },
    moves: [
      ['productList', 'products'],
      ['examList', 'exams'],
    ],
    steps: [unpackCatalogLists, addClinicalRecords],
  },
  {
    version: 4,
    tables: {
      encounters:
        'id, clientId, *animalIds, status, encounterNumber, encounterDate, responsibleUserId, openedAt, updatedAt',
    },
    steps: [addEncounterBillingFields],
  },
  {
    version: 5,
    tables: { products: 'id, code, ean, status, category, supplierId, updatedAt' },
    steps: [addProductPurchaseFields],
  },
  {
    version: 6,
    tables: {
      products: 'id, code, ean, ncm, status, category, supplierId, controlado, updatedAt',
      inventoryMovements:
        'id, productId, movementType, sourceType, sourceId, sourceItemId, idempotencyKey, occurredAt, updatedAt',
      reproducaoFichas: KEY_VALUE,
    },
    steps: [addProductPharmacyFields],
  },
  { version: 7, steps: [addEncounterTags] },
  { version: 8, steps: [addOutboxKeys] },
  {
    version: 9,
    tables: {
      syncRecords: 'id, entityName, entityId, [entityName+entityId], syncStatus, updatedAt, lastSuccessAt',
    },
  },
  {
    version: 10,
    tables: {
      outbox:
        'id, status, aggregateType, aggregateId, dedupeKey, idempotencyKey, nextRetryAt, updatedAt, createdAt',
      syncRecords:
        'id, entityName, entityId, [entityName+entityId], syncStatus, updatedAt, lastSuccessAt, serverCursor',
      users: 'id, loginNormalized, role, isActiveKey, updatedAt',
      authSessions: 'key, userId, expiresAt, updatedAt',
    },
  },
  {
    version: 11,
    tables: {
      clients: 'id, name, status, documentDigits, normalizedSearch, updatedAt',
      encounterItems: 'id, encounterId, animalId, type, catalogItemId, updatedAt',
      charges: 'id, encounterId, clientId, status, dueAt, updatedAt',
    },
    steps: [fillIndexFields],
  },
  {
    version: 12,
    tables: {
      roles: 'id, code, isActive, priority, updatedAt',
      permissions: 'id, code, moduleKey, updatedAt',
      rolePermissions: 'id, roleCode, permissionCode',
      userRoleAssignments: 'id, userId, roleCode, updatedAt',
      userPermissionExceptions: 'id, userId, permissionCode, effect, updatedAt',
    },
    steps: [addUserRoles],
  },
  { version: 13, steps: [fillIdempotencyKeys] },
  {
    version: 14,
    tables: {
      notasFiscais: 'id, chargeId, encounterId, clientId, status, type, number, dataEmissao, updatedAt',
      notasFiscaisItems: 'id, notaFiscalId, sequence, updatedAt',
      fiscalConfigs: KEY_VALUE,
    },
  },
  { version: 15, steps: [fillProductStock] },
  {
    version: 16,
    tables: {
      installments: 'id, chargeId, clientId, status, dueAt, updatedAt',
      batchCloses: 'id, batchNumber, clientId, status, executedAt, updatedAt',
    },
    steps: [addInstallments],
  },
  { version: 17, tables: { clientCredits: 'id, clientId, originChargeId, status, updatedAt' } },
  { version: 18, steps: [addChargeDiscounts] },
  {
    version: 26,
    tables: {
      xmlImports:
        'key, documentKey, aggregateId, correlationId, idempotencyKey, revisionNumber, origin, sourceType, ingestionSource, tipoOrigem, sourceFileId, hashSha256, accessKey, chaveAcesso, internalDocumentNumber, numeroInterno, invoiceNumber, supplierDocumentDigits, fornecedorId, status, documentDate, entryDate, effectiveAt, updatedAt',
      notasFiscais:
        'id, chargeId, encounterId, clientId, status, type, number, dataEmissao, chaveAcesso, numeroInterno, tipoOrigem, fornecedorId, aggregateId, correlationId, idempotencyKey, revisionNumber, updatedAt',
      notasFiscaisItems:
        'id, notaFiscalId, documentoEntradaId, aggregateId, correlationId, produtoId, ean, gtin, status, sequence, updatedAt',
      inventoryMovements:
        'id, productId, movementType, sourceType, sourceId, sourceItemId, sourceDocumentId, documentoEntradaId, aggregateId, correlationId, idempotencyKey, occurredAt, updatedAt',
      payableTitles:
        'id, supplierId, sourceKey, sourceDocumentId, documentoEntradaId, aggregateId, correlationId, idempotencyKey, status, dueAt, dueDate, updatedAt',
      auditEvents:
        'id, entityName, entityId, aggregateId, eventType, occurredAt, correlationId, module, outcome, syncStatus',
      outbox:
        'id, status, aggregateType, aggregateId, correlationId, dedupeKey, idempotencyKey, nextRetryAt, updatedAt, createdAt',
      syncRecords:
        'id, entityName, entityId, [entityName+entityId], aggregateType, aggregateId, correlationId, operationId, idempotencyKey, status, syncStatus, updatedAt, lastSuccessAt, serverCursor',
    },
    steps: [backfillPurchaseDocumentKeys],
  },
  { version: 28, steps: [backfillPurchaseDocumentKeys] },
  {
    version: 29,
    tables: {
      products:
        'id, code, ean, ncm, status, category, supplierId, controlado, autoReplenishmentEnabled, updatedAt',
      purchaseOrders:
        'id, number, status, source, supplierId, expectedDeliveryDate, correlationId, idempotencyKey, syncStatus, updatedAt',
    },
    steps: [addReplenishmentFields],
  },
  { version: 30, steps: [addShelfLifeFields] },
  {
    version: 31,
    tables: { stockLocations: 'id, name, isDefault, active, updatedAt' },
    steps: [addDefaultStockLocation],
  },
  {
    version: 32,
    tables: {
      prescriptions:
        'id, prescriptionNumber, encounterId, animalId, clientId, veterinarianId, kind, issuedAt, updatedAt, deletedAt',
    },
  },
];
