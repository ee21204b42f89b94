/*
 * Supplies a grid of roles and permissions and stores the change of one cell at a time. The roles
 * come from a live query; a toggle passes two checks, then joins a queue kept for its role, where
 * the stored codes are read, one code is flipped and the whole set is written back. The result is
 * a message for the person. No step here touches the shown roles after a write, so the grid
 * changes only when the live query delivers again.
 */
import { useRef, useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { useLiveQuery } from '@/app/live-query.ts';
import { authService, permissionService } from '@/container/index.ts';
import type { PermissionCode } from '@/identity/model/permission-catalog.ts';
import { can } from '@/identity/model/permission-checks.ts';
import type { SecurityRole } from '@/identity/model/permission-rows.ts';
import { logger } from '@/platform/log.ts';

export interface MatrixRole extends Pick<SecurityRole, 'code' | 'name'> {
  permissionCodes: ReadonlySet<string>;
}

/** The stored permissions of each role, highest role first. */
export function usePermissionMatrix() {
  const { user } = useCurrentUser();
  const { result: roles } = useLiveQuery(loadRoles);
  const [message, setMessage] = useState('');
  // A ref, because the queue must outlive each render and adding to it needs no redraw. Each role
  // has its own chain, so writes to two different roles may overlap.
  const lastWrites = useRef(new Map<string, Promise<void>>());
  const canUpdate = can(user, 'perfis.role.update');

  function toggle(roleCode: string, permissionCode: PermissionCode) {
    if (!canUpdate) {
      setMessage('Permissão insuficiente para alterar matriz de permissões.');
      return;
    }
    // A toggle doesn't ask for the confirmation itself: without a recent one it stops here with a
    // message, and nothing is queued.
    if (!authService.hasFreshReauth('perfis.role.update')) {
      setMessage('Reautenticação recente necessária para alterar matriz de permissões.');
      return;
    }
    // A write replaces the role's whole set: begun before the last one has ended, it would undo that one.
    const write = (lastWrites.current.get(roleCode) ?? Promise.resolve())
      .then(() => togglePermission(roleCode, permissionCode))
      .then(setMessage, (error) =>
        logger.module('users').error('Falha ao gravar a matriz de permissões', { error: String(error) }),
      );
    // The failure handler is already part of this promise, so a failed write doesn't hold up the
    // next one for the role.
    lastWrites.current.set(roleCode, write);
  }

  return { roles, message, canUpdate, toggle };
}

async function loadRoles(): Promise<MatrixRole[]> {
  const roles = await permissionService.listSecurityRoles();
  // The roles' codes are read in parallel and keep the order of the list; one failed read fails
  // the whole load.
  return Promise.all(
    roles.map(async ({ code, name }) => ({ code, name, permissionCodes: await readCodes(code) })),
  );
}

async function readCodes(roleCode: string): Promise<Set<string>> {
  const pairs = await permissionService.listRolePermissions(roleCode);
  return new Set(pairs.map(({ permissionCode }) => permissionCode));
}

/** Gives what to tell the person. */
async function togglePermission(roleCode: string, permissionCode: PermissionCode): Promise<string> {
  // Read from the store when the turn comes, not from the drawn grid, which may not show the
  // previous write yet.
  const codes = await readCodes(roleCode);
  // `delete` tells whether the code was there. From {a, b}, toggling b leaves {a}, and toggling c
  // gives {a, b, c}.
  if (!codes.delete(permissionCode)) codes.add(permissionCode);
  const updated = await permissionService.updateRolePermissions(roleCode, [...codes]);
  return updated.ok
    ? 'Matriz de permissões atualizada. O acesso das pessoas continua como estava.'
    : updated.message;
}
