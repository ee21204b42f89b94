/*
 * Turns triage levels and task statuses into badge tones. The tables accept any string at lookup,
 * while satisfies makes the compiler demand an entry for each known code.
 */
import type { TriageLevel } from '@/clinical/model/hospitalization-record.ts';
import type { TreatmentTaskStatus } from '@/clinical/model/treatment-task.ts';
import type { StatusTone } from '@/ui/index.ts';

const TRIAGE_TONES: Readonly<Record<string, StatusTone>> = {
  critical: 'danger',
  urgent: 'warning',
  isolation: 'warning',
  attention: 'info',
  routine: 'success',
} satisfies Record<TriageLevel, StatusTone>;

const TASK_TONES: Readonly<Record<string, StatusTone>> = {
  completed: 'success',
  delayed: 'danger',
  due: 'warning',
  cancelled: 'neutral',
  skipped: 'neutral',
  scheduled: 'info',
} satisfies Record<TreatmentTaskStatus, StatusTone>;

export function triageTone(level: string): StatusTone {
  return TRIAGE_TONES[level] ?? 'neutral';
}

/**
 * An unknown status gets the tone of a scheduled task.
 */
export function taskTone(status: string): StatusTone {
  return TASK_TONES[status] ?? 'info';
}
