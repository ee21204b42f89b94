import { expect, type Page, test } from '@playwright/test';
import { aCharge, aClient, anAnimal, anEncounter } from '@tests/support/records.ts';
import { openDevice, registerClinic, signIn, synchronize } from './clinic-devices.ts';
import { enterNewClinic } from './first-access.ts';
import { listFiles, listRows, putFile, putRows } from './stored-data.ts';
import { beginVisit, press, registerClientAndHorse } from './visit-steps.ts';

const PASSPHRASE = 'cavalo bom de sela';
const PASSWORD = 'cavalo-no-pasto';
const OWNER = { clientId: 'client_haras', clientName: 'Haras Serra do Cipó' };
const MARE = { animalId: 'animal_estrela', animalName: 'Estrela' };
const REPORT = 'encounters:visit:attachment:report';

/** A clinic with a photo, a PDF, an open charge and an admitted horse. */
async function fillClinic(page: Page): Promise<void> {
  const photo = { fileName: 'estrela.png', mimeType: 'image/png', size: 4, localBlobKey: 'photo' };
  const animal = { ...anAnimal({ ...OWNER, id: MARE.animalId, name: MARE.animalName }), photo };
  const report = { id: 'report', fileName: 'laudo.pdf', localBlobKey: REPORT, uploadStatus: 'pending' };
  const visit = { ...anEncounter({ ...OWNER, id: 'visit' }), attachments: [report] };
  const now = new Date().toISOString();
  const stay = { id: 'stay', ...OWNER, ...MARE, status: 'admitted', admittedAt: now, updatedAt: now };
  await putRows(page, {
    clients: [{ ...aClient({ id: OWNER.clientId, name: OWNER.clientName }) }],
    animals: [animal],
    encounters: [visit],
    charges: [{ ...aCharge({ ...OWNER, id: 'charge', encounterId: 'visit', total: 1275.5 }) }],
    appState: [{ key: 'internacao:hospitalizations:v1:stay', value: stay, updatedAt: now }],
  });
  await putFile(page, 'photo', 'foto', 'image/png');
  await putFile(page, REPORT, 'laudo', 'application/pdf');
}

async function exportBackup(page: Page): Promise<string> {
  await page.goto('/#backup');
  await page.getByRole('button', { name: 'Exportar backup completo' }).click();
  await page.getByLabel('Senha do backup').fill(PASSPHRASE);
  await page.getByLabel('Confirmar senha').fill(PASSPHRASE);
  const downloading = page.waitForEvent('download');
  await page.getByRole('button', { name: 'Exportar backup protegido' }).click();
  const path = test.info().outputPath('backup.json');
  await (await downloading).saveAs(path);
  await expect(page.getByText(/^Backup gerado: .*-backup-/)).toBeVisible();
  return path;
}

async function chooseBackup(page: Page, path: string): Promise<void> {
  await page.goto('/#backup');
  const picking = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Escolher arquivo de backup' }).click();
  await (await picking).setFiles(path);
}

async function unlock(page: Page, passphrase: string): Promise<void> {
  await page.getByLabel('Senha do backup').fill(passphrase);
  await page.getByRole('button', { name: 'Desbloquear backup' }).click();
}

/** Up to where the data begin to change. */
async function confirmRestore(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Restaurar agora' }).click();
  const identity = page.getByRole('dialog', { name: 'Confirmar identidade' });
  await identity.getByLabel('Senha').fill(PASSWORD);
  await identity.getByRole('button', { name: 'Confirmar' }).click();
  await expect(page.getByRole('dialog', { name: 'Restaurando...' })).toBeVisible();
}

test('a clinic comes back on another device without a network, for whoever knows the password', async ({
  browser,
  page,
}) => {
  await enterNewClinic(page);
  await fillClinic(page);
  const backup = await exportBackup(page);

  const device = await browser.newContext();
  const tablet = await device.newPage();
  await enterNewClinic(tablet);
  const otherWindow = await device.newPage();
  await otherWindow.goto('/');
  await tablet.waitForFunction(() => navigator.serviceWorker.controller !== null);
  // What was opened once is on the device.
  for (const module of ['internacao', 'financeiro', 'backup']) {
    await tablet.goto(`/#${module}`);
    await expect(tablet.getByRole('main').getByRole('heading', { level: 1 })).toBeVisible();
  }
  await tablet.waitForLoadState('networkidle');
  await device.setOffline(true);

  await chooseBackup(tablet, backup);
  await unlock(tablet, 'cavalo ruim de sela');
  await expect(tablet.getByText(/^Não foi possível desbloquear o backup/).first()).toBeVisible();
  await unlock(tablet, PASSPHRASE);
  await confirmRestore(tablet);
  await expect(
    otherWindow.getByText('Os dados deste aparelho estão sendo substituídos em outra janela.'),
  ).toBeVisible();

  await tablet.getByLabel('Usuário (e-mail)').fill('ana@haras.com.br');
  await tablet.getByLabel('Senha', { exact: true }).fill(PASSWORD);
  await tablet.keyboard.press('Enter');
  await expect(tablet.getByRole('button', { name: 'Sair', exact: true })).toBeVisible();
  await tablet.goto('/#internacao');
  await expect(tablet.getByText(MARE.animalName).first()).toBeVisible();
  await tablet.goto('/#financeiro');
  await expect(tablet.getByText(/1\.275,50/).first()).toBeVisible();
  expect(await listFiles(tablet)).toEqual({ [REPORT]: 'laudo', photo: 'foto' });
  await expect(otherWindow.getByRole('button', { name: 'Sair', exact: true })).toBeVisible();
});

test('a page closed in the middle of a restore leaves the old clinic or the new one', async ({
  browser,
  page,
}) => {
  test.slow();
  await enterNewClinic(page);
  await fillClinic(page);
  const clients = Array.from({ length: 3_000 }, (_, index) => ({ ...aClient({ id: `new_${index}` }) }));
  await putRows(page, { clients });
  const backup = await exportBackup(page);

  for (let attempt = 0; attempt < 3; attempt += 1) {
    const device = await browser.newContext();
    const tablet = await device.newPage();
    await enterNewClinic(tablet);
    await putRows(tablet, { clients: [{ ...aClient({ id: 'old' }) }] });
    await putFile(tablet, 'photo', 'foto de antes', 'image/png');
    await putFile(tablet, 'old-file', 'de antes', 'image/png');
    await chooseBackup(tablet, backup);
    await unlock(tablet, PASSPHRASE);
    await confirmRestore(tablet);
    // Other windows have the first second to close what they do.
    const moment = 800 + Math.random() * 1_500;
    await tablet.waitForTimeout(moment);
    await tablet.close();

    const reopened = await device.newPage();
    await reopened.goto('/');
    await expect(reopened.getByRole('button', { name: /^(Sair|Entrar)$/ }).first()).toBeVisible();
    const ids = (await listRows(reopened, 'clients')).map(({ id }) => id);
    const files = await listFiles(reopened);
    const isNew = ids.length > 1;
    const explanation = `closed after ${Math.round(moment)} ms`;
    expect(ids, explanation).toHaveLength(isNew ? clients.length + 1 : 1);
    expect(await listRows(reopened, 'charges'), explanation).toHaveLength(isNew ? 1 : 0);
    expect(files, explanation).toMatchObject({
      'old-file': 'de antes',
      photo: expect.stringMatching(/^foto/),
    });
    if (isNew) expect(files, explanation).toMatchObject({ [REPORT]: 'laudo' });
    else expect(files, explanation).toMatchObject({ photo: 'foto de antes' });
    await device.close();
  }
});

test('what a lost tablet had not sent joins what a colleague wrote since', async ({ browser }) => {
  test.slow();
  const lost = await openDevice(browser);
  const login = await registerClinic(lost);
  await beginVisit(lost);
  await registerClientAndHorse(lost, OWNER.clientName, MARE.animalName);
  await write(lost, 'Prognóstico', 'Reservado');
  await synchronize(lost);
  const stable = await openDevice(browser);
  await signIn(stable, login);
  await openVisit(stable);

  await lost.context().setOffline(true);
  await write(lost, 'S — Anamnese', 'Cólica desde ontem.');
  const backup = await exportBackup(lost);
  await lost.context().close();
  await write(stable, 'A — Diagnóstico', 'Cólica espasmódica');
  await synchronize(stable);

  const tablet = await openDevice(browser);
  await signIn(tablet, login);
  await chooseBackup(tablet, backup);
  await unlock(tablet, PASSPHRASE);
  await confirmRestore(tablet);
  await signIn(tablet, login);
  await synchronize(tablet);
  await openVisit(tablet);
  await expect(tablet.getByLabel('S — Anamnese')).toHaveValue('Cólica desde ontem.');
  await expect(tablet.getByLabel('A — Diagnóstico')).toHaveValue('Cólica espasmódica');
});

async function openVisit(page: Page): Promise<void> {
  await press(page, 'Abrir módulo Atendimentos');
  const row = page.getByRole('row', { name: new RegExp(MARE.animalName) });
  await row.getByRole('button', { name: /^Abrir ficha/ }).click();
  await expect(page.getByLabel('S — Anamnese')).toBeVisible();
}

async function write(page: Page, field: string, text: string): Promise<void> {
  await page.getByLabel(field).fill(text);
  await press(page, 'Salvar');
  await expect(page.getByText('Atendimento salvo.')).toBeVisible();
}
