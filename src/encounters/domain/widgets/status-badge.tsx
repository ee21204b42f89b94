/*
 * Shows a visit's status as a badge, with the text and the tone each looked up by status.
 */
import { ENCOUNTER_STATUS_LABELS, type EncounterStatus } from '@/encounters/domain/model/status.ts';
import { Badge, type BadgeProps, type StatusTone } from '@/ui/index.ts';

/**
 * The `Record` type demands a tone for every status, so a new one won't compile until it has its
 * own.
 */
const ENCOUNTER_STATUS_TONES: Readonly<Record<EncounterStatus, StatusTone>> = {
  quote: 'warning',
  in_progress: 'info',
  completed: 'success',
  batch_pending: 'neutral',
  batch_finalized: 'success',
  cancelled: 'danger',
};

interface EncounterStatusBadgeProps extends Pick<BadgeProps, 'size'> {
  status: EncounterStatus;
}

export function EncounterStatusBadge({ status, size }: EncounterStatusBadgeProps) {
  return (
    <Badge tone={ENCOUNTER_STATUS_TONES[status]} size={size}>
      {ENCOUNTER_STATUS_LABELS[status]}
    </Badge>
  );
}
