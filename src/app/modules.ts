/** In the order of the menu. */
export const MODULE_NAVIGATION_GROUPS = [
  { label: 'Geral', items: [createModuleEntry('dashboard', '📊', 'Dashboard', 'Início')] },
  {
    label: 'Clínico',
    items: [
      createModuleEntry('clientes', '👤', 'Clientes'),
      createModuleEntry('animais', '🐴', 'Animais'),
      createModuleEntry('agenda', '🗓️', 'Agenda'),
      createModuleEntry('atendimentos', '🩺', 'Atendimentos', 'Atend.'),
      createModuleEntry('internacao', '🏥', 'Internação', 'Intern.'),
      createModuleEntry('vacinas', '💉', 'Vacinas'),
      createModuleEntry('reproducao', '🧬', 'Reprodução', 'Reprod.'),
    ],
  },
  {
    label: 'Catálogo',
    items: [
      createModuleEntry('catalogo', '📦', 'Produtos'),
      createModuleEntry('servicos', '🛠️', 'Serviços'),
      createModuleEntry('exames', '🧪', 'Exames'),
    ],
  },
  {
    label: 'Financeiro',
    items: [
      createModuleEntry('financeiro', '💰', 'Contas a Receber', 'Receber'),
      createModuleEntry('relatorios', '📈', 'Relatórios', 'BI'),
      createModuleEntry('batch-closing', '🧾', 'Fechamento em Lote', 'Lotes'),
      createModuleEntry('contaspagar', '💸', 'Contas a Pagar', 'Pagar'),
      createModuleEntry('fiscal', '🧾', 'Fiscal / NF-e', 'Fiscal'),
      createModuleEntry('fornecedores', '🏪', 'Fornecedores', 'Fornec.'),
      createModuleEntry('compras', '🛒', 'Compras'),
      createModuleEntry('importacaoxml', '🧩', 'Importação XML', 'XML'),
    ],
  },
  {
    label: 'Configuração',
    items: [
      createModuleEntry('usuarios', '👥', 'Usuários'),
      createModuleEntry('empresa', '🏢', 'Empresa'),
      createModuleEntry('backup', '💾', 'Backup'),
    ],
  },
] as const;

/**
 * The union of the literal keys. It rests on the `as const` above and on the const type parameter
 * of `createModuleEntry`: were a key widened to string, any text would pass as a route.
 */
export type RouteKey = (typeof MODULE_NAVIGATION_GROUPS)[number]['items'][number]['key'];

export interface ModuleRegistryEntry<Key extends string = RouteKey> {
  key: Key;
  label: string;
  shortLabel: string;
  emoji: string;
}

export const MODULE_ENTRIES: readonly ModuleRegistryEntry[] =
  MODULE_NAVIGATION_GROUPS.flatMap<ModuleRegistryEntry>((group) => [...group.items]);

/**
 * Typed as a set of strings, so that `has` can be asked about a text that isn't known to be a key
 * yet.
 */
export const MODULE_KEYS: ReadonlySet<string> = new Set(MODULE_ENTRIES.map((entry) => entry.key));

/** Page titles that say more than the menu. */
const LONGER_TITLES: Partial<Record<string, string>> = {
  reproducao: 'Reprodução Equina',
  relatorios: 'Relatórios & BI',
  backup: 'Backup & Restauração',
} satisfies Partial<Record<RouteKey, string>>;

/**
 * The longer title wins over the label of the menu: "reproducao" gives "Reprodução Equina", while
 * "clientes", which has none, gives "Clientes".
 */
export const MODULE_TITLES: Readonly<Record<string, string>> = Object.fromEntries(
  MODULE_ENTRIES.map((entry) => [entry.key, LONGER_TITLES[entry.key] ?? entry.label]),
);

/**
 * Takes any text; a key without a title stands for itself.
 */
export function getModuleTitle(key: string): string {
  return MODULE_TITLES[key] ?? key;
}

/**
 * Compares exactly, case included: "Clientes" is no key, "clientes" is. A true answer narrows the
 * text to `RouteKey` for the caller.
 */
export function isRouteKey(key: string): key is RouteKey {
  return MODULE_KEYS.has(key);
}

/**
 * Has to stay a function declaration: the groups above call it while the module loads, and only a
 * hoisted function exists by then. Without a short label the full one serves for both, as with
 * "Agenda".
 */
function createModuleEntry<const Key extends string>(
  key: Key,
  emoji: string,
  label: string,
  shortLabel = label,
): ModuleRegistryEntry<Key> {
  return { key, label, shortLabel, emoji };
}
