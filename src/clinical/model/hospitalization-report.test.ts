/*
 * Builds one report from a stay with a completed dose, an open one and a single reading, and looks
 * for exact Portuguese fragments in the finished sheet.
 */
import { expect, it } from 'vitest';
import { normalizeCompanyProfile } from '@/admin/model/company-profile.ts';
import { normalizeHospitalization } from './hospitalization-record.ts';
import { buildHospitalizationReport } from './hospitalization-report.ts';

/**
 * Without an offset the text is read as local time, then kept as a UTC instant.
 */
const at = (time: string) => new Date(`2026-03-10T${time}`).toISOString();

it('prints when a dose was given, not only when it was due, with its amount and who gave it', () => {
  const dose = { title: 'Dipirona', unit: 'mL', quantity: 10.5, route: 'IV', dueAt: at('02:00') };
  const stay = normalizeHospitalization({
    treatmentTasks: [
      { ...dose, id: 'given', status: 'completed', completedAt: at('04:10'), completedBy: 'Bruno Lima' },
      { ...dose, id: 'open', dueAt: at('10:00') },
    ],
    vitalSigns: [{ id: 'reading', recordedAt: at('04:15'), recordedBy: 'Ana Prado', temperatureC: 38.4 }],
  });
  const report = buildHospitalizationReport(stay, normalizeCompanyProfile({}), at('05:00'));
  expect(report).toContain('10,5 mL · IV · Realizada em 10/03/2026, 04:10 por Bruno Lima');
  // The `<` straight after the route shows that the open dose carries no completion text.
  expect(report).toContain('10,5 mL · IV<');
  expect(report).toContain('10/03/2026, 04:15 · Ana Prado');
});
