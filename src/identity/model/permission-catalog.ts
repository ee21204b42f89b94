/**
 * Holds the table of permissions and derives from it the catalog that the role sets, the checks
 * and the stored records build on. An entry is a bare description or, when guarded, this pair of
 * description and guard. While the module loads, the keys become PERMISSION_CODES, and
 * definePermission splits each into module, resource and action and turns the guard into flags.
 * The functions are hoisted, but PERMISSIONS and RESOURCE_AND_ACTION are constants and must stay
 * above the catalog that reads them. The narrower lists for viewing, editing and acting serve as
 * building blocks for roles and listings.
 */
type Guarded = readonly [description: string, guard: 'critical' | 'reauth'];

/**
 * Every permission that an operation can ask for, in the order of the role matrix. 'reauth' marks critical
 * ones for which the person must also have proved recently who they are.
 */
const PERMISSIONS = {
  'dashboard.panel.view': 'Acessar o painel principal',
  'empresa.profile.view': 'Visualizar dados da empresa',
  'empresa.profile.update': ['Editar dados da empresa', 'critical'],
  'clientes.record.view': 'Visualizar clientes',
  'clientes.record.edit': 'Criar e editar clientes',
  'animais.record.view': 'Visualizar animais',
  'animais.record.edit': 'Criar e editar animais',
  'atendimentos.record.view': 'Visualizar atendimentos',
  'internacao.record.view': 'Visualizar internações',
  'internacao.record.edit': 'Admitir e editar registros de internação',
  'internacao.task.execute': 'Executar plano terapêutico de internação',
  'internacao.discharge.execute': ['Registrar alta de internação', 'reauth'],
  'agenda.record.view': 'Visualizar agenda',
  'catalogo.produto.view': 'Visualizar catálogo de produtos',
  'servicos.record.view': 'Visualizar serviços',
  'exames.record.view': 'Visualizar exames',
  'vacinas.record.view': 'Visualizar vacinas',
  'reproducao.record.view': 'Visualizar reprodução equina',
  'financeiro.titulo.view': 'Visualizar financeiro',
  'relatorios.analytics.view': 'Visualizar relatórios gerenciais e indicadores analíticos',
  'atendimentos.batchclose.execute': ['Executar fechamento financeiro em lote', 'reauth'],
  'atendimentos.batchclose.send': 'Enviar atendimento para lote',
  'atendimentos.finalize.execute': ['Finalizar atendimento com fechamento financeiro', 'reauth'],
  'atendimentos.prescription.issue': ['Emitir receituário veterinário', 'critical'],
  'atendimentos.reopen': ['Reabrir atendimento finalizado', 'reauth'],
  'atendimentos.status.revert': ['Regredir status de atendimento', 'reauth'],
  'atendimentos.batchpending.reclassify': [
    'Reclassificar atendimento em lote pendente antes do fechamento financeiro',
    'critical',
  ],
  'atendimentos.discount.grant': 'Aplicar desconto em atendimento',
  'atendimentos.date.edit': 'Editar data/hora de atendimento',
  'atendimentos.responsible.change': [
    'Alterar veterinário responsável do atendimento com reautenticação',
    'reauth',
  ],
  'atendimentos.attachment.delete': 'Excluir anexo de atendimento',
  'atendimentos.doc.reprint': 'Reimprimir documentos de atendimento finalizado',
  'atendimentos.item.value.edit': 'Editar valor do item do atendimento',
  'atendimentos.item.delete': 'Excluir item do atendimento',
  'financeiro.titulo.cancel': ['Cancelar título financeiro', 'reauth'],
  'financeiro.parcela.edit': ['Editar parcela de título financeiro', 'critical'],
  'financeiro.baixa.force': ['Forçar baixa financeira manual', 'reauth'],
  'contaspagar.titulo.view': 'Visualizar contas a pagar',
  'fornecedores.record.view': 'Visualizar fornecedores',
  'compras.record.view': 'Visualizar pedidos de compra',
  'compras.replenishment.view': 'Visualizar recomendações de reposição',
  'compras.order.create': 'Criar pedido de compra',
  'compras.order.edit': 'Editar pedido de compra em aberto',
  'compras.order.approve': ['Aprovar pedido de compra', 'reauth'],
  'compras.order.send': ['Marcar pedido de compra como enviado ao fornecedor', 'critical'],
  'compras.order.receive': ['Registrar recebimento de pedido de compra', 'critical'],
  'compras.order.cancel': ['Cancelar pedido de compra', 'reauth'],
  'compras.order.close': ['Fechar pedido de compra', 'critical'],
  'compras.matching.override': ['Autorizar divergência de conciliação de compra', 'reauth'],
  'importacaoxml.record.view': 'Visualizar importação XML',
  'importacaoxml.item.resolve': 'Resolver vínculo de item da entrada de compras',
  'importacaoxml.product.create': ['Criar produto a partir do documento', 'critical'],
  'importacaoxml.conversion.edit': ['Alterar unidade e fator de conversão da entrada de compras', 'critical'],
  'importacaoxml.finance.edit': ['Editar revisão financeira da entrada de compras', 'critical'],
  'importacaoxml.price.suggest': ['Editar sugestão de preço da entrada de compras', 'critical'],
  'importacaoxml.finalize.execute': ['Finalizar entrada de compras', 'reauth'],
  'importacaoxml.reopen.execute': ['Reabrir entrada de compras finalizada', 'reauth'],
  'importacaoxml.matching.override': ['Aprovar divergência de pedido de compra fora da tolerância', 'reauth'],
  'importacaoxml.inspection.override': [
    'Concluir entrada com inspeção pendente mediante exceção formal',
    'reauth',
  ],
  'importacaoxml.duplicate.override': ['Aprovar duplicidade semântica de entrada manual', 'reauth'],
  'importacaoxml.reprocess.execute': ['Reprocessar entrada de compras', 'reauth'],
  'importacaoxml.reverse.execute': ['Estornar entrada de compras', 'reauth'],
  'importacaoxml.lot.override': ['Finalizar entrada com alerta de lote/validade', 'critical'],
  'backup.record.view': 'Visualizar backups',
  'backup.record.export': 'Exportar backup',
  'backup.record.restore': ['Restaurar backup', 'reauth'],
  'backup.migration.execute': ['Aplicar reparo de importação de sistema legado', 'reauth'],
  'fiscal.record.view': 'Visualizar módulo fiscal',
  'fiscal.nota.emit': ['Emitir rascunho de nota fiscal', 'reauth'],
  'fiscal.nota.transmit': ['Transmitir nota fiscal', 'reauth'],
  'fiscal.nota.cancel': ['Cancelar nota fiscal', 'reauth'],
  'catalogo.produto.price.edit': 'Editar preço de produto',
  'catalogo.produto.stock.adjust': ['Ajustar estoque manualmente', 'reauth'],
  'catalogo.produto.delete': 'Excluir produto do catálogo',
  'catalogo.produto.correct-history': [
    'Reapontar histórico de produto reidentificado (uso administrativo)',
    'reauth',
  ],
  'catalogo.produto.identity.edit': [
    'Editar identidade (nome/código/EAN/princípio ativo/concentração) de produto com histórico de vendas — mediante confirmação',
    'reauth',
  ],
  'usuarios.user.view': 'Visualizar usuários',
  'usuarios.user.create': ['Criar usuário', 'critical'],
  'usuarios.user.update': ['Editar usuário', 'critical'],
  'usuarios.user.activate': ['Ativar/desativar usuário', 'critical'],
  'usuarios.user.assign-role': ['Atribuir perfil a usuário', 'reauth'],
  'usuarios.user.manage-exception': ['Gerenciar exceções de permissão', 'reauth'],
  'usuarios.totp.reset': ['Resetar a verificação em duas etapas de um usuário', 'reauth'],
  'usuarios.audit.view': 'Visualizar auditoria de usuários',
  'perfis.role.view': 'Visualizar perfis de acesso',
  'perfis.role.update': ['Editar permissões de perfil', 'reauth'],
} as const satisfies Readonly<Record<string, string | Guarded>>;

/**
 * Taken from the keys of the table, so a code mistyped in a role set or a route fails to compile,
 * and a new permission needs only its entry there to join the type.
 */
export type PermissionCode = keyof typeof PERMISSIONS;

/**
 * One permission taken apart. The two flags are either true or absent, never false;
 * toPermissionRecord turns them into plain booleans for storage.
 */
export interface PermissionDefinition {
  readonly code: PermissionCode;
  /**
   * The text before the first dot. The administrator's rights are gathered by this key, so the
   * prefix of a new code decides whether that role receives it.
   */
  readonly moduleKey: string;
  /**
   * Normally the second segment, unless RESOURCE_AND_ACTION names another for this code.
   */
  readonly resourceKey: string;
  /**
   * Whatever follows the second segment, dots included, as in 'value.edit' for
   * 'atendimentos.item.value.edit'. The exact value 'view' is what keeps a permission out of
   * ACTION_PERMISSION_CODES.
   */
  readonly actionKey: string;
  readonly description: string;
  /**
   * Set for both guards, so a permission that requires re-authentication is critical as well.
   */
  readonly critical?: true;
  /**
   * The set behind requiresReauth in permission-checks.ts is collected from this flag.
   */
  readonly requiresReauth?: true;
}

/** Stored permission records and other devices know these by keys that don't follow their code. */
const RESOURCE_AND_ACTION: Partial<Record<PermissionCode, readonly [resource: string, action: string]>> = {
  'atendimentos.reopen': ['record', 'reopen'],
  'atendimentos.date.edit': ['record', 'date.edit'],
  'atendimentos.responsible.change': ['record', 'responsible.change'],
  'atendimentos.doc.reprint': ['document', 'reprint'],
};

/**
 * Object.keys is typed as plain strings, and the filter serves to narrow them to PermissionCode;
 * it drops nothing, since each key is in the table. The keys keep the order in which the table
 * lists them, which therefore is also the order of the catalog.
 */
const PERMISSION_CODES = Object.keys(PERMISSIONS).filter(isKnownPermissionCode);

/**
 * Built once at load. The master role is mapped straight from this list, so an entry added to the
 * table reaches that role without further change.
 */
export const PERMISSION_CATALOG: readonly PermissionDefinition[] = PERMISSION_CODES.map(definePermission);

/** What any reader of the clinic's records may see: users and profiles are not among it. */
export const VIEW_PERMISSION_CODES = [
  'dashboard.panel.view',
  'empresa.profile.view',
  'clientes.record.view',
  'animais.record.view',
  'atendimentos.record.view',
  'internacao.record.view',
  'agenda.record.view',
  'catalogo.produto.view',
  'servicos.record.view',
  'exames.record.view',
  'vacinas.record.view',
  'reproducao.record.view',
  'financeiro.titulo.view',
  'relatorios.analytics.view',
  'contaspagar.titulo.view',
  'fornecedores.record.view',
  'compras.record.view',
  'compras.replenishment.view',
  'importacaoxml.record.view',
  'backup.record.view',
  'fiscal.record.view',
] as const satisfies readonly PermissionCode[];

/**
 * The basic record editing that gestor and administrador receive as a block. Reception and the
 * vets hold the same three codes through RECEPTION_CODES, so a code added here doesn't reach them
 * by itself.
 */
export const EDIT_PERMISSION_CODES = [
  'clientes.record.edit',
  'animais.record.edit',
  'internacao.record.edit',
] as const satisfies readonly PermissionCode[];

/**
 * Selected by action key, not as the complement of VIEW_PERMISSION_CODES: 'usuarios.user.view',
 * 'usuarios.audit.view' and 'perfis.role.view' are in neither list. The three edit codes are in
 * this one too, so joining it with EDIT_PERMISSION_CODES gives duplicates.
 */
export const ACTION_PERMISSION_CODES: readonly PermissionCode[] = PERMISSION_CATALOG.filter(
  (permission) => permission.actionKey !== 'view',
).map((permission) => permission.code);

/**
 * Accepts any value, since codes also come from stored rows. Object.hasOwn looks at the table's
 * own keys alone; with the 'in' operator an inherited name such as 'constructor' would pass as a
 * permission.
 */
export function isKnownPermissionCode(code: unknown): code is PermissionCode {
  return typeof code === 'string' && Object.hasOwn(PERMISSIONS, code);
}

/**
 * Worked through for 'atendimentos.item.value.edit': the module is 'atendimentos', the resource
 * 'item', the action 'value.edit', and the bare description leaves both flags out.
 * 'compras.order.send' gains critical alone, 'compras.order.approve' gains critical and
 * requiresReauth.
 */
function definePermission(code: PermissionCode): PermissionDefinition {
  const entry: string | Guarded = PERMISSIONS[code];
  // A bare description is wrapped in a list of one, which leaves guard undefined.
  const [description, guard] = typeof entry === 'string' ? [entry] : entry;
  // The codes have at least two segments, so the empty defaults only satisfy the type checker. The
  // rest pattern collects what follows the second dot, however many segments that is.
  const [moduleKey = '', resource = '', ...action] = code.split('.');
  // An entry in the table of exceptions replaces both keys together. 'atendimentos.reopen' would
  // otherwise give the resource 'reopen' and an empty action, and 'atendimentos.date.edit' would
  // give 'date' and 'edit' in place of 'record' and 'date.edit'.
  const [resourceKey, actionKey] = RESOURCE_AND_ACTION[code] ?? [resource, action.join('.')];
  // Spreading an undefined or false value adds no key, so an unguarded permission has neither
  // flag.
  return {
    code,
    moduleKey,
    resourceKey,
    actionKey,
    description,
    ...(guard && { critical: true }),
    ...(guard === 'reauth' && { requiresReauth: true }),
  };
}
