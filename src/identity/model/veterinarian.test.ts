/*
 * Checks who may be proposed as veterinarian: a clinical role is enough without a CRMV, a CRMV is
 * enough under a desk role, and having neither gives an empty name.
 */
import { aUserWho } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { veterinarianName } from './veterinarian.ts';

it.each([
  ['veterinario', '', 'Ana Souza'],
  ['system_master', '', 'Ana Souza'],
  ['recepcao', 'CRMV-SP 1', 'Ana Souza'],
  ['recepcao', '', ''],
  ['administrador', '', ''],
])('of a %s with the CRMV %j proposes %j as veterinarian', (role, crmv, name) => {
  expect(veterinarianName({ ...aUserWho(), roleCodes: [role], crmv })).toBe(name);
});
