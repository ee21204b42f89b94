/*
 * Shows a visit's status as a coloured badge, with its label from the domain model and its tone
 * from the map below.
 */
import { ENCOUNTER_STATUS_LABELS, type EncounterStatus } from '@/encounters/domain/model/status.ts';
import { Badge, type StatusTone } from '@/ui/index.ts';

/**
 * A Record over the status type: a status added there without a tone here fails the type check.
 */
const ENCOUNTER_STATUS_TONES: Readonly<Record<EncounterStatus, StatusTone>> = {
  quote: 'warning',
  in_progress: 'info',
  completed: 'success',
  batch_pending: 'neutral',
  batch_finalized: 'success',
  cancelled: 'danger',
};

export function EncounterStatusBadge({ status }: { status: EncounterStatus }) {
  return <Badge tone={ENCOUNTER_STATUS_TONES[status]}>{ENCOUNTER_STATUS_LABELS[status]}</Badge>;
}
