/*
 * Drives the profile store through an opened admin device: saving, clearing, failing to queue, and
 * pulling records from another device. `aProfile` and `aLogo` give valid objects in which a test
 * overrides just what it is about. The checks look at the profile in memory as well as the stored
 * rows, the audit trail and the outbox, since a save touches them together. The last test needs no
 * device and measures the sync payload directly.
 */
import { openAdminDevice } from '@tests/support/admin-device.ts';
import { TEST_NOW } from '@tests/support/test-clinic.ts';
import { describe, expect, it, vi } from 'vitest';
import type { CompanyLogo } from '../model/company-logo.ts';
import { type CompanyProfile, createDefaultCompanyProfile } from '../model/company-profile.ts';
import { buildCompanySyncPayload, LOGO_SYNC_MAX_COMBINED_BYTES } from '../model/company-sync.ts';

const EARLIER = '2026-03-01T12:00:00.000Z';
const LATER = '2026-04-01T12:00:00.000Z';
const IMAGE = 'data:image/png;base64,aGk=';

function aProfile(known: Partial<CompanyProfile> = {}): CompanyProfile {
  return { ...createDefaultCompanyProfile(), tradeName: 'Haras Alfa', ...known };
}

function aLogo(known: Partial<CompanyLogo> = {}): CompanyLogo {
  return {
    fileName: 'logo.png',
    mimeType: 'image/png',
    size: 2,
    content: IMAGE,
    updatedAt: EARLIER,
    ...known,
  };
}

it('saves the profile for every window, records what changed and tells the other devices', async () => {
  const { companyProfile, stores, openWindow } = await openAdminDevice();
  await companyProfile.saveCompanyProfile(aProfile());
  await companyProfile.saveCompanyProfile(aProfile({ tradeName: 'Haras Beta', logoA: aLogo() }));

  const other = openWindow().companyProfile;
  expect(await other.reloadCompanyProfile()).toEqual(companyProfile.loadCompanyProfile());
  expect(other.readCompanySavedAt()).toBe(TEST_NOW);
  expect(
    (await stores.audit.list()).map(({ before, after }) => [before?.['tradeName'], after?.['tradeName']]),
  ).toContainEqual(['Haras Alfa', 'Haras Beta']);
  const queued = await stores.outbox.listAll();
  // Two saves leave a single queued entry, because `toMatchObject` also compares the length of an
  // array.
  expect(queued).toMatchObject([{ aggregateId: 'company_profile', payload: { record: { logoB: null } } }]);
  expect(JSON.stringify(queued)).not.toContain(IMAGE);

  await companyProfile.clearCompanyProfile();
  expect(companyProfile.loadCompanyProfile()).toMatchObject({ tradeName: '', logoA: null });
  expect(companyProfile.readCompanySavedAt()).toBe('');
});

it('leaves nothing behind of a save that could not be queued', async () => {
  const { companyProfile, stores } = await openAdminDevice();
  // The outbox fails inside the transaction, so the rows written before it must go too. The store
  // takes the new values into memory after the transaction, which is why the trade name is still
  // empty here.
  vi.spyOn(stores.outbox, 'put').mockRejectedValue(new Error('Disco cheio'));
  await expect(companyProfile.saveCompanyProfile(aProfile())).rejects.toThrow('Disco cheio');
  expect(companyProfile.loadCompanyProfile().tradeName).toBe('');
  expect([await stores.companyKV.list(), await stores.audit.list()]).toEqual([[], []]);
});

it('takes over the newer profile of another device, and queues nothing for it', async () => {
  const { companyProfile, stores, pull } = await openAdminDevice();
  // A record without `updatedAt` can't be compared by age and is not taken over.
  await pull('company', { tradeName: 'Sem data' });
  expect(await stores.companyKV.list()).toEqual([]);

  // The first record is stored, the older one loses, and the one with the same time loses as well:
  // on a tie the stored profile stays.
  await pull('company', { tradeName: 'Haras Beta', updatedAt: LATER });
  await pull('company', { tradeName: 'Haras Alfa', updatedAt: EARLIER });
  await pull('company', { tradeName: 'Haras Alfa', updatedAt: LATER });
  expect(companyProfile.loadCompanyProfile().tradeName).toBe('Haras Beta');
  expect(await stores.outbox.listAll()).toEqual([]);
});

/**
 * The logo with a `storageKey` has been uploaded; `sent` is the same logo as the server passes it
 * on, without its image; `unsent` has no key yet.
 */
const uploaded = aLogo({ storageKey: 'company/1', remoteUrl: '/files/company%2F1' });
const sent = { ...uploaded, content: '' };
const unsent = aLogo();

describe('a pulled profile', () => {
  // Columns are the title, the logo saved here, the logo in the pulled record and the logo
  // expected afterwards. A pulled null removes an uploaded logo but not one that still waits for
  // its upload.
  it.each<[string, CompanyLogo | null, object | null | undefined, object | null]>([
    ['keeps a logo that waits for its upload', unsent, null, unsent],
    ['keeps it over an older one', unsent, { ...sent, updatedAt: EARLIER }, unsent],
    ['gives it up for a later one', unsent, { ...sent, updatedAt: LATER }, { ...sent, updatedAt: LATER }],
    ['keeps the logo when the record left its logos out', uploaded, undefined, uploaded],
    ['keeps the logo when the new one has not been uploaded', uploaded, { fileName: 'x' }, uploaded],
    ['removes the logo', uploaded, null, null],
    ['brings another logo', uploaded, { ...sent, storageKey: 'company/2' }, { content: '' }],
    ['keeps the image of the same logo', uploaded, sent, { content: IMAGE }],
  ])('%s', async (_title, own, pulled, expected) => {
    const { companyProfile, pull } = await openAdminDevice();
    await companyProfile.saveCompanyProfile(aProfile({ logoA: own }));
    // Spreading `false` adds nothing, so an undefined logo leaves the key out of the record, while
    // null is sent as a removal.
    await pull('company', { updatedAt: LATER, ...(pulled !== undefined && { logoA: pulled }) });

    const { logoA } = companyProfile.loadCompanyProfile();
    if (expected === null) expect(logoA).toBeNull();
    else expect(logoA).toMatchObject(expected);
  });
});

it('leaves the logos out of a record that is too long for the server', () => {
  // Counted in characters, which equals the bytes as long as the rest of the payload is plain
  // ASCII.
  const emptyLength = JSON.stringify(buildCompanySyncPayload(aProfile({ notes: '' }))).length;
  const room = LOGO_SYNC_MAX_COMBINED_BYTES - emptyLength;
  // Fills the room to the exact byte: `é` takes two bytes and `e` one, so a room of 101 gives 50
  // and 1. That is 51 characters, so a limit counted in characters would not be reached. One more
  // `e` goes over it, and the logos drop out.
  const notes = 'é'.repeat(Math.floor(room / 2)) + 'e'.repeat(room % 2);
  expect(buildCompanySyncPayload(aProfile({ notes }))).toHaveProperty('logoA', null);
  expect(buildCompanySyncPayload(aProfile({ notes: `${notes}e` }))).not.toHaveProperty('logoA');
});
