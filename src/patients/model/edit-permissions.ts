import { can } from '@/identity/model/permission-checks.ts';
import { refuse } from '@/lib/refusal.ts';

/** The permission codes of the user who acts. */
export type UserPermissions = readonly string[];

/** For every change to a client, the erasure of personal data included. */
export const CLIENT_EDIT_PERMISSION = 'clientes.record.edit';
const ANIMAL_EDIT_PERMISSION = 'animais.record.edit';

export function canEditClients(permissions: UserPermissions): boolean {
  return can({ permissions }, CLIENT_EDIT_PERMISSION);
}

export function canEditAnimals(permissions: UserPermissions): boolean {
  return can({ permissions }, ANIMAL_EDIT_PERMISSION);
}

/** Why somebody may not register or edit a client: told before anything is typed, not after. */
export function findClientRefusal(permissions: UserPermissions): string | null {
  return canEditClients(permissions) ? null : 'Permissão insuficiente para salvar cliente.';
}

/** Likewise. */
export function findAnimalRefusal(permissions: UserPermissions): string | null {
  return canEditAnimals(permissions) ? null : 'Permissão insuficiente para salvar animal.';
}

export function assertMayEditAnimals(permissions: UserPermissions): void {
  if (canEditAnimals(permissions)) return;
  refuse(`Permissão insuficiente: ${ANIMAL_EDIT_PERMISSION} necessária.`);
}
