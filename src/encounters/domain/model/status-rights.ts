import type { PermissionCode } from '@/identity/model/permission-catalog.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { type EncounterStatus, isFinalizedEncounterStatus } from './status.ts';

/** Said before anything is typed, and by the act itself. */
export const FINALIZING_DENIED = 'Permissão insuficiente para finalizar atendimento.';
export const BATCHING_DENIED = 'Você não tem permissão para enviar atendimentos para lote.';

const SUFFICIENT: readonly PermissionCode[] = ['atendimentos.status.revert', 'atendimentos.reopen'];

/** Whether somebody may bring a visit back to an earlier status. */
export function mayStepBack(from: EncounterStatus, permissions: readonly string[]): boolean {
  const sufficient: readonly PermissionCode[] =
    from === 'batch_pending' ? [...SUFFICIENT, 'atendimentos.batchpending.reclassify'] : SUFFICIENT;
  return sufficient.some((code) => can({ permissions }, code));
}

/** Whether a billed visit can be opened for corrections by this person. */
export function mayReopen(status: EncounterStatus, permissions: readonly string[]): boolean {
  return isFinalizedEncounterStatus(status) && mayStepBack(status, permissions);
}
