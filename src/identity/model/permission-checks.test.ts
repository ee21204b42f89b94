/*
 * Pins down the permission checks and the role sets behind them. The first group asks can,
 * canRoute and requiresReauth directly; the second runs resolveAuthorization at a fixed time with
 * made-up assignments and exceptions; the last test compares whole role sets. The two builders
 * supply valid rows, so a case states only what matters to it.
 */
import { describe, expect, it } from 'vitest';
import { VIEW_PERMISSION_CODES } from './permission-catalog.ts';
import { can, canRoute, requiresReauth, resolveAuthorization } from './permission-checks.ts';
import type { UserPermissionException, UserRoleAssignment } from './permission-rows.ts';
import { ROLE_PERMISSION_SETS } from './permissions.ts';

/**
 * Passed in as the current time, so the results don't depend on the clock.
 */
const NOW = Date.parse('2026-03-05T12:00:00Z');
/**
 * One second before NOW: as an end date it means the row has just run out.
 */
const PAST = '2026-03-05T11:59:59.000Z';

function assignment(roleCode: string, validUntil: string | null = null): UserRoleAssignment {
  return {
    id: `ura_${roleCode}`,
    userId: 'user_1',
    roleCode,
    validFrom: PAST,
    validUntil,
    assignedBy: 'user_0',
    reason: '',
    createdAt: PAST,
    updatedAt: PAST,
  };
}

/**
 * An open-ended grant unless the case overrides a field; the given fields are spread last and win.
 */
function exception(fields: Partial<UserPermissionException>): UserPermissionException {
  return {
    id: 'upex_1',
    userId: 'user_1',
    permissionCode: 'fiscal.nota.cancel',
    effect: 'allow',
    validFrom: PAST,
    validUntil: null,
    reason: '',
    grantedBy: 'user_0',
    createdAt: PAST,
    updatedAt: PAST,
    ...fields,
  };
}

describe('checks over the signed-in user', () => {
  it('holds what the frozen list names, and nothing else', () => {
    expect(can({ permissionSnapshot: ['clientes.record.view'] }, 'clientes.record.view')).toBe(true);
    // An empty snapshot is still a snapshot: the fallback to permissions applies only when it is
    // null or undefined.
    expect(
      can({ permissionSnapshot: [], permissions: ['clientes.record.view'] }, 'clientes.record.view'),
    ).toBe(false);
    expect(can(null, 'dashboard.panel.view')).toBe(false);
  });

  it('opens a route by its own permission, an unknown one for nobody', () => {
    const manager = { permissionSnapshot: ROLE_PERMISSION_SETS.gestor };
    // A gestor may send to batch closing but not execute it, and user administration is not among
    // the view codes.
    expect(['compras', 'batch-closing', 'usuarios'].map((route) => canRoute(manager, route))).toEqual([
      true,
      false,
      false,
    ]);
    const master = { permissionSnapshot: ROLE_PERMISSION_SETS.system_master };
    // 'constructor' finds an inherited function in the route map, and no permission set contains
    // that, so even the master is refused.
    expect(['perfis', 'constructor', ''].map((route) => canRoute(master, route))).toEqual([
      true,
      false,
      false,
    ]);
  });

  it('asks for re-authentication where the catalog says so', () => {
    expect(requiresReauth('perfis.role.update')).toBe(true);
    // Marked 'critical' without 'reauth', which shows that the two are told apart.
    expect(requiresReauth('atendimentos.prescription.issue')).toBe(false);
  });
});

describe('the roles that apply to a user', () => {
  // The rows follow the order of precedence: assignment in force, role list, primary role, old
  // profile, reader.
  it.each([
    [
      'an assignment outweighs the record',
      { roleCodes: ['administrador'] },
      [assignment('leitura')],
      'leitura',
    ],
    ['an ended one does not', { roleCodes: ['gestor'] }, [assignment('leitura', PAST)], 'gestor'],
    [
      'the first role stands in for a missing list',
      { roleCodes: [], primaryRoleCode: 'recepcao' },
      [],
      'recepcao',
    ],
    ['then the profile from before roles existed', { role: 'master' }, [], 'system_master'],
    ['missing roles never mean full rights', { role: 'veterinario' }, [], 'leitura'],
    ['nor does an unknown person', null, [], 'leitura'],
  ] as const)('%s', (_, user, assignments, roleCode) => {
    const { roleCodes, permissionCodes } = resolveAuthorization(user, assignments, [], NOW);
    expect(roleCodes).toEqual([roleCode]);
    expect(permissionCodes).toEqual(ROLE_PERMISSION_SETS[roleCode]);
  });

  it('lets the exception registered last decide, whatever its identifier', () => {
    // By time the allow of 1 March comes first and the deny of 2 March removes it again. Sorted by
    // identifier, upex_b would come last and leave 'fiscal.nota.cancel' granted.
    const exceptions = [
      exception({ id: 'upex_a', effect: 'deny', createdAt: '2026-03-02T10:00:00.000Z' }),
      exception({ id: 'upex_b', effect: 'allow', createdAt: '2026-03-01T10:00:00.000Z' }),
      exception({ id: 'upex_c', permissionCode: 'clientes.record.edit' }),
      exception({ id: 'upex_d', permissionCode: 'backup.record.restore', validUntil: PAST }),
    ];
    // The profile 'user' gives the reader's set; a granted code is appended, so the order can be
    // compared too.
    expect(resolveAuthorization({ role: 'user' }, [], exceptions, NOW).permissionCodes).toEqual([
      ...VIEW_PERMISSION_CODES,
      'clientes.record.edit',
    ]);
  });
});

it('gives every role what the clinic expects of it', () => {
  const { administrador, system_master: master } = ROLE_PERMISSION_SETS;
  expect(master.filter((code) => !administrador.includes(code))).toEqual([
    'atendimentos.prescription.issue',
    'backup.migration.execute',
  ]);
  // Counts distinct codes in the order the sets are declared. A new catalog entry changes at least
  // the master's number.
  expect(Object.values(ROLE_PERMISSION_SETS).map((codes) => new Set(codes).size)).toEqual([
    86, 84, 50, 23, 10, 32, 21,
  ]);
});
