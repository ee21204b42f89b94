/*
 * Pins down how a veterinarian's registration is read, formatted and stored, how a login is
 * normalized, and that the snapshot of a user holds no secrets. The registration cases matter
 * most, since the same text passes through parsing, storing and printing and must come out
 * unchanged by a second pass.
 */
import { expect, it } from 'vitest';
import {
  crmvFields,
  formatCrmv,
  normalizeLogin,
  normalizeUser,
  parseCrmv,
  showCrmv,
  toStoredUser,
  type User,
} from './user.ts';
import { toUserSnapshot } from './user-snapshot.ts';

/**
 * A complete, active account without a registration. The given fields are spread last, so a test
 * names only what it is about.
 */
function user(fields: Partial<User>): User {
  return {
    id: 'user_1',
    schemaVersion: 2,
    fullName: 'Ana Souza',
    login: 'ana@clinica.example',
    loginNormalized: 'ana@clinica.example',
    passwordHash: 'hash',
    passwordSalt: 'salt',
    passwordIterations: 600_000,
    passwordHashAlgorithm: 'pbkdf2-sha256-v1',
    role: 'user',
    roleCodes: [],
    primaryRoleCode: null,
    policyVersion: 2,
    securityFlags: [],
    crmv: '',
    crmvUf: null,
    crmvNumber: null,
    signature: null,
    isActive: true,
    mustChangePassword: false,
    failedLoginCount: 0,
    lastFailedLoginAt: null,
    lockedUntil: null,
    lastLoginAt: null,
    deactivatedAt: null,
    createdAt: '2026-03-05T12:00:00.000Z',
    updatedAt: '2026-03-05T12:00:00.000Z',
    ...fields,
  };
}

// Columns are the typed text, then the expected state, number and printed form. A doubled prefix
// is stripped from the number as well. "Minas" and "Paraná" are refused because a letter follows
// the first two, and "MI" because it is no state's code; such texts are kept whole as the number,
// so nothing typed is lost.
it.each([
  ['CRMV-SP 1234', 'SP', '1234', 'CRMV-SP 1234'],
  [' crmv sp  1234 ', 'SP', '1234', 'CRMV-SP 1234'],
  ['SP-1234', 'SP', '1234', 'CRMV-SP 1234'],
  ['sp 1234', 'SP', '1234', 'CRMV-SP 1234'],
  ['CRMVMG', 'MG', null, 'CRMV-MG'],
  ['sp/1234', 'SP', '1234', 'CRMV-SP 1234'],
  ['CRMV-SP CRMV-SP 1234', 'SP', '1234', 'CRMV-SP 1234'],
  ['12345', null, '12345', '12345'],
  ['CRMV-Minas 1234', null, 'CRMV-Minas 1234', 'CRMV-Minas 1234'],
  ['CRMV-Paraná 1234', null, 'CRMV-Paraná 1234', 'CRMV-Paraná 1234'],
  ['CRMV-MI 1234', null, 'CRMV-MI 1234', 'CRMV-MI 1234'],
  ['', null, null, ''],
])('reads the registration "%s"', (typed, crmvUf, crmvNumber, crmv) => {
  expect(parseCrmv(typed)).toEqual({ crmvUf, crmvNumber, crmv });
});

it('keeps the state that was typed into the field of the number', () => {
  // The state found in the number wins over the separate argument, which is null here, and the
  // prefix is then cut off the number.
  expect(crmvFields(null, 'CRMV-MG 1234')).toEqual({
    crmvUf: 'MG',
    crmvNumber: '1234',
    crmv: 'CRMV-MG 1234',
  });
});

it('prints what is known of a registration, and adds no state', () => {
  // A bare number gets "CRMV" in front; a text that already begins with it stays as it is, even
  // when its state can't be read.
  expect(['', '1234', 'CRMV-Minas 1234', 'mg 1234'].map(showCrmv)).toEqual([
    '',
    'CRMV 1234',
    'CRMV-Minas 1234',
    'CRMV-MG 1234',
  ]);
});

it('formats a registration only when the state is known', () => {
  // The prefix typed into the number is removed in each of these spellings, or it would be printed
  // twice, as in "CRMV-MG MG 1234".
  expect(formatCrmv('sp', 'CRMV-SP  1234')).toBe('CRMV-SP 1234');
  expect(formatCrmv('mg', 'MG 1234')).toBe('CRMV-MG 1234');
  expect(formatCrmv('mg', 'CRMV 1234')).toBe('CRMV-MG 1234');
  expect(formatCrmv('mg', 'CRMV/MG 1234')).toBe('CRMV-MG 1234');
  expect(formatCrmv('mg', 'CRMV-MG-1234')).toBe('CRMV-MG 1234');
  expect(formatCrmv('mg', 'CRMV - MG 1234')).toBe('CRMV-MG 1234');
  // "São Paulo" is a name and not a code, so the trimmed third argument is the result and the
  // number isn't consulted.
  expect(formatCrmv('São Paulo', '1234', ' 1234 ')).toBe('1234');
});

it('keeps the registration whole on the way into and out of the database', () => {
  expect(toStoredUser(user({ crmvUf: 'sp', crmvNumber: ' 1234 ', isActive: false }))).toMatchObject({
    isActiveKey: 0,
    crmvUf: 'SP',
    crmvNumber: '1234',
    crmv: 'CRMV-SP 1234',
  });
  // A blank state and a null number are both filled from the parsed crmv text.
  expect(normalizeUser(user({ crmv: 'CRMV-MG 999', crmvUf: '' }))).toMatchObject({
    crmvUf: 'MG',
    crmvNumber: '999',
  });
});

it('finds a login typed with blanks and capitals', () => {
  expect(normalizeLogin('  Ana@Clinica.Example ')).toBe('ana@clinica.example');
});

it('shows the signed-in user without any secret', () => {
  // The blank name makes the snapshot fall back to the login.
  const person = user({ fullName: ' ', totpSecret: 'JBSWY3DPEHPK3PXP' });
  const authorization = { roleCodes: ['leitura'], permissionCodes: [], scopes: [], policyVersion: 2 };
  const snapshot = toUserSnapshot(person, authorization);
  expect(snapshot.fullName).toBe('ana@clinica.example');
  // The builder's password fields hold the words "hash" and "salt", so a leaked value would show
  // in the JSON text at whatever depth it sat.
  expect(JSON.stringify(snapshot)).not.toMatch(/JBSWY3DPEHPK3PXP|hash|salt/);
});
