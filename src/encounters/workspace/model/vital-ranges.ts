/*
 * Judges measured vital signs against one table of limits. A sign gets at most one alert, critical
 * before warning, and one that is normal or was not measured gets none. Judging a whole visit is
 * the same check, sign by sign.
 */
import type { VitalSigns } from '@/encounters/domain/model/vital-signs.ts';

/** The signs that have a normal range. */
export type RangedSign = 'temperature' | 'fc' | 'fr';

interface VitalRange {
  /** Both ends count as normal. */
  normal: readonly [from: number, to: number];
  /**
   * Counts as critical itself, and only upwards: a temperature far below normal is still a
   * warning.
   */
  critical: number;
  /** The ends of the ruler beneath the value. */
  scale: readonly [from: number, to: number];
  criticalLabel: string;
  warningLabel: string;
}

/**
 * The labels repeat the limits as text, so a changed number has to be changed there too.
 */
export const VITAL_RANGES: Readonly<Record<RangedSign, VitalRange>> = {
  temperature: {
    normal: [37.2, 38.5],
    critical: 39,
    scale: [36, 40],
    criticalLabel: 'Temperatura ≥ 39 °C',
    warningLabel: 'Temperatura fora da faixa (37,2–38,5 °C)',
  },
  fc: {
    normal: [24, 48],
    critical: 60,
    scale: [14, 70],
    criticalLabel: 'FC ≥ 60 bpm',
    warningLabel: 'FC fora da faixa (24–48 bpm)',
  },
  fr: {
    normal: [8, 20],
    critical: 30,
    scale: [2, 38],
    criticalLabel: 'FR ≥ 30 mpm',
    warningLabel: 'FR fora da faixa (8–20 mpm)',
  },
};

export interface VitalRangeAlert {
  sign: RangedSign;
  severity: 'critical' | 'warning';
  label: string;
}

export function assessVitalSign(sign: RangedSign, measured: number | null): VitalRangeAlert | undefined {
  if (measured === null) return undefined;
  const { normal, critical, criticalLabel, warningLabel } = VITAL_RANGES[sign];
  // Has to come before the warning: 39 °C also lies outside the normal range, and would otherwise
  // get the milder label.
  if (measured >= critical) return { sign, severity: 'critical', label: criticalLabel };
  // A temperature of 38.5 passes as normal, while 38.6 falls through to the warning.
  if (measured >= normal[0] && measured <= normal[1]) return undefined;
  return { sign, severity: 'warning', label: warningLabel };
}

export function assessVitalRanges(signs: VitalSigns): VitalRangeAlert[] {
  const ranged = ['temperature', 'fc', 'fr'] as const;
  return ranged.map((sign) => assessVitalSign(sign, signs[sign])).filter((alert) => alert !== undefined);
}
