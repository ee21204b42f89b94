/*
 * Maps each route to a function that imports its screen and resolves to the component. ModuleRoute
 * looks the loader up by route, calls it when the screen hasn't come to this page yet, and keeps
 * the result in a map of its own. Nothing is cached or caught here. Since the table is a Record
 * over RouteKey, a new route needs its entry here before the program compiles.
 */
import type { ComponentType } from 'react';
import type { RouteKey } from '@/app/modules.ts';

/**
 * Resolves to the component itself, not to the module around it. A rejection goes to ModuleScreen,
 * which reports the part as not on this device.
 */
type ScreenLoader = () => Promise<ComponentType>;

/** Each module's screen is a unit of its own, fetched when the module is first opened. */
export const MODULE_SCREENS: Readonly<Record<RouteKey, ScreenLoader>> = {
  // The import stands inside a function, so the file is asked for at the call; outside it, every
  // screen would be fetched along with this table. The path is written out because the bundler has
  // to see it to split the screen off.
  dashboard: async () =>
    (await import('@/reports/screens/dashboard/dashboard-screen.tsx')).DashboardModuleScreen,
  // The key is the route's name and need not match the folder or the component: this one opens the
  // products screen.
  catalogo: async () => (await import('@/catalog/screens/products/products-screen.tsx')).CatalogModuleScreen,
  servicos: async () => (await import('@/catalog/screens/services/services-screen.tsx')).ServicesModuleScreen,
  exames: async () => (await import('@/catalog/screens/exams/exams-screen.tsx')).ExamsModuleScreen,
  clientes: async () => (await import('@/patients/screens/clients/clients-screen.tsx')).ClientsModuleScreen,
  agenda: async () => (await import('@/clinical/screens/agenda/agenda-screen.tsx')).AgendaModuleScreen,
  atendimentos: async () =>
    (await import('@/encounters/workspace/screens/encounters/encounters-screen.tsx')).EncountersModuleScreen,
  animais: async () => (await import('@/patients/screens/animals/animals-screen.tsx')).AnimalsModuleScreen,
  internacao: async () =>
    (await import('@/clinical/screens/hospital/hospital-screen.tsx')).InternacaoModuleScreen,
  reproducao: async () =>
    (await import('@/clinical/screens/reproduction/reproduction-screen.tsx')).ReproducaoModuleScreen,
  'batch-closing': async () =>
    (await import('@/encounters/domain/screens/batch-closing/batch-closing-screen.tsx'))
      .BatchClosingModuleScreen,
  vacinas: async () => (await import('@/clinical/screens/vaccines/vaccines-screen.tsx')).VacinasModuleScreen,
  // Opens the receivables; the payables have a route of their own, contaspagar.
  financeiro: async () =>
    (await import('@/finance/screens/receivables/receivables-screen.tsx')).FinanceiroModuleScreen,
  contaspagar: async () =>
    (await import('@/finance/screens/payables/payables-screen.tsx')).ContasPagarModuleScreen,
  fiscal: async () => (await import('@/finance/screens/fiscal/fiscal-screen.tsx')).FiscalModuleScreen,
  compras: async () =>
    (await import('@/purchasing/screens/purchases/purchases-screen.tsx')).ComprasModuleScreen,
  fornecedores: async () =>
    (await import('@/purchasing/screens/suppliers/suppliers-screen.tsx')).FornecedoresModuleScreen,
  importacaoxml: async () =>
    (await import('@/purchasing/screens/invoices/invoices-screen.tsx')).ImportacaoXmlModuleScreen,
  relatorios: async () =>
    (await import('@/reports/screens/management/reports-screen.tsx')).ReportsModuleScreen,
  usuarios: async () => (await import('@/identity/screens/users/users-screen.tsx')).UsuariosModuleScreen,
  empresa: async () => (await import('@/admin/screens/company/company-screen.tsx')).CompanyModuleScreen,
  backup: async () => (await import('@/admin/screens/backup/backup-screen.tsx')).BackupModuleScreen,
};
