/*
 * Crosses edits to the company profile on two devices and expects both to end with the same
 * values. Every pair of edits is tried with either device sending first: edits to different parts
 * must both stand, and of two to the same part the later one wins. A last test loses the server's
 * replies during one sync and expects the logo to arrive all the same.
 */
import { expect, it } from 'vitest';
import type { CompanyForm } from '@/admin/model/company-form.ts';
import type { CompanyLogo } from '@/admin/model/company-logo.ts';
import { done } from './crossed-records/crossing.ts';
import type { Device } from './installation/device.ts';
import { meetThreeDevices } from './three-devices.ts';

/**
 * The content is made from the name, so logos with different names differ in their bytes too.
 */
const aLogo = (fileName: string): CompanyLogo => ({
  ...{ fileName, mimeType: 'image/png', size: 2, content: `data:image/png;base64,${btoa(fileName)}` },
  updatedAt: '2026-03-01T12:00:00.000Z',
});

const BEFORE = {
  ...{ legalName: 'Haras Serra Ltda', pixKeyType: 'telefone', pixKey: '31998421177', phone: '3133334444' },
  ...{ street: 'Rua Direita', city: 'Tiradentes', notes: '', logoA: aLogo('old.png'), logoB: null },
} satisfies Partial<CompanyForm>;

/** Each is a part of its own; only two of one place cross. */
const EDITS: Readonly<Record<string, Partial<CompanyForm>>> = {
  'Pix key': { pixKeyType: 'email', pixKey: 'pix@serra.com.br' },
  address: { street: 'Rua da Câmara', city: 'São João del-Rei' },
  'new logo': { logoA: aLogo('new.png') },
  'no logo': { logoA: null },
  'logo for prints': { logoB: aLogo('print.png') },
};

const change = (device: Device, changes: Partial<CompanyForm>) =>
  device.run(({ container }) =>
    done(
      container.companyUseCases.saveCompany.execute({ changes, userPermissions: ['empresa.profile.update'] }),
    ),
  );

/**
 * Puts file names in place of the logos. A missing logo becomes undefined both here and in
 * `expected`, so the two can be matched.
 */
async function read(device: Device): Promise<object> {
  const profile = await device.run(({ container }) => container.companyProfile.reloadCompanyProfile());
  return { ...profile, logoA: profile?.logoA?.fileName, logoB: profile?.logoB?.fileName };
}

function expected(...edits: readonly Partial<CompanyForm>[]): object {
  // Later edits overwrite earlier ones: with 'new logo' here and 'no logo' there, logoA ends as
  // null.
  const profile = Object.assign({}, BEFORE, ...edits);
  return { ...profile, logoA: profile.logoA?.fileName, logoB: profile.logoB?.fileName };
}

it.each(['office', 'stable'])(
  'what two people enter about the clinic stands, the %s sending first',
  async (first) => {
    const { a: office, b: stable, syncAll } = await meetThreeDevices();
    const wrong: Record<string, unknown> = {};
    for (const [name, here] of Object.entries(EDITS)) {
      for (const [other, there] of Object.entries(EDITS)) {
        // The clocks agree again while BEFORE is written over what the last pair left.
        stable.clockError = 0;
        await change(office, BEFORE);
        await syncAll(office, stable);
        // From here the stable's edit counts as the later one, even when the office sends last.
        stable.clockError = 60_000;
        await change(office, here);
        await change(stable, there);
        await syncAll(...(first === 'office' ? [office, stable] : [stable, office]));
        for (const device of [office, stable])
          try {
            // Of two who wrote in one place, whoever did it later.
            expect(await read(device)).toMatchObject(expected(here, there));
          } catch (failure) {
            // Failures are gathered, so that one wrong pair doesn't hide the other 24.
            wrong[`${name}, ${other}, ${device.name}`] = String(failure);
          }
      }
    }
    expect(wrong).toEqual({});
  },
  60_000,
);

it('a logo reaches the others though the answer was lost when its name reached the server before its image', async () => {
  const { a: office, b: stable, network, sync, syncAll } = await meetThreeDevices();
  await change(office, BEFORE);
  network.losesReplies = true;
  await sync(office);
  network.losesReplies = false;
  // This sync has to make up for the one without replies. Without edits, `expected` is BEFORE
  // itself, so old.png must show at the stable.
  await syncAll(office, stable);
  expect(await read(stable)).toMatchObject(expected());
});
