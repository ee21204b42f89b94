/*
 * Checks the names of backup files and the rules for their password. The expected names hold only
 * where the local time is São Paulo's: 02:05 UTC is 23:05 of the day before.
 */
import { expect, it } from 'vitest';
import { backupFileName, validateBackupPassphrase } from './backup-file.ts';

it.each([
  ['Clínica Boa Vista', 'Clínica-Boa-Vista-backup-2026-05-01-23h05.json'],
  ['', 'OST-backup-2026-05-01-23h05.json'],
  ['***', '--backup-2026-05-01-23h05.json'],
])('names the evening’s backup of "%s" after that day', (company, fileName) => {
  // In São Paulo it is still the first of May.
  expect(backupFileName(company, new Date('2026-05-02T02:05:00Z'))).toBe(fileName);
});

// Length is measured after trimming: the first password has 11 characters without its spaces.
it.each([
  ['  12345678901 ', undefined, 'Informe uma senha com pelo menos 12 caracteres.'],
  ['123456789012', '123456789013', 'A confirmação da senha não confere.'],
  [' 123456789012', '123456789012 ', null],
])('judges the password "%s", repeated as %s', (passphrase, confirmation, weakness) => {
  expect(validateBackupPassphrase(passphrase, confirmation)).toBe(weakness);
});
