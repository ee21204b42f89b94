/*
 * Gives a table the Portuguese name that people see, from a fixed list first and from the sync
 * names otherwise. Restoring a backup and counting rows both label their tables here, so a changed
 * text shows in both.
 */
import { isKeyOf } from '@/lib/stored-values.ts';
import type { StoreName } from '@/store/types.ts';
import type { KindNames } from '@/sync/model/kind-names.ts';

/**
 * `satisfies` rejects a key that isn't a store name, yet keeps the exact keys for the lookup
 * below. `Partial` lets a store go without a label here.
 */
const BACKUP_STORE_LABELS = {
  clients: 'Clientes',
  animals: 'Animais',
  encounters: 'Atendimentos',
  encounterItems: 'Itens de Atendimento',
  vaccineRecords: 'Vacinas',
  prescriptions: 'Receituário',
  charges: 'Cobranças',
  payments: 'Pagamentos',
  installments: 'Parcelas',
  batchCloses: 'Fechamentos em Lote',
  products: 'Produtos',
  purchaseOrders: 'Pedidos de Compra',
  inventoryMovements: 'Movimentações de Estoque',
  serviceRecords: 'Serviços',
  exams: 'Exames',
  suppliers: 'Fornecedores',
  payableTitles: 'Contas a Pagar',
  auditEvents: 'Auditoria',
  outbox: 'Fila de sincronização',
  syncRecords: 'Sincronização',
  users: 'Usuários',
  authSessions: 'Sessões de Autenticação',
  roles: 'Perfis',
  permissions: 'Catálogo de Permissões',
  rolePermissions: 'Permissões por Perfil',
  userRoleAssignments: 'Perfis por Usuário',
  userPermissionExceptions: 'Exceções de Usuário',
  company: 'Empresa (Config)',
  catalogs: 'Catálogos (Config)',
  appState: 'Estado do App',
  xmlImports: 'Importações XML',
  reproducaoFichas: 'Fichas de Reprodução',
  notasFiscais: 'Notas Fiscais',
  notasFiscaisItems: 'Itens de NF',
  fiscalConfigs: 'Config. Fiscal',
  clientCredits: 'Créditos de Cliente',
  stockLocations: 'Locais de Estoque',
} satisfies Partial<Record<StoreName, string>>;

/** The table as people know it; else what one of its records is called. */
export function labelOfStore(name: string, kindNames: KindNames): string {
  // 'products' gives 'Produtos'; a name outside the list goes to `syncEntityLabel`.
  return isKeyOf(BACKUP_STORE_LABELS, name) ? BACKUP_STORE_LABELS[name] : kindNames.syncEntityLabel(name);
}
