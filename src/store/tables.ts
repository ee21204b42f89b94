/*
 * Describes the local database once, in `TABLES`, and derives the rest from it. At run time the
 * table names become `BACKUP_STORE_NAMES`, and `mapStores` walks that list to build the key fields
 * and the schema text for Dexie. At compile time the same object yields the table names, the row
 * type of each table and the indexes a query may name. The order of the constants matters, because
 * the derived ones are worked out while the module loads: `TABLES` comes first, then the list of
 * names, then whatever calls `mapStores`.
 */
import type { AuditEvent } from '@/audit/model/event.ts';
import type { Exam, ServiceRecord } from '@/catalog/model/billables.ts';
import type { InventoryMovement, StockLocation } from '@/catalog/model/stock-types.ts';
import type { VaccineRecord } from '@/clinical/model/vaccine-record.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import type { Prescription } from '@/encounters/domain/model/prescription.ts';
import type { BatchClose } from '@/finance/model/batch-close.ts';
import type { Charge } from '@/finance/model/charge.ts';
import type { NotaFiscal, NotaFiscalItem } from '@/finance/model/fiscal.ts';
import type { PayableTitle } from '@/finance/model/payable-title.ts';
import type { ClientCredit, Installment, Payment } from '@/finance/model/receivables.ts';
import type {
  PermissionRecord,
  RolePermission,
  SecurityRole,
  UserPermissionException,
  UserRoleAssignment,
} from '@/identity/model/permission-rows.ts';
import type { Animal } from '@/patients/model/animal.ts';
import type { Client } from '@/patients/model/client.ts';
import type { PurchaseOrder } from '@/purchasing/model/order.ts';
import type { Supplier } from '@/purchasing/model/supplier.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import type { SyncRecord } from '@/sync/model/sync-record.ts';
import type { PurchaseDocumentRow } from './purchase-document-row.ts';
import type { AuthSessionRow, KeyValueRow, ProductRow, UserRow } from './rows.ts';

/**
 * `Index` keeps the index names as literal types instead of plain `string`; `IndexName` depends on
 * that. `Row` would otherwise leave no trace in the object's type, so the optional `row` carries
 * it, though no value is ever put there.
 */
interface TableDefinition<Row, Index extends string> {
  /** Field that holds the primary key; the writer sets it. */
  readonly key: 'id' | 'key';
  /** `*` indexes every element of a list, `[a+b]` a pair of fields. */
  readonly indexes: readonly Index[];
  /** For the compiler alone. */
  readonly row?: Row;
}

/** `Row` is what today's code writes into the table; rows of earlier versions may lack fields. */
function rows<Row extends object>(key: 'id' | 'key' = 'id') {
  // Two calls, because TypeScript can't take one type argument from the caller and infer another
  // in the same call. `rows<Client>()` fixes the row type by hand, and `by(...)` then infers the
  // index names from its arguments.
  return {
    // `rows<Payment>().by('chargeId', 'receivedAt', 'updatedAt')` gives `{ key: 'id', indexes:
    // ['chargeId', 'receivedAt', 'updatedAt'] }`. The default `id` suits tables of records; the
    // tables of named values, the sign-in and the purchase documents pass `'key'`.
    by: <Index extends string>(...indexes: Index[]): TableDefinition<Row, Index> => ({ key, indexes }),
  };
}

/**
 * Every table of the local database, in the order in which backups hold them. Backup files name the tables
 * and their keys: renaming one here makes older files unreadable.
 * A changed index, or a new table, needs the next `DATABASE_VERSION`, and its entry in `upgrades/history.ts`.
 */
export const TABLES = {
  clients: rows<Client>().by('name', 'status', 'documentDigits', 'normalizedSearch', 'updatedAt'),
  animals: rows<Animal>().by('clientId', 'name', 'status', 'normalizedSearch', 'updatedAt'),
  encounters: rows<Encounter>().by(
    'clientId',
    '*animalIds',
    'status',
    'encounterNumber',
    'encounterDate',
    'responsibleUserId',
    'openedAt',
    'updatedAt',
  ),
  encounterItems: rows<EncounterItem>().by('encounterId', 'animalId', 'type', 'catalogItemId', 'updatedAt'),
  vaccineRecords: rows<VaccineRecord>().by('animalId', 'encounterId', 'appliedAt', 'updatedAt'),
  prescriptions: rows<Prescription>().by(
    'prescriptionNumber',
    'encounterId',
    'animalId',
    'clientId',
    'veterinarianId',
    'kind',
    'issuedAt',
    'updatedAt',
    'deletedAt',
  ),
  charges: rows<Charge>().by('encounterId', 'clientId', 'status', 'dueAt', 'updatedAt'),
  payments: rows<Payment>().by('chargeId', 'receivedAt', 'updatedAt'),
  installments: rows<Installment>().by('chargeId', 'clientId', 'status', 'dueAt', 'updatedAt'),
  batchCloses: rows<BatchClose>().by('batchNumber', 'clientId', 'status', 'executedAt', 'updatedAt'),
  products: rows<ProductRow>().by(
    'code',
    'ean',
    'ncm',
    'status',
    'category',
    'supplierId',
    'controlado',
    'autoReplenishmentEnabled',
    'updatedAt',
  ),
  purchaseOrders: rows<PurchaseOrder>().by(
    'number',
    'status',
    'source',
    'supplierId',
    'expectedDeliveryDate',
    'correlationId',
    'idempotencyKey',
    'syncStatus',
    'updatedAt',
  ),
  inventoryMovements: rows<InventoryMovement>().by(
    'productId',
    'movementType',
    'sourceType',
    'sourceId',
    'sourceItemId',
    'sourceDocumentId',
    'documentoEntradaId',
    'aggregateId',
    'correlationId',
    'idempotencyKey',
    'occurredAt',
    'updatedAt',
  ),
  serviceRecords: rows<ServiceRecord>().by('code', 'status', 'category', 'updatedAt'),
  exams: rows<Exam>().by('code', 'status', 'type', 'updatedAt'),
  suppliers: rows<Supplier>().by('documentDigits', 'status', 'updatedAt'),
  payableTitles: rows<PayableTitle>().by(
    'supplierId',
    'sourceKey',
    'sourceDocumentId',
    'documentoEntradaId',
    'aggregateId',
    'correlationId',
    'idempotencyKey',
    'status',
    'dueAt',
    'dueDate',
    'updatedAt',
  ),
  auditEvents: rows<AuditEvent>().by(
    'entityName',
    'entityId',
    'aggregateId',
    'eventType',
    'occurredAt',
    'correlationId',
    'module',
    'outcome',
    'syncStatus',
  ),
  outbox: rows<OutboxItem>().by(
    'status',
    'aggregateType',
    'aggregateId',
    'correlationId',
    'dedupeKey',
    'idempotencyKey',
    'nextRetryAt',
    'updatedAt',
    'createdAt',
  ),
  syncRecords: rows<SyncRecord>().by(
    'entityName',
    'entityId',
    '[entityName+entityId]',
    'aggregateType',
    'aggregateId',
    'correlationId',
    'operationId',
    'idempotencyKey',
    'status',
    'syncStatus',
    'updatedAt',
    'lastSuccessAt',
    'serverCursor',
  ),
  users: rows<UserRow>().by('loginNormalized', 'role', 'isActiveKey', 'updatedAt'),
  authSessions: rows<AuthSessionRow>('key').by('userId', 'expiresAt', 'updatedAt'),
  roles: rows<SecurityRole>().by('code', 'isActive', 'priority', 'updatedAt'),
  permissions: rows<PermissionRecord>().by('code', 'moduleKey', 'updatedAt'),
  rolePermissions: rows<RolePermission>().by('roleCode', 'permissionCode'),
  userRoleAssignments: rows<UserRoleAssignment>().by('userId', 'roleCode', 'updatedAt'),
  userPermissionExceptions: rows<UserPermissionException>().by(
    'userId',
    'permissionCode',
    'effect',
    'updatedAt',
  ),
  company: rows<KeyValueRow>('key').by('updatedAt'),
  catalogs: rows<KeyValueRow>('key').by('updatedAt'),
  appState: rows<KeyValueRow>('key').by('updatedAt'),
  xmlImports: rows<PurchaseDocumentRow>('key').by(
    'documentKey',
    'aggregateId',
    'correlationId',
    'idempotencyKey',
    'revisionNumber',
    'origin',
    'sourceType',
    'ingestionSource',
    'tipoOrigem',
    'sourceFileId',
    'hashSha256',
    'accessKey',
    'chaveAcesso',
    'internalDocumentNumber',
    'numeroInterno',
    'invoiceNumber',
    'supplierDocumentDigits',
    'fornecedorId',
    'status',
    'documentDate',
    'entryDate',
    'effectiveAt',
    'updatedAt',
  ),
  reproducaoFichas: rows<KeyValueRow>('key').by('updatedAt'),
  notasFiscais: rows<NotaFiscal>().by(
    'chargeId',
    'encounterId',
    'clientId',
    'status',
    'type',
    'number',
    'dataEmissao',
    'chaveAcesso',
    'numeroInterno',
    'tipoOrigem',
    'fornecedorId',
    'aggregateId',
    'correlationId',
    'idempotencyKey',
    'revisionNumber',
    'updatedAt',
  ),
  notasFiscaisItems: rows<NotaFiscalItem>().by(
    'notaFiscalId',
    'documentoEntradaId',
    'aggregateId',
    'correlationId',
    'produtoId',
    'ean',
    'gtin',
    'status',
    'sequence',
    'updatedAt',
  ),
  fiscalConfigs: rows<KeyValueRow>('key').by('updatedAt'),
  clientCredits: rows<ClientCredit>().by('clientId', 'originChargeId', 'status', 'updatedAt'),
  stockLocations: rows<StockLocation>().by('name', 'isDefault', 'active', 'updatedAt'),
};

/** Dexie tells the browser ten times this number. */
export const DATABASE_VERSION = 32;

/**
 * Follows `TABLES` by itself: a table added there is at once a valid name, and one that is removed
 * becomes a compile error wherever it is still used.
 */
export type StoreName = keyof typeof TABLES;
/**
 * Looks up a row type by table name, as in `StoreRows['users']`, which is `UserRow`. `row` is
 * optional and so may be `undefined` by its type; `NonNullable` takes that away again.
 */
export type StoreRows = { [Name in StoreName]: NonNullable<(typeof TABLES)[Name]['row']> };

/**
 * Works on each member of a union by itself. `*animalIds` becomes `animalIds`, since the star
 * belongs to the schema text and isn't part of the index's name. `[entityName+entityId]` stays
 * whole, brackets included, because Dexie knows a compound index by that name.
 */
type WithoutMark<Index extends string> = Index extends `*${infer Field}` ? Field : Index;

/** What queries of a table can go by; any other field throws at run time. */
export type IndexName<Name extends StoreName> = WithoutMark<(typeof TABLES)[Name]['indexes'][number]>;

/**
 * Narrows text from outside, such as a table name in a backup file, to a known table.
 */
export function isStoreName(name: string): name is StoreName {
  // Own properties only: with `in`, inherited names such as `toString` or `constructor` would pass
  // as tables.
  return Object.hasOwn(TABLES, name);
}

/**
 * `Object.keys` gives the names in the order in which `TABLES` lists them, so moving an entry
 * there moves it here and in everything `mapStores` builds. The filter drops nothing; it is there
 * to turn `string[]` into `StoreName[]` without a cast.
 */
export const BACKUP_STORE_NAMES: readonly StoreName[] = Object.keys(TABLES).filter(isStoreName);

/** One entry for each table, in the order of the list. */
export function mapStores<Value>(read: (name: StoreName) => Value): Readonly<Record<StoreName, Value>> {
  // `fromEntries` forgets which names it was given.
  return Object.fromEntries(BACKUP_STORE_NAMES.map((name) => [name, read(name)])) as Record<StoreName, Value>;
}

/**
 * Tells for each table which field identifies a row: `id` for `clients`, `key` for `appState`.
 * Code that handles rows of many tables can't assume `id`.
 */
export const BACKUP_STORE_KEY_FIELD = mapStores((name) => TABLES[name].key);

/** The tables as Dexie declares them: the primary key first, then the indexes. */
export const DATABASE_SCHEMA = mapStores((name) => [TABLES[name].key, ...TABLES[name].indexes].join(', '));
