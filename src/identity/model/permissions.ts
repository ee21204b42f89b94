/*
 * Defines the built-in roles, the permissions each one holds and the permission behind each
 * screen. The sets are put together while the module loads, from the catalog and its view and edit
 * lists, so the catalog has to be loaded first; the import of the row type vanishes at run time
 * and makes no cycle. Other modules look rights up by role code after isKnownRoleCode has vouched
 * for it, and roleCodesForLegacyRole leads old profiles to the same roles.
 */
import {
  EDIT_PERMISSION_CODES,
  PERMISSION_CATALOG,
  type PermissionCode,
  VIEW_PERMISSION_CODES,
} from './permission-catalog.ts';
import type { SecurityRole } from './permission-rows.ts';

/**
 * A role added here must also get a set in ROLE_PERMISSION_SETS, which the compiler demands, and a
 * row in SYSTEM_ROLES, which it doesn't. Without that row isKnownRoleCode rejects the code, and
 * getRolePermissions answers with an empty list.
 */
export type SystemRoleCode =
  'system_master' | 'administrador' | 'gestor' | 'veterinario' | 'recepcao' | 'financeiro' | 'leitura';

/** The times are filled in when the roles are written to the database. */
export const SYSTEM_ROLES: readonly Readonly<SecurityRole>[] = [
  systemRole('system_master', 'System Master', 'Acesso total ao sistema.', 100),
  systemRole('administrador', 'Administrador', 'Administração operacional completa.', 90),
  systemRole('gestor', 'Gestor', 'Gestão operacional e visão gerencial.', 70),
  systemRole('veterinario', 'Veterinário', 'Atuação clínica e prontuário.', 60),
  systemRole('recepcao', 'Recepção', 'Atendimento operacional básico.', 40),
  systemRole('financeiro', 'Financeiro', 'Operação financeira e fiscal.', 55),
  systemRole('leitura', 'Somente leitura', 'Acesso de consulta.', 10),
];

/**
 * This is the whole set of recepcao and the base of veterinario, so a code added here reaches both
 * roles.
 */
const RECEPTION_CODES = [
  'dashboard.panel.view',
  'empresa.profile.view',
  'clientes.record.view',
  'clientes.record.edit',
  'animais.record.view',
  'animais.record.edit',
  'atendimentos.record.view',
  'internacao.record.view',
  'internacao.record.edit',
  'agenda.record.view',
] as const satisfies readonly PermissionCode[];

/** What each role may do. These sets decide, not the stored pairs that the role matrix shows. */
export const ROLE_PERMISSION_SETS: Readonly<Record<SystemRoleCode, readonly PermissionCode[]>> = {
  system_master: PERMISSION_CATALOG.map((permission) => permission.code),
  administrador: administratorCodes(),
  gestor: [
    ...VIEW_PERMISSION_CODES,
    ...EDIT_PERMISSION_CODES,
    'importacaoxml.item.resolve',
    'importacaoxml.product.create',
    'importacaoxml.conversion.edit',
    'importacaoxml.finance.edit',
    'importacaoxml.price.suggest',
    'importacaoxml.finalize.execute',
    'importacaoxml.reopen.execute',
    'importacaoxml.matching.override',
    'importacaoxml.inspection.override',
    'importacaoxml.duplicate.override',
    'importacaoxml.reprocess.execute',
    'atendimentos.batchclose.send',
    'atendimentos.finalize.execute',
    'atendimentos.batchpending.reclassify',
    'atendimentos.discount.grant',
    'atendimentos.item.value.edit',
    'atendimentos.item.delete',
    'atendimentos.doc.reprint',
    'internacao.task.execute',
    'internacao.discharge.execute',
    'catalogo.produto.stock.adjust',
    'compras.order.create',
    'compras.order.edit',
    'compras.order.approve',
    'compras.order.cancel',
    'backup.record.export',
  ],
  veterinario: [
    ...RECEPTION_CODES,
    'servicos.record.view',
    'exames.record.view',
    'vacinas.record.view',
    'reproducao.record.view',
    'atendimentos.batchclose.send',
    'atendimentos.finalize.execute',
    'atendimentos.batchpending.reclassify',
    'atendimentos.item.value.edit',
    'atendimentos.item.delete',
    'atendimentos.attachment.delete',
    'atendimentos.doc.reprint',
    'internacao.task.execute',
    'internacao.discharge.execute',
  ],
  recepcao: RECEPTION_CODES,
  financeiro: [
    'dashboard.panel.view',
    'empresa.profile.view',
    'financeiro.titulo.view',
    'relatorios.analytics.view',
    'contaspagar.titulo.view',
    'fornecedores.record.view',
    'compras.record.view',
    'compras.replenishment.view',
    'compras.order.create',
    'compras.order.edit',
    'compras.order.approve',
    'compras.order.cancel',
    'importacaoxml.record.view',
    'importacaoxml.item.resolve',
    'importacaoxml.conversion.edit',
    'importacaoxml.finance.edit',
    'importacaoxml.price.suggest',
    'importacaoxml.finalize.execute',
    'importacaoxml.reopen.execute',
    'importacaoxml.matching.override',
    'importacaoxml.inspection.override',
    'importacaoxml.duplicate.override',
    'importacaoxml.reprocess.execute',
    'importacaoxml.reverse.execute',
    'importacaoxml.lot.override',
    'backup.record.view',
    'backup.record.export',
    'fiscal.record.view',
    'atendimentos.batchclose.execute',
    'financeiro.titulo.cancel',
    'financeiro.parcela.edit',
    'financeiro.baixa.force',
  ],
  leitura: VIEW_PERMISSION_CODES,
};

/** The permission that opens each screen; a key without one opens for nobody. */
export const ROUTE_PERMISSION_MAP: Readonly<Record<string, PermissionCode>> = {
  dashboard: 'dashboard.panel.view',
  empresa: 'empresa.profile.view',
  clientes: 'clientes.record.view',
  animais: 'animais.record.view',
  atendimentos: 'atendimentos.record.view',
  internacao: 'internacao.record.view',
  agenda: 'agenda.record.view',
  catalogo: 'catalogo.produto.view',
  servicos: 'servicos.record.view',
  exames: 'exames.record.view',
  vacinas: 'vacinas.record.view',
  reproducao: 'reproducao.record.view',
  financeiro: 'financeiro.titulo.view',
  relatorios: 'relatorios.analytics.view',
  contaspagar: 'contaspagar.titulo.view',
  fornecedores: 'fornecedores.record.view',
  compras: 'compras.record.view',
  importacaoxml: 'importacaoxml.record.view',
  backup: 'backup.record.view',
  fiscal: 'fiscal.record.view',
  usuarios: 'usuarios.user.view',
  perfis: 'perfis.role.view',
  'batch-closing': 'atendimentos.batchclose.execute',
};

/** The three profiles from before roles existed; every user still carries one. */
export const LEGACY_ROLE_LABELS = { master: 'Master', admin: 'Administrador', user: 'Usuário' } as const;
/**
 * Derived from the labels, so a profile can't exist without one.
 */
export type LegacyRole = keyof typeof LEGACY_ROLE_LABELS;

/**
 * The last resort of resolveAuthorization, which takes the first list that isn't empty; this one
 * never is. 'user', null and unknown text all end at 'leitura', so missing data yields a reader
 * and not an administrator.
 */
export function roleCodesForLegacyRole(role: string | null | undefined): SystemRoleCode[] {
  if (role === 'master') return ['system_master'];
  return role === 'admin' ? ['administrador'] : ['leitura'];
}

/**
 * Takes any value, since role codes also come from stored rows. Comparing against the listed
 * roles, rather than looking the code up as a key, keeps inherited names such as 'constructor'
 * from passing.
 */
export function isKnownRoleCode(code: unknown): code is SystemRoleCode {
  return SYSTEM_ROLES.some((role) => role.code === code);
}

/** Everything but what stays with the master: prescribing and repairing imports. */
function administratorCodes(): PermissionCode[] {
  // Two sources are joined: the view and edit lists, and all codes of the named modules. A new
  // permission in 'compras' is therefore granted by itself, while one in 'clientes' arrives only
  // through VIEW_PERMISSION_CODES or EDIT_PERMISSION_CODES. Codes such as 'fiscal.record.view'
  // come from both sources, and the set keeps one of each.
  const codes = new Set<PermissionCode>([
    ...VIEW_PERMISSION_CODES,
    ...EDIT_PERMISSION_CODES,
    ...codesOfModules('empresa', 'atendimentos', 'internacao', 'financeiro', 'importacaoxml', 'backup'),
    ...codesOfModules('fiscal', 'catalogo', 'compras', 'usuarios', 'perfis'),
  ]);
  // Both removals must follow the filling of the set, because the modules 'atendimentos' and
  // 'backup' bring these two codes in.
  codes.delete('atendimentos.prescription.issue');
  codes.delete('backup.migration.execute');
  return [...codes];
}

/**
 * Matches the whole module key, so 'financeiro' does not bring in 'contaspagar'. The result
 * follows the order of the arguments and, within a module, that of the catalog; a key without
 * permissions adds nothing.
 */
function codesOfModules(...moduleKeys: readonly string[]): PermissionCode[] {
  return moduleKeys.flatMap((moduleKey) =>
    PERMISSION_CATALOG.filter((permission) => permission.moduleKey === moduleKey).map(({ code }) => code),
  );
}

/**
 * Called while SYSTEM_ROLES is being built above, which works because function declarations are
 * hoisted; as a constant arrow function it would have to move up.
 */
function systemRole(code: SystemRoleCode, name: string, description: string, priority: number): SecurityRole {
  // Derived from the code, as in 'role_gestor', so a role has the same id wherever the list is
  // built.
  const id = `role_${code}`;
  return {
    id,
    code,
    name,
    description,
    isSystem: true,
    isActive: true,
    priority,
    createdAt: '',
    updatedAt: '',
  };
}
