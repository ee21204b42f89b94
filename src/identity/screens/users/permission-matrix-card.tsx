/*
 * Shows which permissions each role has, as a table or, on a phone, one role at a time. Data and
 * the toggle come from usePermissionMatrix; both layouts take the same props and only report a
 * role code and a permission code when a box is clicked. What is checked follows from the roles
 * passed down, not from state kept in the layouts.
 */
import { useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { PERMISSION_CATALOG, type PermissionCode } from '@/identity/model/permission-catalog.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { EmptyState, InlineEmptyState, LoadingWorklist, Section, Select } from '@/ui/index.ts';
import { type MatrixRole, usePermissionMatrix } from './use-permission-matrix.ts';

/**
 * Either right is enough to see the matrix. The check sits in a component of its own so that
 * usePermissionMatrix doesn't run at all for somebody with neither, as a hook can't be called
 * conditionally.
 */
export function PermissionMatrixCard() {
  const { user } = useCurrentUser();
  return can(user, 'perfis.role.view') || can(user, 'perfis.role.update') ? <PermissionMatrix /> : null;
}

interface MatrixProps {
  roles: readonly MatrixRole[];
  /**
   * False still shows the boxes, but disabled: seeing the matrix doesn't imply changing it.
   */
  canUpdate: boolean;
  onToggle: (roleCode: string, permissionCode: PermissionCode) => void;
}

function PermissionMatrix() {
  // Missing roles mean loading, an empty list shows the empty state, and only a filled list
  // reaches a layout.
  const { roles, message, canUpdate, toggle } = usePermissionMatrix();
  // The two are different components, so crossing the phone width mounts the other one afresh and
  // the role chosen in the list is forgotten.
  const Matrix = useIsPhone() ? RolePermissionList : MatrixTable;
  return (
    <Section
      title="Matriz de permissões"
      description="Referência dos perfis: o que se marca aqui não muda o acesso de ninguém. Para isso, troque o perfil da pessoa ou registre uma exceção."
    >
      <div role="status">{message && <InlineEmptyState tone="info">{message}</InlineEmptyState>}</div>
      {!roles && <LoadingWorklist />}
      {roles?.length === 0 && (
        <EmptyState
          title="Nenhum perfil disponível"
          description="Os perfis de acesso aparecerão aqui para configurar as permissões."
        />
      )}
      {roles && roles.length > 0 && <Matrix roles={roles} canUpdate={canUpdate} onToggle={toggle} />}
    </Section>
  );
}

/**
 * One row per catalog entry and one column per role: 3 roles and 40 permissions would give 120
 * boxes. Each box names both in its aria-label, as the cell itself holds no text.
 */
function MatrixTable({ roles, canUpdate, onToggle }: MatrixProps) {
  return (
    <table className="erp-table erp-permission-matrix" aria-label="Permissões por perfil">
      <thead>
        <tr>
          <th scope="col">Permissão</th>
          {roles.map(({ code, name }) => (
            <th key={code} scope="col">
              {name}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {PERMISSION_CATALOG.map(({ code, description }) => (
          <tr key={code}>
            <td>{description}</td>
            {roles.map((role) => (
              <td key={role.code}>
                <input
                  type="checkbox"
                  aria-label={`${description} — ${role.name}`}
                  checked={role.permissionCodes.has(code)}
                  disabled={!canUpdate}
                  onChange={() => onToggle(role.code, code)}
                />
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/** One role at a time, where there is no room for all. */
function RolePermissionList({ roles, canUpdate, onToggle }: MatrixProps) {
  // Keeps the code, not the role object, so that after a toggle the list shows the fresh role from
  // the props.
  const [chosenCode, setChosenCode] = useState<string>();
  // Falls back to the first role before a choice is made, or when the chosen one is no longer in
  // the list.
  const role = roles.find(({ code }) => code === chosenCode) ?? roles[0];
  if (!role) return null;
  return (
    <>
      <Select
        label="Perfil de acesso"
        helper={`${role.permissionCodes.size} de ${PERMISSION_CATALOG.length} permissões ativas neste perfil.`}
        options={roles.map(({ code, name }) => ({ value: code, label: name }))}
        value={role.code}
        onChange={(event) => setChosenCode(event.target.value)}
      />
      <div className="erp-role-permissions">
        {PERMISSION_CATALOG.map(({ code, description }) => (
          <label key={code}>
            <input
              type="checkbox"
              checked={role.permissionCodes.has(code)}
              disabled={!canUpdate}
              onChange={() => onToggle(role.code, code)}
            />
            {description}
          </label>
        ))}
      </div>
    </>
  );
}
