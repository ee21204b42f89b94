interface TableDefinition {
  /** Field that holds the primary key; the writer sets it. */
  readonly key: 'id' | 'key';
  /** `*` indexes every element of a list, `[a+b]` a pair of fields. */
  readonly indexes: readonly string[];
}

/**
 * Every table of the local database, in the order in which backups hold them. Backup files name the tables
 * and their keys: renaming one here makes older files unreadable.
 * A changed index, or a new table, needs the next `DATABASE_VERSION`. The version after it then writes down in
 * `upgrades/history.ts` what this one changed, or damaged backups pass unnoticed.
 */
export const TABLES = {
  clients: { key: 'id', indexes: ['name', 'status', 'documentDigits', 'normalizedSearch', 'updatedAt'] },
  animals: { key: 'id', indexes: ['clientId', 'name', 'status', 'normalizedSearch', 'updatedAt'] },
  encounters: {
    key: 'id',
    indexes: [
      'clientId',
      '*animalIds',
      'status',
      'encounterNumber',
      'encounterDate',
      'responsibleUserId',
      'openedAt',
      'updatedAt',
    ],
  },
  encounterItems: { key: 'id', indexes: ['encounterId', 'animalId', 'type', 'catalogItemId', 'updatedAt'] },
  vaccineRecords: { key: 'id', indexes: ['animalId', 'encounterId', 'appliedAt', 'updatedAt'] },
  prescriptions: {
    key: 'id',
    indexes: [
      'prescriptionNumber',
      'encounterId',
      'animalId',
      'clientId',
      'veterinarianId',
      'kind',
      'issuedAt',
      'updatedAt',
      'deletedAt',
    ],
  },
  charges: { key: 'id', indexes: ['encounterId', 'clientId', 'status', 'dueAt', 'updatedAt'] },
  payments: { key: 'id', indexes: ['chargeId', 'receivedAt', 'updatedAt'] },
  installments: { key: 'id', indexes: ['chargeId', 'clientId', 'status', 'dueAt', 'updatedAt'] },
  batchCloses: { key: 'id', indexes: ['batchNumber', 'clientId', 'status', 'executedAt', 'updatedAt'] },
  products: {
    key: 'id',
    indexes: [
      'code',
      'ean',
      'ncm',
      'status',
      'category',
      'supplierId',
      'controlado',
      'autoReplenishmentEnabled',
      'updatedAt',
    ],
  },
  purchaseOrders: {
    key: 'id',
    indexes: [
      'number',
      'status',
      'source',
      'supplierId',
      'expectedDeliveryDate',
      'correlationId',
      'idempotencyKey',
      'syncStatus',
      'updatedAt',
    ],
  },
  inventoryMovements: {
    key: 'id',
    indexes: [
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
    ],
  },
  serviceRecords: { key: 'id', indexes: ['code', 'status', 'category', 'updatedAt'] },
  exams: { key: 'id', indexes: ['code', 'status', 'type', 'updatedAt'] },
  suppliers: { key: 'id', indexes: ['documentDigits', 'status', 'updatedAt'] },
  payableTitles: {
    key: 'id',
    indexes: [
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
    ],
  },
  auditEvents: {
    key: 'id',
    indexes: [
      'entityName',
      'entityId',
      'aggregateId',
      'eventType',
      'occurredAt',
      'correlationId',
      'module',
      'outcome',
      'syncStatus',
    ],
  },
  outbox: {
    key: 'id',
    indexes: [
      'status',
      'aggregateType',
      'aggregateId',
      'correlationId',
      'dedupeKey',
      'idempotencyKey',
      'nextRetryAt',
      'updatedAt',
      'createdAt',
    ],
  },
  syncRecords: {
    key: 'id',
    indexes: [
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
    ],
  },
  users: { key: 'id', indexes: ['loginNormalized', 'role', 'isActiveKey', 'updatedAt'] },
  authSessions: { key: 'key', indexes: ['userId', 'expiresAt', 'updatedAt'] },
  roles: { key: 'id', indexes: ['code', 'isActive', 'priority', 'updatedAt'] },
  permissions: { key: 'id', indexes: ['code', 'moduleKey', 'updatedAt'] },
  rolePermissions: { key: 'id', indexes: ['roleCode', 'permissionCode'] },
  userRoleAssignments: { key: 'id', indexes: ['userId', 'roleCode', 'updatedAt'] },
  userPermissionExceptions: { key: 'id', indexes: ['userId', 'permissionCode', 'effect', 'updatedAt'] },
  company: { key: 'key', indexes: ['updatedAt'] },
  catalogs: { key: 'key', indexes: ['updatedAt'] },
  appState: { key: 'key', indexes: ['updatedAt'] },
  xmlImports: {
    key: 'key',
    indexes: [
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
    ],
  },
  reproducaoFichas: { key: 'key', indexes: ['updatedAt'] },
  notasFiscais: {
    key: 'id',
    indexes: [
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
    ],
  },
  notasFiscaisItems: {
    key: 'id',
    indexes: [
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
    ],
  },
  fiscalConfigs: { key: 'key', indexes: ['updatedAt'] },
  clientCredits: { key: 'id', indexes: ['clientId', 'originChargeId', 'status', 'updatedAt'] },
  stockLocations: { key: 'id', indexes: ['name', 'isDefault', 'active', 'updatedAt'] },
} as const satisfies Record<string, TableDefinition>;

export type StoreName = keyof typeof TABLES;

type WithoutMark<Index extends string> = Index extends `*${infer Field}` ? Field : Index;

/** What queries of a table can go by; any other field throws at run time. */
export type IndexName<Name extends StoreName> = WithoutMark<(typeof TABLES)[Name]['indexes'][number]>;

export function isStoreName(name: string): name is StoreName {
  return Object.hasOwn(TABLES, name);
}

export const BACKUP_STORE_NAMES: readonly StoreName[] = Object.keys(TABLES).filter(isStoreName);

/** One entry for each table, in the order of the list. */
export function mapStores<Value>(read: (name: StoreName) => Value): Readonly<Record<StoreName, Value>> {
  // `fromEntries` forgets which names it was given.
  return Object.fromEntries(BACKUP_STORE_NAMES.map((name) => [name, read(name)])) as Record<StoreName, Value>;
}

export const BACKUP_STORE_KEY_FIELD = mapStores((name): 'id' | 'key' => TABLES[name].key);

/** The tables as Dexie declares them: the primary key first, then the indexes. */
export const DATABASE_SCHEMA = mapStores((name) => [TABLES[name].key, ...TABLES[name].indexes].join(', '));
