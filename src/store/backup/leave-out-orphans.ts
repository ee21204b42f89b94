/*
 * Removes restored rows whose reference leads nowhere and records what went. `leaveOutOrphans`
 * runs the rules one by one through `takeOut`, which replaces a store's list in the shared `rows`
 * and returns an entry for each row removed. Later rules read the lists that earlier ones
 * shortened, so their order is part of the result. The caller gets its `rows` object changed and
 * the removals counted by store.
 */
import { foldSearchText } from '@/lib/search-text.ts';
import { isNonBlankText, type PlainObject } from '@/lib/values.ts';
import type { StoreName } from '../tables.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { BackupRows } from './all-rows.ts';

interface Orphan {
  action: 'quarantine';
  store: StoreName;
  recordId: string;
  code: string;
  message: string;
  targetStore: StoreName;
  targetId?: string;
}

/**
 * One reference to check: `field` of a row in `store` must name the `id` of a row in `target`.
 * Several rules may cover the same store; a row goes as soon as one of them rejects it, and is
 * then no longer there for the next, so it is noted once.
 */
interface LinkRule {
  store: StoreName;
  field: string;
  target: StoreName;
  code: string;
  message: string;
  /** A record without any reference goes, too. */
  isRequired?: true;
  /**
   * Narrows the rule to some rows; those for which it gives false stay even with a broken
   * reference. Left out, the rule covers the whole store.
   */
  concerns?: (row: PlainObject) => boolean;
}

/**
 * Compared with text that went through `foldSearchText`, so a new entry has to be written in that
 * folded form.
 */
const PLACEHOLDERS = ['cole_aqui', 'cole aqui', 'placeholder', 'substitua', 'todo', 'dummy'];

/**
 * What nobody could open or settle without the record that it names. All else stays: a visit is worth keeping
 * without its animal, and so is a sale without its product. In this order: what goes takes along what follows.
 */
const RULES: readonly LinkRule[] = [
  {
    store: 'encounters',
    field: 'clientId',
    target: 'clients',
    code: 'TECHNICAL_PLACEHOLDER_ENCOUNTER_QUARANTINED',
    message: 'Atendimento técnico/placeholder sem cliente foi removido da base operacional restaurada.',
    isRequired: true,
    // Stands before the general encounter rule, which would otherwise take numbered placeholders
    // under its own code. It also reaches what that rule would keep as a draft: an encounter with
    // the id 'dummy-1', no number and no client goes here.
    concerns: ({ id, encounterNumber, clientId }) =>
      textOr(clientId).trim() === '' && [id, encounterNumber].some(isPlaceholderText),
  },
  {
    store: 'encounters',
    field: 'clientId',
    target: 'clients',
    code: 'ENCOUNTER_ORPHAN_CLIENT_QUARANTINED',
    message: 'Atendimento apontava para cliente inexistente e foi removido da base operacional restaurada.',
    isRequired: true,
    // A draft may still wait for its client.
    concerns: ({ encounterNumber }) => isNonBlankText(encounterNumber),
  },
  {
    store: 'charges',
    field: 'clientId',
    target: 'clients',
    code: 'CHARGE_ORPHAN_CLIENT_QUARANTINED',
    message: 'Cobrança apontava para cliente inexistente e foi removida da base operacional restaurada.',
    isRequired: true,
  },
  {
    store: 'clientCredits',
    field: 'clientId',
    target: 'clients',
    code: 'CLIENT_CREDIT_ORPHAN_CLIENT_QUARANTINED',
    message: 'Crédito apontava para cliente inexistente e foi removido da base operacional restaurada.',
    isRequired: true,
  },
  ...(['payments', 'installments'] as const).map(
    (store): LinkRule => ({
      store,
      field: 'chargeId',
      target: 'charges',
      code: 'FINANCIAL_CHILD_ORPHAN_CHARGE_QUARANTINED',
      message:
        'Registro financeiro apontava para cobrança inexistente e foi removido da base operacional restaurada.',
      isRequired: true,
    }),
  ),
  {
    store: 'userRoleAssignments',
    field: 'userId',
    target: 'users',
    code: 'USER_ROLE_ORPHAN_USER_QUARANTINED',
    message:
      'Vínculo de perfil apontava para usuário inexistente e foi removido da base operacional restaurada.',
  },
  {
    store: 'userRoleAssignments',
    field: 'roleId',
    target: 'roles',
    code: 'USER_ROLE_ORPHAN_ROLE_QUARANTINED',
    message:
      'Vínculo de perfil apontava para perfil inexistente e foi removido da base operacional restaurada.',
  },
  {
    store: 'userPermissionExceptions',
    field: 'userId',
    target: 'users',
    code: 'PERMISSION_EXCEPTION_ORPHAN_USER_QUARANTINED',
    message:
      'Exceção de permissão apontava para usuário inexistente e foi removida da base operacional restaurada.',
  },
  {
    store: 'userPermissionExceptions',
    field: 'permissionId',
    target: 'permissions',
    code: 'PERMISSION_EXCEPTION_ORPHAN_PERMISSION_QUARANTINED',
    message:
      'Exceção de permissão apontava para permissão inexistente e foi removida da base operacional restaurada.',
  },
];

/** Takes the orphans out of the rows, and leaves a note about them among the rows of `appState`. */
export function leaveOutOrphans(rows: BackupRows, now: string): Partial<Record<StoreName, number>> {
  // Charges are settled before payments and installments. If charge 'c1' names a missing client,
  // it goes first; a payment with the `chargeId` 'c1' then finds no target and goes as well.
  const orphans = RULES.flatMap((rule) => takeOut(rows, rule));
  const countByStore: Partial<Record<StoreName, number>> = {};
  for (const { store } of orphans) countByStore[store] = (countByStore[store] ?? 0) + 1;
  if (orphans.length > 0) {
    // The details stop at 20 entries to bound the size of the note, while the counts cover
    // everything: 35 orphans give an `actionCount` of 35 and 20 `actions`. Without orphans no note
    // is added.
    rows.appState.push({
      key: `backupRestore:quarantine:${now}`,
      value: {
        source: 'BackupRestoreOrchestrator',
        actionCount: orphans.length,
        droppedByStore: countByStore,
        actions: orphans.slice(0, 20),
        note: 'Registros não restaurados na base operacional porque violavam integridade referencial. O arquivo de backup original permanece como fonte para auditoria/reprocessamento.',
      },
      createdAt: now,
      updatedAt: now,
    });
  }
  return countByStore;
}

/**
 * Splits the store's rows by one rule: those that pass become the new list, the others are
 * returned as orphans.
 */
function takeOut(rows: BackupRows, rule: LinkRule): Orphan[] {
  const { store, field, target, code, message, isRequired = false, concerns = () => true } = rule;
  // Built anew for each rule, because an earlier rule may have removed some of these targets.
  const targets = new Set(rows[target].map(({ id }) => textOr(id)));
  const orphans: Orphan[] = [];
  rows[store] = rows[store].filter((row) => {
    const targetId = textOr(row[field]).trim();
    // A blank reference is a broken one only if the rule requires it: a charge without a client
    // fails, a role assignment with a blank `roleId` passes. A reference that is filled in has to
    // be found among the targets in either case.
    const isLinked = targetId === '' ? !isRequired : targets.has(targetId);
    if (isLinked || !concerns(row)) return true;
    orphans.push({
      action: 'quarantine',
      store,
      recordId: textOr(row['id']) || 'N/D',
      code,
      message,
      targetStore: target,
      ...(targetId !== '' && { targetId }),
    });
    return false;
  });
  return orphans;
}

/**
 * Looks for the placeholder anywhere in the text, so 'dummy-1' counts as one; an empty text
 * matches none.
 */
function isPlaceholderText(value: unknown): boolean {
  const text = foldSearchText(textOr(value)).trim();
  return PLACEHOLDERS.some((placeholder) => text.includes(placeholder));
}
