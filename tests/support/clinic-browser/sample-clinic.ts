import type { ClinicSize } from '../clinic/generate-clinic.ts';

/** Ten years of work, and always the same: pictures of two versions differ only where the screens do. */
export const SAMPLE_CLINIC = {
  clients: 5000,
  years: 10,
  seed: 1,
  today: new Date('2026-03-10T13:00:00.000Z'),
} satisfies ClinicSize;
