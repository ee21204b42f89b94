/*
 * Pins how stored company data is read: the name shown, the rate charged per kilometre, the
 * defaults that fill gaps, and the data address made of a stored logo.
 */
import { expect, it } from 'vitest';
import { normalizeCompanyLogo } from './company-logo.ts';
import {
  companyDisplayName,
  createDefaultCompanyProfile,
  normalizeCompanyProfile,
  resolveCompanyKmRate,
} from './company-profile.ts';

it('names the clinic by its trade name, its legal name, or the product', () => {
  expect(companyDisplayName({ tradeName: '   ', legalName: 'Clínica Alfa' })).toBe('Clínica Alfa');
  expect(companyDisplayName({ tradeName: '', legalName: ' ' })).toBe('Ostrel Vidoda');
});

it.each([
  [2.5, 2.5],
  ['2.50', 2.5],
  ['', 0],
  ['abc', 0],
  [-1, 0],
])('charges the stored rate %j as %d reais per kilometre', (kmRatePerKm, rate) => {
  expect(resolveCompanyKmRate({ kmRatePerKm })).toBe(rate);
});

it('charges nothing per kilometre without a profile', () => {
  expect(resolveCompanyKmRate(null)).toBe(0);
});

it('lays what is stored over a new profile', () => {
  // The rate stays the text that was stored; only `resolveCompanyKmRate` turns it into a number.
  const stored = {
    tradeName: 'Alfa',
    kmRatePerKm: '2.50',
    attachmentMaxSizeMb: null,
    fieldOrigins: { city: 'auto_cep' },
    updatedAt: '2026-03-05T12:00:00.000Z',
  };
  // Stored values win over the defaults, but the null size falls back to 10. `createdAt` is taken
  // from the clock in each call, so only its closing Z can be compared.
  expect(normalizeCompanyProfile(stored)).toEqual({
    ...createDefaultCompanyProfile(),
    ...stored,
    attachmentMaxSizeMb: 10,
    createdAt: expect.stringMatching(/Z$/),
  });
  expect(normalizeCompanyProfile('nada').id).toBe('company_profile');
});

it('makes any stored logo an image that a page can show', () => {
  expect(normalizeCompanyLogo({ content: 'aGk=', mimeType: ' image/jpeg ' })).toMatchObject({
    fileName: 'logo',
    content: 'data:image/jpeg;base64,aGk=',
    size: 'data:image/jpeg;base64,aGk='.length,
  });
  // The data prefix is recognised in capitals too, and a stored size is kept, whatever the length
  // of the content.
  expect(normalizeCompanyLogo({ content: 'DATA:image/png;base64,aGk=', size: 2 })).toMatchObject({
    content: 'DATA:image/png;base64,aGk=',
    size: 2,
  });
  expect(normalizeCompanyLogo({ storageKey: 'k1' })).toMatchObject({
    content: '',
    size: 0,
    storageKey: 'k1',
  });
  // A file name alone, with blank content and no address, makes no logo.
  expect(normalizeCompanyLogo({ fileName: 'logo.png', content: ' ' })).toBeNull();
});
