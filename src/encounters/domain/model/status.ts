import { isOneOf } from '@/lib/values.ts';

export const ENCOUNTER_STATUS_LABELS = {
  quote: 'Orçamento',
  in_progress: 'Em Atendimento',
  completed: 'Finalizado',
  batch_pending: 'Em Lote',
  batch_finalized: 'Em Lote Finalizado',
  cancelled: 'Cancelado',
} as const;
export type EncounterStatus = keyof typeof ENCOUNTER_STATUS_LABELS;

/** The encounter and its items may still be edited. */
export const OPEN_ENCOUNTER_STATUSES = [
  'quote',
  'in_progress',
  'batch_pending',
] as const satisfies readonly EncounterStatus[];

export const ENCOUNTER_STATUS_TRANSITIONS: Readonly<Record<EncounterStatus, readonly EncounterStatus[]>> = {
  quote: ['in_progress', 'batch_pending', 'cancelled'],
  in_progress: ['completed', 'batch_pending', 'cancelled'],
  completed: ['in_progress', 'cancelled'],
  batch_pending: ['in_progress', 'completed', 'batch_finalized', 'cancelled'],
  batch_finalized: ['batch_pending', 'in_progress', 'cancelled'],
  cancelled: [],
};

/** Steps back, which ask the user for a permission and a reason. */
const REVERT_TRANSITIONS: Partial<Record<EncounterStatus, readonly EncounterStatus[]>> = {
  completed: ['in_progress', 'cancelled'],
  batch_pending: ['in_progress', 'cancelled'],
  batch_finalized: ['batch_pending', 'in_progress', 'cancelled'],
};

export function isOpenEncounterStatus(status: EncounterStatus): boolean {
  return isOneOf(OPEN_ENCOUNTER_STATUSES, status);
}

export function isFinalizedEncounterStatus(status: EncounterStatus): boolean {
  return status === 'completed' || status === 'batch_finalized';
}

export function isEncounterStatusTransitionAllowed(from: EncounterStatus, to: EncounterStatus): boolean {
  return isOneOf(ENCOUNTER_STATUS_TRANSITIONS[from], to);
}

export function assertEncounterStatusTransition(from: EncounterStatus, to: EncounterStatus): void {
  if (isEncounterStatusTransitionAllowed(from, to)) return;
  const allowed = ENCOUNTER_STATUS_TRANSITIONS[from].join(', ');
  throw new Error(
    `Transição de status inválida: ${from} → ${to}. Transições permitidas a partir de "${from}": [${allowed}].`,
  );
}

export function isStatusRevertTransition(from: EncounterStatus, to: EncounterStatus): boolean {
  return isOneOf(REVERT_TRANSITIONS[from] ?? [], to);
}

/** What an encounter's product items do to stock. Only earlier versions reserved; it is still read and released. */
export type EncounterItemStockMode = 'none' | 'reserved' | 'consumed';

/**
 * The stock state that a status asks of the product items. Nothing reconciles towards `batch_finalized`:
 * its items keep what they consumed while the encounter waited for its batch.
 */
export function targetStockModeForStatus(
  status: EncounterStatus,
): Exclude<EncounterItemStockMode, 'reserved'> {
  return isStockConsumingStatus(status) ? 'consumed' : 'none';
}

export function isStockConsumingStatus(status: EncounterStatus): boolean {
  return isOneOf(['in_progress', 'completed', 'batch_pending'], status);
}
