import type { ClinicSize } from './generate-clinic.ts';

/** For pictures and measurements. Its last day never changes, so that two runs show the same records. */
export const TEN_YEAR_CLINIC = {
  clients: 5000,
  years: 10,
  seed: 1,
  today: new Date('2026-03-10T13:00:00.000Z'),
} satisfies ClinicSize;
