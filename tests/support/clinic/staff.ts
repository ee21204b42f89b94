/*
 * Turns a fixed list of people into complete stored accounts for the sample clinic. All of them
 * share one ready-made password hash, so nothing is derived while the clinic is generated. Ids
 * come from the seeded source in list order, and both timestamps are the `since` that the caller
 * passes. The accounts start active, unlocked and with no sign-in on record.
 */
import type { LegacyRole, SystemRoleCode } from '@/identity/model/permissions.ts';
import { type StoredUser, toStoredUser, USER_SCHEMA_VERSION } from '@/identity/model/user.ts';
import type { SeededRandom } from './random.ts';

/** What all of the sample clinic's people sign in with. */
export const SAMPLE_PASSWORD = 'cavalo-de-exemplo';
/** Made once: deriving it takes as long as a sign-in. */
const SAMPLE_PASSWORD_HASH = {
  passwordHash: 'FTWIJ5OT8tvvW20a3UbDZiaw7Zkf3npdDMnQLKWdofE=',
  passwordSalt: 'Y2xpbmljYS1leGVtcGxvIQ==',
  passwordIterations: 600_000,
  passwordHashAlgorithm: 'pbkdf2-sha256-v1',
};

interface Person {
  /**
   * Copied as it stands into `loginNormalized`, so it has to be written in its normalized form
   * already.
   */
  readonly login: string;
  readonly fullName: string;
  readonly role: LegacyRole;
  readonly roleCode: SystemRoleCode;
  /**
   * Left out for people without a registration; `createStaff` then stores an empty string.
   */
  readonly crmv?: string;
}

const STAFF: readonly Person[] = [
  {
    login: 'marina',
    fullName: 'Marina Prado Leite',
    role: 'master',
    roleCode: 'system_master',
    crmv: 'CRMV-SP 21480',
  },
  {
    login: 'otavio',
    fullName: 'Otávio Ferraz',
    role: 'user',
    roleCode: 'veterinario',
    crmv: 'CRMV-SP 30217',
  },
  {
    login: 'livia',
    fullName: 'Lívia Nogueira',
    role: 'user',
    roleCode: 'veterinario',
    crmv: 'CRMV-MG 18832',
  },
  { login: 'recepcao', fullName: 'Tatiane Gomes', role: 'user', roleCode: 'recepcao' },
  { login: 'financeiro', fullName: 'Valdir Pacheco', role: 'user', roleCode: 'financeiro' },
];

export function createStaff(random: SeededRandom, since: Date): StoredUser[] {
  const time = since.toISOString();
  // `roleCode` is taken out of the spread because the account holds it under two other names, as a
  // list with one entry and as the primary role.
  return STAFF.map(({ roleCode, crmv = '', ...person }) =>
    toStoredUser({
      ...SAMPLE_PASSWORD_HASH,
      ...person,
      id: random.id('user'),
      schemaVersion: USER_SCHEMA_VERSION,
      loginNormalized: person.login,
      roleCodes: [roleCode],
      primaryRoleCode: roleCode,
      policyVersion: 2,
      securityFlags: [],
      crmv,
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
      createdAt: time,
      updatedAt: time,
    }),
  );
}
