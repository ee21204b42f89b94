import type { PushedEvent } from './envelope.ts';

export interface StoredVersion {
  /** Counts the record's accepted changes. */
  revision: number;
  updatedAt: string;
  /** Who wrote it. */
  deviceId: string;
}

/** "keep": the event is acknowledged, but the stored record stands and is fed to all devices again. */
export type Verdict = 'store' | 'keep' | 'conflict';

/** Refused without a base, a change of these would wait for ever at an earlier version of the program, which asks nobody. */
const NEVER_IN_CONFLICT = new Set([
  'company',
  'hospitalizations',
  'agendaAppointments',
  'prescriptions',
  'legalAcceptances',
]);

export function judge(event: PushedEvent, stored: StoredVersion | undefined, deviceId: string): Verdict {
  if (!stored) return 'store';
  // Purchase documents send a count of their own as their base.
  const base = event.type === 'xmlImports' ? null : event.baseRevision;
  if (base !== null) return base === String(stored.revision) ? 'store' : 'conflict';
  if (Date.parse(event.updatedAt) >= Date.parse(stored.updatedAt)) return 'store';
  return stored.deviceId === deviceId || NEVER_IN_CONFLICT.has(event.type) ? 'keep' : 'conflict';
}
