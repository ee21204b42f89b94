/*
 * Builds the set of repositories that work on the local database's tables, gathered in one object
 * under the names that callers use. Those names aren't always the tables' own: `companyKV` works
 * on `company`, `reproducaoKV` on `reproducaoFichas`, and `xmlImportsKV` is an
 * `XmlImportsRepository` despite its ending. The type `Stores` is read off the function, so the
 * object and its type can't drift apart. Each call makes new repository objects, to be handed to
 * whoever needs them.
 */
import { AnimalsRepository } from './repositories/animals-repository.ts';
import { AuditEventsRepository } from './repositories/audit-events-repository.ts';
import { AuthSessionsRepository } from './repositories/auth-sessions-repository.ts';
import { BatchClosesRepository } from './repositories/batch-closes-repository.ts';
import { ChargesRepository } from './repositories/charges-repository.ts';
import { ClientCreditsRepository } from './repositories/client-credits-repository.ts';
import { ClientsRepository } from './repositories/clients-repository.ts';
import { EncounterItemsRepository } from './repositories/encounter-items-repository.ts';
import { EncountersRepository } from './repositories/encounters-repository.ts';
import { ExamsRepository } from './repositories/exams-repository.ts';
import { FiscalConfigRepository } from './repositories/fiscal-config-repository.ts';
import { InstallmentsRepository } from './repositories/installments-repository.ts';
import { InventoryMovementsRepository } from './repositories/inventory-movements-repository.ts';
import { KeyValueRepository } from './repositories/key-value-repository.ts';
import { NotasFiscaisItemsRepository } from './repositories/notas-fiscais-items-repository.ts';
import { NotasFiscaisRepository } from './repositories/notas-fiscais-repository.ts';
import { OutboxRepository } from './repositories/outbox-repository.ts';
import { PayableTitlesRepository } from './repositories/payable-titles-repository.ts';
import { PaymentsRepository } from './repositories/payments-repository.ts';
import { PermissionsRepository } from './repositories/permissions-repository.ts';
import { PrescriptionsRepository } from './repositories/prescriptions-repository.ts';
import { ProductsRepository } from './repositories/products-repository.ts';
import { PurchaseOrdersRepository } from './repositories/purchase-orders-repository.ts';
import { RolePermissionsRepository } from './repositories/role-permissions-repository.ts';
import { RolesRepository } from './repositories/roles-repository.ts';
import { ServiceRecordsRepository } from './repositories/service-records-repository.ts';
import { StockLocationsRepository } from './repositories/stock-locations-repository.ts';
import { SuppliersRepository } from './repositories/suppliers-repository.ts';
import { SyncRecordsRepository } from './repositories/sync-records-repository.ts';
import { UserPermissionExceptionsRepository } from './repositories/user-permission-exceptions-repository.ts';
import { UserRoleAssignmentsRepository } from './repositories/user-role-assignments-repository.ts';
import { UsersRepository } from './repositories/users-repository.ts';
import { VaccineRecordsRepository } from './repositories/vaccine-records-repository.ts';
import { XmlImportsRepository } from './repositories/xml-imports-repository.ts';

/**
 * Taken from what `createStores` returns, so a repository added there shows up here with its exact
 * class and its own methods, such as `listByAnimal`. Leave the function's return type inferred:
 * naming `Stores` there would make the two refer to each other, which the compiler rejects.
 * Renaming a property below changes this type for all code that uses it.
 */
export type Stores = ReturnType<typeof createStores>;

/** One store for each table. Building them touches no table, so it may happen before the database is open. */
export function createStores() {
  // The property name is what callers write; the class, or the argument given to it, decides the
  // table. `KeyValueRepository` serves several tables, so `company`, `catalogs`, `appState` and
  // `reproducaoFichas` differ here by that text alone. A table added to `TABLES` doesn't turn up
  // by itself: it needs its own line in this object, and nothing in this function compares the two
  // lists.
  return {
    clients: new ClientsRepository(),
    animals: new AnimalsRepository(),
    encounters: new EncountersRepository(),
    encounterItems: new EncounterItemsRepository(),
    vaccineRecords: new VaccineRecordsRepository(),
    prescriptions: new PrescriptionsRepository(),
    charges: new ChargesRepository(),
    payments: new PaymentsRepository(),
    installments: new InstallmentsRepository(),
    batchCloses: new BatchClosesRepository(),
    clientCredits: new ClientCreditsRepository(),
    payableTitles: new PayableTitlesRepository(),
    products: new ProductsRepository(),
    purchaseOrders: new PurchaseOrdersRepository(),
    inventoryMovements: new InventoryMovementsRepository(),
    stockLocations: new StockLocationsRepository(),
    serviceRecords: new ServiceRecordsRepository(),
    exams: new ExamsRepository(),
    suppliers: new SuppliersRepository(),
    audit: new AuditEventsRepository(),
    syncRecords: new SyncRecordsRepository(),
    outbox: new OutboxRepository(),
    users: new UsersRepository(),
    authSessions: new AuthSessionsRepository(),
    roles: new RolesRepository(),
    permissions: new PermissionsRepository(),
    rolePermissions: new RolePermissionsRepository(),
    userRoleAssignments: new UserRoleAssignmentsRepository(),
    userPermissionExceptions: new UserPermissionExceptionsRepository(),
    companyKV: new KeyValueRepository('company'),
    catalogsKV: new KeyValueRepository('catalogs'),
    appStateKV: new KeyValueRepository('appState'),
    xmlImportsKV: new XmlImportsRepository(),
    reproducaoKV: new KeyValueRepository('reproducaoFichas'),
    notasFiscais: new NotasFiscaisRepository(),
    notasFiscaisItems: new NotasFiscaisItemsRepository(),
    fiscalConfig: new FiscalConfigRepository(),
  };
}
