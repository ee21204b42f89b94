import { openUploadingDevice, SERVER_COPY, type UploadingDevice } from '@tests/support/uploading-device.ts';
import { beforeEach, expect, it } from 'vitest';
import type { CompanyLogo } from '@/admin/model/company-logo.ts';
import { createDefaultCompanyProfile } from '@/admin/model/company-profile.ts';

const SAVED_AT = '2026-03-01T12:00:00.000Z';
const IMAGE = `data:image/png;base64,${btoa('logo')}`;

let device: UploadingDevice;

beforeEach(async () => {
  device = await openUploadingDevice();
});

function setLogos(logoA: Partial<CompanyLogo> | null, logoB: Partial<CompanyLogo> | null = null) {
  const whole = (logo: Partial<CompanyLogo>): CompanyLogo => {
    return {
      fileName: 'logo.png',
      mimeType: 'image/png',
      size: 4,
      content: '',
      updatedAt: SAVED_AT,
      ...logo,
    };
  };
  const profile = { ...createDefaultCompanyProfile(), updatedAt: SAVED_AT };
  device.company.profile = { ...profile, logoA: logoA && whole(logoA), logoB: logoB && whole(logoB) };
}

it('sends new logos and saves the profile once, with what was edited meanwhile', async () => {
  setLogos({ content: IMAGE }, { content: IMAGE, storageKey: 'without an address' });
  device.server.answer = () => {
    device.company.profile = { ...device.company.profile, phone: '11 5555-0000' };
    return Response.json(SERVER_COPY);
  };

  expect(await device.uploadImages()).toBe(2);

  const uploaded = { content: IMAGE, storageKey: SERVER_COPY.storageKey, remoteUrl: SERVER_COPY.publicUrl };
  expect(device.company).toMatchObject({
    saved: 1,
    profile: { phone: '11 5555-0000', logoA: uploaded, logoB: uploaded },
  });
  expect(device.company.profile.updatedAt > SAVED_AT).toBe(true);
  expect(device.server.requests[0]?.fields).toEqual({
    file: 'logo',
    entityType: 'company',
    entityId: 'company_profile',
  });
});

it('does not take the address of a logo for that of the one that replaced it', async () => {
  setLogos({ content: IMAGE });
  device.server.answer = () => {
    setLogos({ content: `${IMAGE}AAAA` });
    return Response.json(SERVER_COPY);
  };

  await device.uploadImages();

  expect(device.company.saved).toBe(0);
  expect(device.company.profile.logoA).not.toHaveProperty('remoteUrl');
});

it('fetches the logo of another device without changing the profile for the others', async () => {
  setLogos({ storageKey: 'company/logo A.png', remoteUrl: 'https://old-address/files/x' });
  device.server.answer = () => new Response(new Blob(['logo'], { type: 'image/png' }));

  await device.downloadLogos();

  expect(device.server.requests[0]?.url).toMatch(/\/files\/company%2Flogo%20A\.png$/);
  expect(device.company).toMatchObject({
    saved: 0,
    profile: { updatedAt: SAVED_AT, logoA: { content: IMAGE } },
  });
});
