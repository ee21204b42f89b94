import { openAdminDevice } from '@tests/support/admin-device.ts';
import { describe, expect, it } from 'vitest';
import { answerLookup } from '../../../server/lookup-stubs.ts';
import { type CompanyForm, changeStateCode, companyToForm, validateCompanyForm } from './company-form.ts';
import { mapCepLookupToProfile, mapCnpjLookupToProfile, mergeLookupIntoForm } from './company-lookup.ts';
import { createDefaultCompanyProfile } from './company-profile.ts';
import { estimateBackgroundColor, findContentBounds, marginAround } from './logo-trimming.ts';

const userPermissions = ['empresa.profile.update'];
const CNPJ = '11222333000181';

/**
 * A function, so that each case starts from a form of its own.
 */
const emptyForm = () => companyToForm(createDefaultCompanyProfile());

/**
 * Hands the request directly to the answering function; no server has to listen.
 */
async function ask(path: string) {
  return (await answerLookup(new Request(`https://brasilapi.com.br${path}`))).json();
}

// Three saves from two windows each bring different fields. The last one carries only the notes,
// yet the name, the rate and the second logo must still be there. The name also shows the
// trimming, and "2,5" becomes the number 2.5.
it('saves only what was changed, over what another window saved meanwhile', async () => {
  const { companyProfile, companyUseCases, openWindow } = await openAdminDevice();
  const changes = { legalName: ' Haras Alfa Ltda ', kmRatePerKm: '2,5' };
  await companyUseCases.saveCompany.execute({ changes, userPermissions });
  const logoB = { fileName: 'b.png', mimeType: 'image/png', size: 2, content: 'data:,b', updatedAt: '2026' };
  await openWindow().companyUseCases.saveCompany.execute({ changes: { logoB }, userPermissions });

  await companyUseCases.saveCompany.execute({ changes: { notes: 'Portão azul' }, userPermissions });
  expect(companyProfile.loadCompanyProfile()).toMatchObject({
    legalName: 'Haras Alfa Ltda',
    kmRatePerKm: 2.5,
    notes: 'Portão azul',
    logoB,
    fieldOrigins: { legalName: 'manual', notes: 'manual' },
  });
});

it('changes nothing for somebody who may only look', async () => {
  const { companyProfile, companyUseCases } = await openAdminDevice();
  // Saved with the right permission first, so that there is a name which the two refused calls
  // could have cleared or replaced.
  await companyUseCases.saveCompany.execute({ changes: { legalName: 'Haras Alfa' }, userPermissions });
  const reader = { userPermissions: ['empresa.profile.view'] };
  expect(await companyUseCases.clearCompany.execute(reader)).toMatchObject({ success: false });
  const changes = { legalName: 'Haras Beta' };
  expect(await companyUseCases.saveCompany.execute({ changes, ...reader })).toMatchObject({ success: false });
  expect(companyProfile.loadCompanyProfile().legalName).toBe('Haras Alfa');
});

// Each row lays a few fields over a valid form and gives the exact errors, {} meaning none. The
// length chooses the check: 14 characters are judged as a CNPJ and 11 as a CPF, even when
// punctuated otherwise, while the 13 of "11.222.333/0001-8" are not judged. A Pix key is held to
// its chosen type, and without a type "a combinar" passes.
it.each<[Partial<CompanyForm>, object]>([
  [{ cnpj: '11.222.333/0001-81', email: 'a@b.co' }, {}],
  [{ cnpj: '11.222.333/0001-8' }, {}],
  [{ cnpj: '11.222.333/0001-82' }, { cnpj: 'CNPJ inválido — confira os dígitos.' }],
  [{ cnpj: '52.998.224/724' }, { cnpj: 'CPF inválido — confira os dígitos.' }],
  [{ cnpj: '52.998.224/725' }, {}],
  // Typed after the phone that stood there.
  [
    { pixKeyType: 'CNPJ', pixKey: '1198812345611222333000181' },
    { pixKey: 'A chave Pix não é do tipo CNPJ.' },
  ],
  [{ pixKeyType: 'CPF', pixKey: '(11) 98812-3456' }, { pixKey: expect.any(String) }],
  [{ pixKeyType: 'Celular', pixKey: '11.222.333/0001-81' }, { pixKey: expect.any(String) }],
  ...[
    ['CNPJ', '11.222.333/0001-81'],
    ['CNPJ', '12.ABC.345/01DE-35'],
    ['Celular', '+55 11 98812-3456'],
    ['Aleatória', '123e4567-e89b-12d3-a456-426614174000'],
    ['', 'a combinar'],
  ].map(([pixKeyType = '', pixKey = '']): [Partial<CompanyForm>, object] => [{ pixKeyType, pixKey }, {}]),
  [
    { legalName: ' ', email: 'a@b' },
    { legalName: expect.any(String), email: 'Informe um e-mail válido.' },
  ],
])('checks %o', (known, errors) => {
  // The row's fields come last, so the one with a blank legal name replaces the valid default.
  expect(validateCompanyForm({ ...emptyForm(), legalName: 'Haras Alfa', ...known })).toEqual(errors);
});

describe('a lookup', () => {
  it('fills the address in the words of the service', async () => {
    const found = mapCepLookupToProfile(await ask('/api/cep/v1/01310100'));
    expect(mergeLookupIntoForm(emptyForm(), found, 'auto_cep')).toMatchObject({
      zipCode: '01310-100',
      street: 'Avenida Paulista',
      district: 'Bela Vista',
      city: 'São Paulo',
      stateCode: 'SP',
      stateName: 'São Paulo',
    });
  });

  // The code is typed but the name is still empty, so the lookup must supply the name without
  // having to change the code.
  it('names the state of a code that somebody typed before', async () => {
    const found = mapCepLookupToProfile(await ask('/api/cep/v1/01310100'));
    expect(mergeLookupIntoForm({ ...emptyForm(), stateCode: 'SP' }, found, 'auto_cep')).toMatchObject({
      stateName: 'São Paulo',
    });
  });

  // The first lookup fills three fields. The second knows no trade name, so "Outra" has to give
  // way to an empty text. The complement was changed from "Sala 2" to "Baia 3" in between, which
  // makes it typed, and it stays although the second lookup has it empty.
  it('leaves nothing that a mistyped number had filled in', () => {
    const mistyped = { legalName: 'Outra Ltda', tradeName: 'Outra', complement: 'Sala 2' };
    const filled = mergeLookupIntoForm({ ...emptyForm(), notes: 'Portão azul' }, mistyped, 'auto_cnpj');
    const found = { legalName: 'Haras Alfa Ltda', tradeName: '', complement: '' };
    expect(mergeLookupIntoForm({ ...filled, complement: 'Baia 3' }, found, 'auto_cnpj')).toMatchObject({
      ...found,
      complement: 'Baia 3',
      notes: 'Portão azul',
    });
  });

  // The typed legal name survives both lookups. The trade name goes from "Clínica Exemplo" to
  // "Outra", because its origin was saved with it and marks it as filled when the form is
  // reopened.
  it('replaces what an earlier one filled in, and nothing that was typed', async () => {
    const found = mapCnpjLookupToProfile(await ask(`/api/cnpj/v1/${CNPJ}`));
    const typed = { ...emptyForm(), legalName: 'Haras Alfa' };
    const filled = mergeLookupIntoForm(typed, found, 'auto_cnpj');
    expect(filled).toMatchObject({
      legalName: 'Haras Alfa',
      tradeName: 'Clínica Exemplo',
      mainCnae: '7500100',
      openingDate: '20/03/2015',
      phone: '(11) 3333-4444',
    });
    // The round trip through the store is the point here: the form's own record of filled texts is
    // lost, and has to come back from the profile's origins.
    const { companyUseCases } = await openAdminDevice();
    const saved = await companyUseCases.saveCompany.execute({ changes: filled, userPermissions });
    // expect.fail throws, so from here on the form is known to exist.
    const reopened = saved.success ? companyToForm(saved.profile) : expect.fail(saved.message);
    const again = mergeLookupIntoForm(
      reopened,
      { legalName: 'Outra Ltda', tradeName: 'Outra', stateCode: 'RJ' },
      'auto_cnpj',
    );
    expect(again).toMatchObject({
      legalName: 'Haras Alfa',
      tradeName: 'Outra',
      stateName: 'Rio de Janeiro',
    });
  });
});

// "São Paulo" was filled in by the code and gives way to "Rio de Janeiro". "Interior" differs from
// the filled text and so counts as typed: only the code comes back, without a name.
it('lets the name of the state follow its code until somebody types another', () => {
  const form = { ...emptyForm(), ...changeStateCode(emptyForm(), 'sp') };
  expect(form).toMatchObject({ stateCode: 'SP', stateName: 'São Paulo' });
  expect(changeStateCode(form, 'RJ')).toMatchObject({ stateName: 'Rio de Janeiro' });
  expect(changeStateCode({ ...form, stateName: 'Interior' }, 'RJ')).toEqual({ stateCode: 'RJ' });
});

describe('the plain ground around a logo', () => {
  const SIDE = 40;
  /** White, with a dark mark of 10 × 5 pixels at (12, 20). */
  function drawLogo(groundAlpha: number) {
    // Four bytes for each pixel: red, green, blue and alpha, row after row.
    const data = new Uint8ClampedArray(SIDE * SIDE * 4).fill(250);
    for (let pixel = 0; pixel < SIDE * SIDE; pixel += 1) {
      // Pixel 812 is the mark's first: 812 % 40 = 12 across, 812 / 40 rounds down to 20, and its
      // bytes begin at 3248.
      const [x, y] = [pixel % SIDE, Math.floor(pixel / SIDE)];
      const isMark = x >= 12 && x < 22 && y >= 20 && y < 25;
      data.set(isMark ? [20, 90, 60, 255] : [250, 250, 245, groundAlpha], pixel * 4);
    }
    return { data, width: SIDE, height: SIDE };
  }

  // An opaque ground and an almost transparent one must give the same bounds, those of the mark
  // alone.
  it.each([255, 12])('is cut away, painted or clear (alpha %i)', (alpha) => {
    expect(findContentBounds(drawLogo(alpha))).toEqual({ left: 12, top: 20, width: 10, height: 5 });
  });

  // With nothing that differs from the ground there is no content, and the answer is null rather
  // than an empty box. The margin depends on the size of the content: 2 for 10 × 5, 16 for 300 ×
  // 200.
  it('is all there is to a picture of a single colour', () => {
    const data = new Uint8ClampedArray(SIDE * SIDE * 4).fill(200);
    expect(estimateBackgroundColor(data, SIDE, SIDE)).toEqual([200, 200, 200]);
    expect(findContentBounds({ data, width: SIDE, height: SIDE })).toBeNull();
    expect([marginAround({ width: 10, height: 5 }), marginAround({ width: 300, height: 200 })]).toEqual([
      2, 16,
    ]);
  });
});
