/*
 * Drives a clinic's company form and its import of data plans in a real browser. The first test
 * answers postal code lookups itself, so it controls their order, then saves the form with a logo
 * and reloads to see what was kept. The second has a colleague's device push records, synchronizes
 * them into the page and feeds plan files made in memory through the file picker. Its two plans
 * depend on each other: the merge must be applied before the billing plan refers to the merged
 * visits.
 */
import { expect, type Page, test } from '@playwright/test';
import { aClient, anEncounter } from '@tests/support/records.ts';
import { answerLookup } from '../../server/lookup-stubs.ts';
import { confirmIdentity, joinClinic, openDevice, registerClinic, synchronize } from './clinic-devices.ts';
import { press } from './page-parts.ts';

const open = (page: Page, module: string) =>
  page.getByRole('button', { name: `Abrir módulo ${module}` }).click();

/** A dark mark of 60 × 30 pixels on a white ground of 300 × 200. */
async function drawLogo(page: Page): Promise<Buffer> {
  // The canvas exists only inside the browser, so the drawing runs there and the picture comes
  // back as a data URL, a string that can cross over to the test.
  const address = await page.evaluate(() => {
    const canvas = document.createElement('canvas');
    canvas.width = 300;
    canvas.height = 200;
    const context = canvas.getContext('2d');
    if (!context) throw new Error('Nothing to draw on.');
    context.fillStyle = 'white';
    context.fillRect(0, 0, 300, 200);
    context.fillStyle = '#0b6b4d';
    context.fillRect(100, 80, 60, 30);
    return canvas.toDataURL('image/png');
  });
  // A data URL has its header before the comma and the base64 bytes after it, so the second piece
  // alone is decoded.
  return Buffer.from(address.split(',')[1] ?? '', 'base64');
}

test('the clinic gets its address from the postal code, and its logo into the top bar', async ({
  browser,
}) => {
  const page = await openDevice(browser);
  await page.route('https://brasilapi.com.br/**', async (route) => {
    // The first code was mistyped, and its answer comes after the second one's.
    if (route.request().url().endsWith('01310100')) await page.waitForResponse(/13087000/);
    const answer = await answerLookup(new Request(route.request().url()));
    await route.fulfill({ status: answer.status, json: await answer.json() });
  });
  await registerClinic(page);
  await open(page, 'Empresa');
  await page.getByLabel('Razão Social').fill('Haras Boa Vista Ltda');
  await page.getByLabel('Nome Fantasia').fill('Haras Boa Vista');
  await page.getByLabel('Valor por Km rodado (R$)').fill('2,5');
  await page.getByLabel('CEP').fill('01310100');
  // Focus leaves the field before the second code is filled in, so the first code counts as
  // entered and its lookup starts.
  await page.getByLabel('Número').focus();
  await page.getByLabel('CEP').fill('13087000');
  await page.getByLabel('Logradouro').focus();
  await expect(page.getByLabel('Logradouro')).toHaveValue('Rua dos Haras');
  // What came while somebody stood there is replaced.
  await page.keyboard.type('Rua Nova');
  await page.getByLabel('Número').fill('Km 12');
  await page.getByLabel('Bairro').focus();
  await page.getByLabel('Número').click();
  // A click into a number with words in it leaves the text in place: the typing continues "Km 12"
  // to "Km 12, fundos".
  await page.keyboard.type(', fundos');
  await expect(page.getByLabel('Número')).toHaveValue('Km 12, fundos');
  await page.getByLabel('Número').fill('1500');
  await page.getByLabel('Bairro').focus();
  await page.getByLabel('Número').click();
  // A value of digits alone is replaced instead: typing 77 over 1500 gives 77, not 150077.
  await page.keyboard.type('77');
  await expect(page.getByLabel('Número')).toHaveValue('77');
  await expect(page.getByLabel('Estado', { exact: true })).toHaveValue('São Paulo');

  // Half a form survives a look at another screen.
  await open(page, 'Clientes');
  await open(page, 'Empresa');
  await expect(page.getByLabel('Logradouro')).toHaveValue('Rua Nova');

  const logo = page.getByRole('group', { name: 'Identidade visual principal (topbar)' });
  const choose = async (name: string, buffer: Buffer) => {
    // The wait for the file chooser starts before the click and is awaited after it, since the
    // event could otherwise fire unheard.
    const picker = page.waitForEvent('filechooser');
    await logo.getByRole('button', { name: 'Escolher arquivo' }).click();
    await (await picker).setFiles({ name, mimeType: 'image/png', buffer });
  };
  // Name and type claim a PNG but the bytes are plain text, so the refusal must come from reading
  // the content.
  await choose('carta.png', Buffer.from('Prezada Ana'));
  await expect(logo.getByRole('alert')).toContainText('Não foi possível ler o arquivo escolhido.');
  await choose('haras.boa.vista.jpg', await drawLogo(page));
  // Only the last extension changes to png; the other dots in the name stay.
  await expect(logo).toContainText('haras.boa.vista.png');
  await press(page, 'Salvar');
  await confirmIdentity(page);

  const inTopBar = page.getByRole('img', { name: 'Haras Boa Vista — identidade visual da empresa' });
  await expect(inTopBar).toBeVisible();
  // Trimmed to the mark and a margin of two pixels.
  const size = await inTopBar.evaluate((image: HTMLImageElement) => [
    image.naturalWidth,
    image.naturalHeight,
  ]);
  // 60 + 2 × 2 = 64 and 30 + 2 × 2 = 34. Natural sizes are those of the stored picture, whatever
  // size the top bar shows it at.
  expect(size).toEqual([64, 34]);
  await expect(page.getByText('Salvo', { exact: true })).toBeVisible();
  await page.reload();
  await expect(inTopBar).toBeVisible();
  // The 2,5 typed earlier returns from storage with two decimals.
  await expect(page.getByLabel('Valor por Km rodado (R$)')).toHaveValue('2,50');
});

test('plans for imported data are tried first, then applied', async ({ browser, baseURL }) => {
  const page = await openDevice(browser);
  const login = await registerClinic(page);
  const colleague = await joinClinic(baseURL ?? '', login);
  await colleague.push('clients', { ...aClient({ id: 'client_ana' }) });
  for (const [id, encounterNumber] of [
    ['kept', 'ATD-2025-00001'],
    ['copy', 'ATD-2025-00002'],
  ] as const) {
    await colleague.push('encounters', { ...anEncounter({ id, encounterNumber, status: 'completed' }) });
  }
  await synchronize(page);
  await page.goto('/#backup');

  async function tryPlan(plan: object): Promise<void> {
    const chosen = page.waitForEvent('filechooser');
    await press(page, 'Escolher arquivo do plano');
    const buffer = Buffer.from(JSON.stringify(plan));
    // The plan is handed over as bytes in memory, so no file has to exist on disk.
    await (await chosen).setFiles({ name: 'plano.json', mimeType: 'application/json', buffer });
  }
  const figure = (label: string) => page.locator('dl > div').filter({ hasText: label }).locator('dd');

  // An object with meta and stores is recognised as a backup and refused before anything is
  // planned.
  await tryPlan({ meta: {}, stores: {} });
  await expect(page.getByRole('alert')).toContainText('Este é um arquivo de BACKUP');
  await press(page, 'Escolher outro arquivo');

  await tryPlan({
    planId: 'reparo-1',
    fixes: [],
    merges: [{ keepEncounterId: 'kept', dropEncounterIds: ['copy'], fix: { kmRidden: 40 } }],
    creates: [],
  });
  await expect(page.getByRole('heading', { name: 'O que vai acontecer' })).toBeVisible();
  // The trial run counts one id in dropEncounterIds, and nothing has been applied yet.
  await expect(figure('Cópias removidas')).toHaveText('1');
  await press(page, 'Aplicar reparo');
  await confirmIdentity(page);
  await expect(page.getByRole('heading', { name: 'O que foi feito' })).toBeVisible();
  await press(page, 'Concluir');

  const entry = { clientId: 'client_ana', clientName: 'Ana Souza', totalAmount: 350, dueAt: '2026-03-10' };
  await tryPlan({
    planId: 'financeiro-1',
    entries: ['kept', 'copy'].map((encounterId) => ({
      ...entry,
      encounterId,
      paidAmount: 0,
      status: 'open',
    })),
  });
  await expect(figure('Títulos criados')).toHaveText('1');
  // The visit that was merged is no longer there to be billed.
  await expect(figure('Erros')).toHaveText('1');
  await press(page, 'Aplicar financeiro');
  await expect(page.getByText('Financeiro aplicado', { exact: true })).toBeVisible();
  await press(page, 'Concluir');

  await open(page, 'Contas a Receber');
  const row = page
    .getByRole('table', { name: 'Cobranças' })
    .getByRole('row')
    .filter({ hasText: 'ATD-2025-00001' });
  await expect(row).toContainText('350,00');
});
