import { parseJson } from '@/lib/stored-values.ts';
import { isPlainObject } from '@/lib/values.ts';
import { getOrCreateDeviceId } from './device-values.ts';
import { readPersistentString, writePersistentString } from './string-store.ts';

const HLC_MAX_LOGICAL = 99_999;
const HLC_PHYSICAL_DIGITS = 15;
const HLC_LOGICAL_DIGITS = 5;
export const HLC_STATE_STORAGE_KEY = 'erp:sync:hlc-state';

/** A hybrid logical clock: its stamps keep rising even when the device's own clock is set back. */
export interface HlcState {
  /** The latest wall-clock time seen, in milliseconds. */
  physical: number;
  /** Stamps drawn since, while the wall clock did not pass `physical`. */
  logical: number;
  nodeId: string;
}

export interface FieldClock {
  stamp(): string;
}

export function createHlcState(nodeId: string, physical = 0, logical = 0): HlcState {
  return { physical, logical, nodeId };
}

export function tickHlc({ physical, logical, nodeId }: HlcState, now: number): HlcState {
  if (now > physical) return createHlcState(nodeId, now);
  if (logical < HLC_MAX_LOGICAL) return createHlcState(nodeId, physical, logical + 1);
  // On a device whose clock once stood years ahead, a failure here would end all saving until then.
  return createHlcState(nodeId, physical + 1);
}

/** Fixed widths let stamps be ordered as texts: by time, then counter, then device. */
export function formatHlcStamp({ physical, logical, nodeId }: HlcState): string {
  const time = String(physical).padStart(HLC_PHYSICAL_DIGITS, '0');
  const counter = String(logical).padStart(HLC_LOGICAL_DIGITS, '0');
  return `${time}:${counter}:${nodeId}`;
}

export function loadHlcState(nodeId: string): HlcState {
  const stored = parseJson(readPersistentString(HLC_STATE_STORAGE_KEY) ?? '');
  if (!isPlainObject(stored)) return createHlcState(nodeId);
  const { physical, logical } = stored;
  if (typeof physical !== 'number' || typeof logical !== 'number') return createHlcState(nodeId);
  return createHlcState(nodeId, physical, logical);
}

export function saveHlcState({ physical, logical, nodeId }: HlcState): void {
  writePersistentString(HLC_STATE_STORAGE_KEY, JSON.stringify({ physical, logical, nodeId }));
}

/** Keeps nothing in memory, so that all open tabs draw from one clock. */
export const defaultFieldClock: FieldClock = {
  stamp() {
    const next = tickHlc(loadHlcState(getOrCreateDeviceId()), Date.now());
    saveHlcState(next);
    return formatHlcStamp(next);
  },
};

/**
 * What somebody typed while their device's clock was behind is later than what they had before them. By itself it is as late
 * as the clock says now: one that was put right would otherwise win over everybody for as long as it had stood ahead.
 */
export function stampAfter(earlier: string): string {
  const stamp = formatHlcStamp(createHlcState(getOrCreateDeviceId(), Date.now()));
  return stamp > earlier ? stamp : stampRightAfter(earlier);
}

/** Later than what somebody had before them, and earlier than all that anybody did since. */
export function stampRightAfter(earlier: string): string {
  const [physical, logical] = earlier.split(':').map(Number);
  return formatHlcStamp(tickHlc(createHlcState(getOrCreateDeviceId(), physical, logical), 0));
}
