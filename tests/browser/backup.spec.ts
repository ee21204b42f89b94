/*
 * Tests that a protected backup brings a clinic back: on another device without a network, after a
 * page is closed in the middle of a restore, and together with what a colleague has written since.
 * Records and files are put straight into the browser's storage or entered through the screens,
 * exported to a file and restored in a separate browser context, which stands for another device.
 * The backup has a passphrase of its own, while the restore also asks for the password of the
 * signed-in user. After a restore the user has to sign in again.
 */
import { expect, type Page, test } from '@playwright/test';
import { aCharge, aClient, anAnimal, anEncounter } from '@tests/support/records.ts';
import { openDevice, PASSWORD, registerClinic, signIn, synchronize } from './clinic-devices.ts';
import { enterNewClinic } from './first-access.ts';
import { press } from './page-parts.ts';
import { listFiles, listRows, putFile, putRows } from './stored-data.ts';
import { beginVisit, registerClientAndHorse } from './visit-steps.ts';

const PASSPHRASE = 'cavalo bom de sela';
const OWNER = { clientId: 'client_haras', clientName: 'Haras Serra do Cipó' };
const MARE = { animalId: 'animal_estrela', animalName: 'Estrela' };
/**
 * Serves both as the `localBlobKey` in the visit and as the key of the stored file. The two must
 * agree for the attachment to find its content.
 */
const REPORT = 'encounters:visit:attachment:report';

/** A clinic with a photo, a PDF, an open charge and an admitted horse. */
async function fillClinic(page: Page): Promise<void> {
  // The size of 4 matches the four bytes of "foto", the content stored under the key "photo"
  // below.
  const photo = { fileName: 'estrela.png', mimeType: 'image/png', size: 4, localBlobKey: 'photo' };
  const animal = { ...anAnimal({ ...OWNER, id: MARE.animalId, name: MARE.animalName }), photo };
  const report = { id: 'report', fileName: 'laudo.pdf', localBlobKey: REPORT, uploadStatus: 'pending' };
  const visit = { ...anEncounter({ ...OWNER, id: 'visit' }), attachments: [report] };
  const now = new Date().toISOString();
  // The hospital stay has no table of its own here. It goes into `appState` under a key that ends
  // in its id.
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
  // The wait starts before the click, as a download that begins sooner would be missed.
  const downloading = page.waitForEvent('download');
  await page.getByRole('button', { name: 'Exportar backup protegido' }).click();
  // Playwright gives each test its own output folder, so tests running side by side do not
  // overwrite each other's backup.
  const path = test.info().outputPath('backup.json');
  await (await downloading).saveAs(path);
  await expect(page.getByText(/^Backup gerado: .*-backup-/)).toBeVisible();
  return path;
}

async function chooseBackup(page: Page, path: string): Promise<void> {
  await page.goto('/#backup');
  // As with the download, the file chooser must be awaited before the click that opens it.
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
  // This is the password of the account, not the passphrase of the backup.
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
  // A second page in the same context shares the storage with the tablet, so the restore concerns
  // it too.
  const otherWindow = await device.newPage();
  await otherWindow.goto('/');
  // Until a service worker controls the page, going offline would leave it without its files.
  await tablet.waitForFunction(() => navigator.serviceWorker.controller !== null);
  // What was opened once is on the device.
  for (const module of ['internacao', 'financeiro', 'backup']) {
    await tablet.goto(`/#${module}`);
    await expect(tablet.getByRole('main').getByRole('heading', { level: 1 })).toBeVisible();
  }
  // Whatever the visited modules still load must have arrived before the network goes.
  await tablet.waitForLoadState('networkidle');
  await device.setOffline(true);

  await chooseBackup(tablet, backup);
  // A wrong passphrase is tried first. It must be refused and still leave room for another
  // attempt.
  await unlock(tablet, 'cavalo ruim de sela');
  await expect(tablet.getByText(/^Não foi possível desbloquear o backup/).first()).toBeVisible();
  await unlock(tablet, PASSPHRASE);
  await confirmRestore(tablet);
  // Nobody may work in the old data meanwhile, whatever button a phone has.
  await tablet.goBack();
  // Going back must not lead out of the restore.
  await expect(tablet.getByRole('dialog', { name: 'Restaurando...' })).toBeVisible();
  await expect(
    otherWindow.getByText('Os dados deste aparelho estão sendo substituídos em outra janela.'),
  ).toBeVisible();

  // The accounts came with the backup, so signing in works here without a network.
  await tablet.getByLabel('Usuário (e-mail)').fill('ana@haras.com.br');
  await tablet.getByLabel('Senha', { exact: true }).fill(PASSWORD);
  await tablet.keyboard.press('Enter');
  await expect(tablet.getByRole('button', { name: 'Sair', exact: true })).toBeVisible();
  await tablet.goto('/#internacao');
  await expect(tablet.getByText(MARE.animalName).first()).toBeVisible();
  await tablet.goto('/#financeiro');
  await expect(tablet.getByText(/1\.275,50/).first()).toBeVisible();
  // Files are compared by key and content, and nothing besides these two may be there.
  expect(await listFiles(tablet)).toEqual({ [REPORT]: 'laudo', photo: 'foto' });
  // The other window has to find its own way back, since nothing is clicked or reloaded in it.
  await expect(otherWindow.getByRole('button', { name: 'Sair', exact: true })).toBeVisible();
});

/** The page stands still when it has written so many clients, or once all is written. */
async function standStillAfter(page: Page, moment: number | 'commit'): Promise<void> {
  // The function runs in the page and changes the prototype of all object stores there, until the
  // page is closed or reloaded.
  await page.evaluate((awaited) => {
    const standStill = () => {
      console.log('standing still');
      // An empty loop holds the page's only thread for ten seconds, so no further write can be
      // started. The message before it tells the test when to close the page.
      for (const start = performance.now(); performance.now() - start < 10_000; );
    };
    const { clear, put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.clear = function () {
      // The listener hangs on the transaction that clears the clients, so it fires once that
      // transaction is complete.
      if (this.name === 'clients' && awaited === 'commit')
        this.transaction.addEventListener('complete', standStill);
      return clear.call(this);
    };
    let written = 0;
    IDBObjectStore.prototype.put = function (...row) {
      if (this.name === 'clients') written += 1;
      // Checked before the row is passed on: with 5 awaited, four clients have been handed over
      // and the fifth has not. With "commit" awaited the count never matches.
      if (written === awaited) standStill();
      return put.apply(this, row);
    };
  }, moment);
}

test('a page closed in the middle of a restore leaves the old clinic or the new one', async ({
  browser,
  page,
}) => {
  test.slow();
  await enterNewClinic(page);
  await fillClinic(page);
  // Enough rows that a restore can be caught between two of them.
  const clients = Array.from({ length: 3_000 }, (_, index) => ({ ...aClient({ id: `new_${index}` }) }));
  await putRows(page, { clients });
  const backup = await exportBackup(page);

  // The random moment lies between 1 and 3,000. The backup holds 3,001 clients, counting the one
  // from `fillClinic`, so at least one is still missing at that point.
  for (const moment of [1 + Math.floor(Math.random() * clients.length), 'commit'] as const) {
    const device = await browser.newContext();
    const tablet = await device.newPage();
    await enterNewClinic(tablet);
    // A single old client makes the two outcomes easy to tell apart by counting.
    await putRows(tablet, { clients: [{ ...aClient({ id: 'old' }) }] });
    // The same key as a file in the backup, but with other content, which shows whose file
    // remains.
    await putFile(tablet, 'photo', 'foto de antes', 'image/png');
    await putFile(tablet, 'old-file', 'de antes', 'image/png');
    await chooseBackup(tablet, backup);
    await unlock(tablet, PASSPHRASE);
    // Only now, after the old client was written, or that row would be counted as part of the
    // restore.
    await standStillAfter(tablet, moment);
    // Listening begins before the restore, because the message may come while `confirmRestore` is
    // still waiting.
    const standing = tablet.waitForEvent('console', (message) => message.text() === 'standing still');
    await confirmRestore(tablet);
    await standing;
    await tablet.close();

    const reopened = await device.newPage();
    await reopened.goto('/');
    // The browser ends the closed page only once it no longer stands still.
    const entrance = reopened.getByRole('button', { name: /^(Sair|Continuar)$/ });
    await expect(entrance).toBeVisible({ timeout: 30_000 });
    const isNew = moment === 'commit';
    const explanation = `closed after ${moment}`;
    // Either all 3,001 clients or the one old client. Any number between would be a half-finished
    // restore.
    expect(await listRows(reopened, 'clients'), explanation).toHaveLength(isNew ? clients.length + 1 : 1);
    expect(await listRows(reopened, 'charges'), explanation).toHaveLength(isNew ? 1 : 0);
    // The files are the same in both cases. The backup adds its report before the rows are
    // complete, and a file that already has the key stays as it was.
    expect(await listFiles(reopened), explanation).toEqual({
      'old-file': 'de antes',
      photo: 'foto de antes',
      [REPORT]: 'laudo',
    });
    await device.close();
  }
});

test('what a lost tablet had not sent joins what a colleague wrote since', async ({ browser }) => {
  test.slow();
  const lost = await openDevice(browser);
  const login = await registerClinic(lost);
  await beginVisit(lost);
  await registerClientAndHorse(lost, OWNER.clientName, MARE.animalName);
  // Sent before the two devices part, so both start from the same visit.
  await write(lost, 'Prognóstico', 'Reservado');
  await synchronize(lost);
  const stable = await openDevice(browser);
  await signIn(stable, login);
  // The colleague has the visit open before the other device writes its last note, and so works
  // without knowing of it.
  await openVisit(stable);

  await lost.context().setOffline(true);
  // Written offline, so this text exists only on the lost device and in the backup made from it.
  await write(lost, 'S — Anamnese', 'Cólica desde ontem.');
  const backup = await exportBackup(lost);
  await lost.context().close();
  // Another field of the same visit, so both changes can stand side by side.
  await write(stable, 'A — Diagnóstico', 'Cólica espasmódica');
  await synchronize(stable);

  const tablet = await openDevice(browser);
  await signIn(tablet, login);
  await chooseBackup(tablet, backup);
  await unlock(tablet, PASSPHRASE);
  await confirmRestore(tablet);
  // The restore has ended the session, and synchronising needs a signed-in user.
  await signIn(tablet, login);
  await synchronize(tablet);
  await openVisit(tablet);
  // The first text can have come only from the backup, the second only from the colleague through
  // the server. Seeing both shows that neither replaced the whole visit.
  await expect(tablet.getByLabel('S — Anamnese')).toHaveValue('Cólica desde ontem.');
  await expect(tablet.getByLabel('A — Diagnóstico')).toHaveValue('Cólica espasmódica');
});

async function openVisit(page: Page): Promise<void> {
  await press(page, 'Abrir módulo Atendimentos');
  // The row is found by the name of the mare, as the visit's id is not known to the test.
  const row = page.getByRole('row', { name: new RegExp(MARE.animalName) });
  await row.getByRole('button', { name: /^Abrir ficha/ }).click();
  await expect(page.getByLabel('S — Anamnese')).toBeVisible();
}

async function write(page: Page, field: string, text: string): Promise<void> {
  await page.getByLabel(field).fill(text);
  await press(page, 'Salvar');
  // Waits for the message, so that a following export or synchronisation includes what was
  // written.
  await expect(page.getByText('Atendimento salvo.')).toBeVisible();
}
