/*
 * Drives the hospital ward in phone-sized windows through two tests. In the first, a test device
 * pushes a visit and its patient, one phone admits the mare and orders her medication, and a
 * second phone works on the same record while the first is offline; the syncs between the steps
 * decide who knows what, so their order matters. The test device finally pulls the bill. In the
 * second, two windows of one browser context compete for a stall. The helpers leave the page where
 * the next step picks it up.
 */
import { type Browser, expect, type Page, test } from '@playwright/test';
import { aClient, anAnimal, anEncounter, aProduct } from '@tests/support/records.ts';
import type { TestDevice } from '../../server/central/test-device.ts';
import { joinClinic, openWindow, PASSWORD, registerClinic, signIn, synchronize } from './clinic-devices.ts';
import { button, choose, press } from './page-parts.ts';
import { readPrinted } from './print-windows.ts';

const MARE = { animalId: 'animal_estrela', animalName: 'Estrela' };
const OWNER = { clientId: 'client_haras', clientName: 'Haras Serra do Cipó' };
const FLUNIXIN = 'Flunixina 50 mg/mL';

const PHONE = { width: 390, height: 844 };

async function openPhone(browser: Browser): Promise<Page> {
  return openWindow(await browser.newContext({ viewport: PHONE, hasTouch: true }));
}

/**
 * Pushes the owner, then the mare that names the owner, then the visit that names both, and last
 * the product. Its price of 48 is what one billed dose has to come to at the end.
 */
async function sendVisit(device: TestDevice): Promise<void> {
  const animal = anAnimal({
    ...OWNER,
    id: MARE.animalId,
    name: MARE.animalName,
    normalizedSearch: 'estrela',
  });
  const visit = anEncounter({
    ...OWNER,
    id: 'visit',
    encounterNumber: 'ATD-2026-00041',
    animalIds: [MARE.animalId],
    animalNames: [MARE.animalName],
  });
  await device.push('clients', { ...aClient({ id: OWNER.clientId, name: OWNER.clientName }) });
  await device.push('animals', { ...animal });
  await device.push('encounters', { ...visit });
  await device.push('products', { ...aProduct({ id: 'flunixin', name: FLUNIXIN, salePrice: 48 }) });
}

async function openHospital(page: Page): Promise<void> {
  await page.goto('/#internacao');
  await expect(page.getByRole('heading', { level: 1, name: 'Internação' })).toBeVisible();
}

/**
 * Opens the admission twice from the same visit: untouched, it has to close on Cancelar without
 * asking; begun, it has to survive a reload.
 */
async function admitFromVisit(page: Page): Promise<void> {
  await page.goto('/#atendimentos');
  await press(page, 'Internar paciente de ATD-2026-00041');
  const dialog = page.getByRole('dialog', { name: 'Nova internação' });
  await expect(dialog).toContainText('Atendimento vinculado: ATD-2026-00041');
  // Nothing is typed yet.
  await press(dialog, 'Cancelar');
  await expect(dialog).toBeHidden();
  await page.goto('/#atendimentos');
  await press(page, 'Internar paciente de ATD-2026-00041');
  await dialog.getByLabel('Motivo da internação').fill('Cólica');
  // Nobody presses the button again after this: the dialog has to reopen by itself, still linked
  // to the visit.
  await page.reload();
  await expect(dialog).toContainText('Atendimento vinculado: ATD-2026-00041');
  await dialog.getByLabel('Veterinário responsável').fill('Rui Braga');
  const until = dialog.getByLabel('Previsão de alta');
  // The field holds date and time with a space between. Of 04/01/2090 10:30, say, 10:30 is kept:
  // the digits 05012090 typed below have to replace the date alone and leave the time behind it.
  const [, time] = (await until.inputValue()).split(' ');
  // A finger meets the end of it, where the time is.
  await until.click();
  await page.keyboard.type('05012090');
  await dialog.getByRole('button', { name: 'Admitir' }).focus();
  await expect(until).toHaveValue(`05/01/2090 ${time}`);
  await dialog.getByRole('button', { name: 'Admitir' }).click();
  await expect(page.getByText('Internação registrada no atendimento ATD-2026-00041.')).toBeVisible();
}

async function prescribe(page: Page): Promise<void> {
  await page.getByLabel('Tipo', { exact: true }).selectOption('medication');
  await page.getByLabel('Medicamento / item (catálogo)').fill('flunix');
  await press(page, new RegExp(FLUNIXIN));
  const quantity = page.getByLabel(/^Quantidade/);
  await quantity.click();
  // Typed rather than filled, since fill would clear the field first and hide a proposed value
  // that the digit merely joins.
  await page.keyboard.type('1');
  const dose = page.getByLabel('Dose', { exact: true });
  // A dose that speaks of two bottles must not change the quantity already typed; at 2 the bill
  // would come to 96 instead of 48.
  await dose.fill('2 frascos');
  await expect(quantity).toHaveValue('1');
  await dose.fill('1,1 mg/kg');
  await press(page, 'Registrar tarefa');
  const complete = page.getByRole('button', { name: /^Concluir: Flunixina/ });
  await expect(complete.first()).toBeVisible();
  // A glove taps twice, a keyboard's Enter bounces. By then the form offers a check of the vital signs, which nobody ordered.
  await button(page, 'Registrar tarefa').click({ force: true });
  await button(page, 'Registrar tarefa').press('Enter');
  // A finger that means to cancel the order must not tick off its dose, however the phone is held.
  for (const size of [{ width: PHONE.height, height: PHONE.width }, PHONE]) {
    await page.setViewportSize(size);
    const cancelled = await button(page, `Cancelar ${FLUNIXIN}`).boundingBox();
    const completed = await complete.last().boundingBox();
    // The gap runs from the right edge of the cancel button to the left edge of the last dose's: a
    // button at 20 that is 100 wide ends at 120, so the other must begin beyond 160. Without a box
    // the result is NaN, which fails as well.
    expect(Number(completed?.x) - Number(cancelled?.x) - Number(cancelled?.width)).toBeGreaterThan(40);
  }
  await expect(page.getByRole('button', { name: /^Preencher sinais/ })).toHaveCount(0);
}

/** Where the patient was tapped, a dose lies once its record is open. */
async function openWithTwoTaps(page: Page): Promise<void> {
  // Nothing is expected here of the dose itself. Were it ticked off by the second tap, the total
  // of one dose that the test asks for at the end would not hold.
  await press(page, 'Voltar ao mural');
  await press(page, /^Estrela/);
  await page
    .getByRole('button', { name: /^Concluir: Flunixina/ })
    .first()
    .click({ force: true });
}

/** A low window does for a long board. */
async function openFromFarDown(page: Page): Promise<void> {
  await page.setViewportSize({ ...PHONE, height: 300 });
  await button(page, /^Estrela/).evaluate((row) => row.scrollIntoView());
  await press(page, /^Estrela/);
  await expect(page.getByRole('heading', { name: /^Estrela/ })).toBeVisible();
  // From its top: whose doses these are has to be in sight.
  expect(await page.locator('#erp-main-content').evaluate(({ scrollTop }) => scrollTop)).toBe(0);
  await page.setViewportSize(PHONE);
}

async function leaveEditForAnotherPatient(page: Page): Promise<void> {
  await press(page, `Editar ${FLUNIXIN}`);
  const dose = page.getByLabel('Dose', { exact: true });
  await dose.click();
  // Typing replaces the number and keeps the unit: 1,1 mg/kg becomes 0,5 mg/kg once Tab leaves the
  // field.
  await page.keyboard.type('0,5');
  await page.keyboard.press('Tab');
  await expect(dose).toHaveValue('0,5 mg/kg');
  await page.getByLabel('Instruções').fill('Bem devagar');
  // Meant for the edit, it would tick off a dose that nobody has given.
  await page
    .getByRole('button', { name: /^Concluir: Flunixina/ })
    .last()
    .click();
  await expect(page.getByText(/^Esta ordem tem uma alteração não salva\./)).toBeVisible();
  await expect(dose).toHaveValue('0,5 mg/kg');
  await press(page, 'Voltar ao mural');
  await press(page, /^Estrela/);
  await expect(page.getByLabel('Instruções')).toHaveValue('Bem devagar');
  await page.reload();
  await expect(page.getByLabel('Instruções')).toHaveValue('Bem devagar');
  // Dose and quantity are made to disagree, and the focus stays in the dose, so that the press on
  // the cancel button is also what leaves the field.
  await dose.fill('1 UN');
  await page.getByLabel(/^Quantidade/).fill('3');
  await dose.click();
  await page.keyboard.type('2');
  // As the field is left, the quantity is warned of: with both in sight, the button would move away under the press.
  await page.setViewportSize({ ...PHONE, height: 1600 });
  // Four pixels below the top edge, even a small shift downwards would take the button from under
  // the press. The window keeps its height of 1600 from here on.
  await page.getByRole('button', { name: 'Cancelar edição' }).click({ position: { x: 20, y: 4 } });
  await expect(page.getByRole('heading', { name: 'Adicionar tarefa terapêutica' })).toBeVisible();
}

async function completeDose(page: Page): Promise<void> {
  await press(page, /^Concluir: Flunixina/);
  await expect(page.getByText(/^Tarefa concluída com trilha local\./)).toBeVisible();
}

test('two phones look after one mare, one of them without a network, and its visit bills each dose once', async ({
  browser,
  baseURL,
}) => {
  // Two devices that take turns, each with its syncs.
  test.slow();
  const stable = await openPhone(browser);
  const login = await registerClinic(stable);
  const office = await joinClinic(baseURL ?? '', login);
  await sendVisit(office);
  await synchronize(stable);
  await admitFromVisit(stable);
  await press(stable, /^Estrela/);
  await synchronize(stable);
  await prescribe(stable);
  await openWithTwoTaps(stable);
  await synchronize(stable);
  const night = await openPhone(browser);
  await signIn(night, login);
  await openHospital(night);
  await openFromFarDown(night);
  await leaveEditForAnotherPatient(night);

  // From here until it is back online, this phone can neither send what it does nor hear of the
  // other's work.
  await stable.context().setOffline(true);
  await press(stable, 'Registrar tarefa');
  await press(stable, /^Preencher sinais/);
  // Who is there, not the vet in charge.
  await expect(stable.getByLabel('Registrado por')).toHaveValue('Ana Prado');
  await stable.getByLabel('Temperatura °C').fill('38,4');
  // Called to another patient meanwhile, and the phone dies.
  await press(stable, 'Voltar ao mural');
  await press(stable, /^Estrela/);
  // Still offline, the app has to start from what the device holds, with the vital signs form open
  // and 38,4 in it.
  await stable.reload();
  await press(stable, 'Salvar sinais e concluir tarefa');
  await expect(stable.getByText('Sinais vitais registrados e tarefa concluída.')).toBeVisible();
  await completeDose(stable);
  await night.getByLabel('Evolução clínica / passagem de plantão').fill('Comeu o feno.');
  await press(night, 'Adicionar evolução');
  await synchronize(night);
  // This phone hasn't heard of the dose completed offline on the other, so both complete one. The
  // sync after it puts this completion on the server first.
  await completeDose(night);
  await synchronize(night);
  await stable.context().setOffline(false);
  // The phone that was offline sends its changes and receives the other's; the other can fetch
  // them only afterwards, so its sync has to come second.
  await synchronize(stable);
  await synchronize(night);

  for (const phone of [stable, night]) {
    await expect(phone.getByText('Total acumulado: R$ 48,00')).toBeVisible();
    await expect(phone.getByText(/^Flunixina.* Confira se foi feita duas vezes/)).toBeVisible();
  }
  const report = await readPrinted(stable, () => press(stable, 'Imprimir relatório'));
  expect(report).toContain('38.4');
  expect(report).toMatch(/Flunixina.*\s*Concluída/);
  expect(report).toContain('Comeu o feno.');
  // Ids are counted rather than entries, because one item may be pulled in several revisions; the
  // last entry is the one compared.
  const bill = (await office.pullAll()).filter(({ aggregateType }) => aggregateType === 'encounterItems');
  expect(new Set(bill.map(({ record }) => record['id'])).size).toBe(1);
  expect(bill.at(-1)?.record).toMatchObject({ encounterId: 'visit', quantity: 1, totalPrice: 48 });

  // Leaves tasks open, so that the discharge has something to clear from the next 24 hours.
  await press(stable, 'Registrar tarefa');
  await expect(stable.getByRole('button', { name: /^Preencher sinais/ })).toHaveCount(2);
  await stable.getByLabel('Resumo de alta').fill('Alta clínica.');
  await press(stable, 'Registrar alta');
  await stable.getByRole('dialog').getByLabel('Senha').fill(PASSWORD);
  await stable.keyboard.press('Enter');
  await expect(stable.getByText(/^Alta registrada; baia marcada para higienização\./)).toBeVisible();
  await expect(stable.getByText('Nenhuma tarefa pendente nas próximas 24 horas.')).toBeVisible();
  await synchronize(stable);
  await synchronize(night);
  await press(night, 'Voltar ao mural');
  await expect(night.getByRole('button', { name: /^Estrela/ })).toContainText('Alta');
});

test('a stall that was taken while an admission was typed is asked for again', async ({
  browser,
  baseURL,
}) => {
  const desk = await openPhone(browser);
  const office = await joinClinic(baseURL ?? '', await registerClinic(desk));
  for (const name of ['Estrela', 'Relâmpago']) {
    const id = `animal_${name}`;
    await office.push('animals', {
      ...anAnimal({ ...OWNER, id, name, normalizedSearch: name.toLowerCase() }),
    });
  }
  await synchronize(desk);
  // The second window shares the context and with it the storage and session, so the test needs
  // neither a sign-in nor a sync between the two.
  const ward = await openWindow(desk.context());
  // Leaves the stall as proposed and returns the dialog, since one caller expects it to close and
  // the other to stay with an alert.
  const admit = async (page: Page, name: string) => {
    const dialog = page.getByRole('dialog', { name: 'Nova internação' });
    await choose(dialog.getByLabel('Animal'), name);
    await dialog.getByLabel('Veterinário responsável').fill('Ana Prado');
    await dialog.getByLabel('Motivo da internação').fill('Cólica');
    await press(dialog, 'Admitir');
    return dialog;
  };
  // Both dialogs open before either is sent; opened later, the second could propose a stall that
  // is still free.
  for (const page of [desk, ward]) {
    await openHospital(page);
    await press(page, 'Nova internação');
  }
  await expect(await admit(ward, 'Estrela')).toBeHidden();
  const dialog = await admit(desk, 'Relâmpago');
  await expect(dialog.getByRole('alert').first()).toContainText('acabou de ser ocupada');
  // Two horses that are used to each other.
  await dialog.getByLabel('Baia/leito').selectOption('Baia H-01 (ocupada)');
  await press(dialog, 'Admitir');
  await expect(desk.getByRole('button', { name: /^Relâmpago Baia H-01/ })).toBeVisible();

  // Whoever comes back from a patient has to see that the board shows only some.
  await press(desk, 'Mais filtros');
  await desk.getByLabel('Prioridade').selectOption('Atenção');
  await press(desk, /^Relâmpago/);
  await press(desk, 'Voltar ao mural');
  await expect(desk.getByLabel('Prioridade')).toHaveValue('attention');

  // Two notes are half typed as the phone dies: it comes back with the patient of the later one.
  const note = desk.getByLabel('Evolução clínica / passagem de plantão');
  await press(desk, /^Relâmpago/);
  await note.fill('Comeu o feno.');
  await press(desk, 'Voltar ao mural');
  await press(desk, /^Estrela/);
  await note.fill('Sem dor.');
  await desk.reload();
  await expect(note).toHaveValue('Sem dor.');
});
