import { asPlainObject, optionalString, parseLocaleDecimal, storedFields } from '@/lib/values.ts';

/** One animal's vital signs. Numbers are null and texts empty until somebody enters them. */
export interface VitalSigns {
  /** Heart rate, beats per minute. */
  fc: number | null;
  /** Respiratory rate, movements per minute. */
  fr: number | null;
  /** Rectal, °C. */
  temperature: number | null;
  /** Capillary refill time, seconds. */
  tpc: number | null;
  pulso: string;
  /** A key of `HYDRATION_LABELS`. */
  hydration: string;
  mucosas: string;
  /** A key of `INTENSITY_LABELS`. */
  pain: string;
  motility: string;
  abdome: string;
  currentWeightKg: number | null;
  /** Kilograms. */
  weightVariation: number | null;
  /** Body condition, 1 to 9. */
  bodyScore: number | null;
}

/** Of whatever animal, a snake or a hummingbird too: "382" degrees are 38,2. */
export const POSSIBLE_SIGNS = {
  temperature: [0, 50],
  fc: [0, 1500],
  fr: [0, 1000],
  tpc: [0, 30],
} as const satisfies Partial<Record<keyof VitalSigns, readonly [from: number, to: number]>>;

export const HYDRATION_LABELS: Readonly<Record<string, string>> = {
  hydrated: 'Hidratado',
  mild: 'Levemente Desidratado',
  moderate: 'Desidratação Moderada',
  severe: 'Desidratação Grave',
};

export const INTENSITY_LABELS: Readonly<Record<string, string>> = {
  absent: 'Ausente',
  mild: 'Leve',
  moderate: 'Moderada',
  intense: 'Intensa',
};

export function createEmptyVitalSigns(): VitalSigns {
  return normalizeVitalSignsEntry({});
}

export function normalizeVitalSignsEntry(value: unknown): VitalSigns {
  const stored = storedFields<VitalSigns>(value);
  const { hydration, pain } = stored as Partial<VitalSigns>;
  return {
    fc: parseLocaleDecimal(stored.fc),
    fr: parseLocaleDecimal(stored.fr),
    temperature: parseLocaleDecimal(stored.temperature),
    tpc: parseLocaleDecimal(stored.tpc),
    pulso: optionalString(stored.pulso) ?? '',
    hydration: hydration ?? '',
    mucosas: optionalString(stored.mucosas) ?? '',
    pain: pain ?? '',
    motility: optionalString(stored.motility) ?? '',
    abdome: optionalString(stored.abdome) ?? '',
    currentWeightKg: parseLocaleDecimal(stored.currentWeightKg),
    weightVariation: parseLocaleDecimal(stored.weightVariation),
    bodyScore: parseLocaleDecimal(stored.bodyScore),
  };
}

export function normalizeVitalSignsByAnimal(value: unknown): Record<string, VitalSigns> {
  return Object.fromEntries(
    Object.entries(asPlainObject(value)).map(([animalId, entry]) => [
      animalId,
      normalizeVitalSignsEntry(entry),
    ]),
  );
}
