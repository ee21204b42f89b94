/*
 * Runs visits from draft to closing as their users would, with interruptions, lost networks and
 * several people writing at once. The short tests register a clinic in one page and begin a draft
 * there. The two long ones use openClinic, which returns an office and a phone with separate
 * storage that share one clinic. Data passes between those two when they synchronize, so the order
 * of these calls decides who knows what at each step. The last test writes its records straight
 * into the page's storage instead.
 */
import { type Browser, expect, type Page, test } from '@playwright/test';
import { anEncounter } from '@tests/support/records.ts';
import { openDevice, openWindow, registerClinic, signIn, synchronize } from './clinic-devices.ts';
import { enterNewClinic } from './first-access.ts';
import { waitForKeptFiles } from './kept-files.ts';
import { button, press } from './page-parts.ts';
import { listRows, putRows } from './stored-data.ts';
import { beginVisit, registerClientAndHorse } from './visit-steps.ts';

/**
 * Built in memory, so the upload needs no file on disk; the first test looks for it by this name.
 */
const REPORT = { name: 'laudo.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.7 laudo') };

async function addService(page: Page, name: string, price: string): Promise<void> {
  await press(page, 'Abrir módulo Serviços');
  await press(page, 'Novo serviço');
  const form = page.getByRole('dialog');
  await form.getByLabel('Nome').fill(name);
  await form.getByLabel('Preço de venda (R$)').fill(price);
  // Its visits ask for a return.
  await form.getByLabel('Grade operacional').selectOption('Agendamento');
  await form.getByRole('button', { name: 'Salvar' }).click();
  // Callers go straight on to another module, so the form has to be gone before this returns.
  await expect(form).toBeHidden();
}

/**
 * Works on the visit that is open. The dialog stays after adding, ready for more lines, and has to
 * be closed separately.
 */
async function billService(page: Page, name: string): Promise<void> {
  await press(page, 'Incluir item');
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('button', { name: 'Serviços' }).click();
  await dialog.getByRole('option', { name }).click();
  await dialog.getByRole('button', { name: /^Adicionar / }).click();
  await press(dialog, 'Fechar');
}

// Nothing is saved by hand before the page closes, so whatever comes back was kept while it was
// being entered.
test('a browser that is killed in mid-sentence gives back words, lines and files', async ({
  context,
  page,
}) => {
  await enterNewClinic(page);
  await addService(page, 'Sondagem nasogástrica', '260,00');
  await beginVisit(page);
  // Before a word is written: a draft is in no list.
  await page.reload();
  // No visit is opened again after the reload: the page has to come back to the draft by itself.
  await registerClientAndHorse(page, 'Haras Boa Vista', 'Estrela');
  // Pasted with its blanks, a horse's "  52 bpm" is no 5.
  await page.getByLabel('FC (bpm)').fill('  52 bpm');
  await billService(page, 'Sondagem nasogástrica');
  await page.getByRole('button', { name: /^Anexos/ }).click();
  const files = page.getByRole('dialog');
  await files.locator('input[type=file]').first().setInputFiles(REPORT);
  await expect(files.getByText('laudo.pdf')).toBeVisible();
  // Leaves the dialog without confirming, yet the file must stay with the draft: the new page
  // expects one attachment.
  await files.getByRole('button', { name: 'Cancelar' }).click();
  // Typed key by key and broken off inside a word, with no save and no change of field afterwards.
  await page.getByLabel('S — Anamnese').pressSequentially('Cólica desde ontem, não com');

  // Closing a page this way runs no beforeunload handlers, so the draft cannot depend on a
  // last-minute save. The new page belongs to the same context and therefore sees the same
  // storage.
  await page.close();
  const later = await context.newPage();
  await later.goto('/');
  // Opening the module is enough to get the draft back; there is no row to choose.
  await press(later, 'Abrir módulo Atendimentos');
  await expect(later.getByLabel('S — Anamnese')).toHaveValue('Cólica desde ontem, não com');
  await expect(later.getByLabel('FC (bpm)')).toHaveValue('52');
  await expect(later.getByRole('button', { name: /^Anexos \(1\)/ })).toBeVisible();
  // The cursor goes behind the restored text, so "não com" and "eu." join to "não comeu."
  await later.getByLabel('S — Anamnese').press('End');
  await later.getByLabel('S — Anamnese').pressSequentially('eu.');
  await press(later, 'Salvar');
  await expect(later.getByText('Atendimento salvo.')).toBeVisible();
  await press(later, 'Atendimentos');
  const row = later.getByRole('row', { name: /Estrela/ });
  // The line billed before the page closed is still there, at its price of 260.
  await expect(row).toContainText('R$ 260,00');
  await row.getByRole('button', { name: /^Abrir ficha/ }).click();
  await expect(later.getByLabel('S — Anamnese')).toHaveValue('Cólica desde ontem, não comeu.');
  await expect(later.getByRole('button', { name: /^Anexos \(1\)/ })).toBeVisible();
});

test('ticks among the animals outlast the registration of one more', async ({ page }) => {
  await enterNewClinic(page);
  await beginVisit(page);
  await registerClientAndHorse(page, 'Haras Boa Vista', 'Estrela');
  await press(page, 'Editar animais');
  // This choice is not confirmed yet, so the registration that follows could easily lose it.
  await page.getByRole('checkbox', { name: /^Estrela/ }).uncheck();
  await press(page, 'Cadastrar novo animal');
  await page.getByRole('dialog').getByLabel('Nome').fill('Trovão');
  await press(page, 'Continuar');
  await press(page, 'Continuar para revisão');
  await press(page, 'Salvar animal');
  // The new animal arrives ticked, and the one unticked before must not be ticked again with it.
  await expect(page.getByRole('checkbox', { name: /^Trovão/ })).toBeChecked();
  await expect(page.getByRole('checkbox', { name: /^Estrela/ })).not.toBeChecked();

  // Whoever searches for one more has not confirmed those that are chosen.
  await page.getByRole('dialog').getByRole('searchbox').fill('Estrela');
  await page.keyboard.press('Enter');
  // Works only while the dialog is open: Enter in the search field must not have confirmed the
  // selection and closed it.
  await page.getByRole('checkbox', { name: /^Estrela/ }).check();
});

test('a temperature without its comma leads back to its field, and no visit goes to its batch undated', async ({
  page,
}) => {
  await enterNewClinic(page);
  await beginVisit(page);
  await registerClientAndHorse(page, 'Haras Boa Vista', 'Estrela');
  const temperature = page.getByLabel('Temperatura (°C)');
  // 38,2 without its comma, far above the upper limit of 50, so saving stops at this field.
  await temperature.fill('382');
  await press(page, 'Salvar');
  await expect(temperature).toBeFocused();
  await expect(temperature).toHaveAccessibleDescription(/informe um valor de 0 a 50/);
  await temperature.fill('38,2');
  // With the temperature corrected, the missing date is the one thing left to hold the batch back.
  await page.getByRole('textbox', { name: 'Data e Hora' }).fill('');
  await press(page, 'Enviar lote');
  await press(page, 'Revisar marcação do lote');
  await expect(page.getByText('Informe a data do atendimento.')).toBeVisible();
});

test('a discount is per cent or in reais as it is typed', async ({ page }) => {
  await enterNewClinic(page);
  await beginVisit(page);
  // Both texts go into the same field one after the other, so the second also shows the type
  // changing back from per cent to reais.
  for (const [typed, type] of Object.entries({ '10%': 'percent', 'R$ 50': 'value' })) {
    await page.getByLabel('Valor do desconto global').fill(typed);
    await expect(page.getByLabel('Tipo do desconto global')).toHaveValue(type);
  }
});

/** The office, and a phone that the vet takes along. */
async function openClinic(browser: Browser): Promise<{ office: Page; phone: Page }> {
  const office = await openDevice(browser);
  const login = await registerClinic(office);
  await addService(office, 'Sondagem nasogástrica', '260,00');
  await addProduct(office, 'Flunixin 50 mL', '57,90');
  // Service and product have to leave the office before the phone signs in, or the phone would
  // have nothing to bill.
  await synchronize(office);
  // A context of its own gives the phone its own storage and network state, so it can go offline
  // while the office stays connected.
  const phone = await openWindow(
    await browser.newContext({ viewport: { width: 390, height: 844 }, hasTouch: true }),
  );
  await signIn(phone, login);
  await openVisits(phone);
  return { office, phone };
}

async function addProduct(page: Page, name: string, price: string): Promise<void> {
  await press(page, 'Abrir módulo Produtos');
  await press(page, 'Novo produto');
  await page.getByLabel('DCB / categoria').fill('AINE´s');
  // Labels match on part of their text by default; exact keeps other fields with a similar label
  // out.
  await page.getByLabel('Nome *', { exact: true }).fill(name);
  await page.getByLabel('Preço de venda atual', { exact: true }).fill(price);
  await page.getByLabel('Concentração').fill('50 mg/mL');
  await press(page, 'Salvar');
  await expect(page.getByText('Produto cadastrado com sucesso.')).toBeVisible();
}

/**
 * On the narrow screen the modules are reached through the navigation, which has to be opened
 * first.
 */
async function openVisits(phone: Page): Promise<void> {
  await press(phone, 'Abrir navegação');
  await press(phone, 'Abrir módulo Atendimentos');
}

test('a vet runs a whole visit on a phone without a network, and the office has it afterwards', async ({
  browser,
}) => {
  // Triples the time limit, as two devices have to be set up before the visit begins.
  test.slow();
  const { office, phone } = await openClinic(browser);
  // Has to come before the network goes: afterwards the phone can fetch nothing that it still
  // lacks.
  await waitForKeptFiles(phone);
  await phone.context().setOffline(true);
  await press(phone, 'Novo atendimento');
  await press(phone, 'Iniciar atendimento');
  await registerClientAndHorse(phone, 'Haras Serra do Cipó', 'Trovão');
  await phone.getByLabel('FC (bpm)').fill('52');
  await phone.getByLabel('S — Anamnese').fill('Cólica desde ontem.');
  // Half of the phone is its keyboard: the buttons leave the rest to the text.
  await phone.setViewportSize({ width: 390, height: 450 });
  await expect(button(phone, 'Finalizar')).not.toBeInViewport();
  await phone.setViewportSize({ width: 390, height: 844 });
  // Leads to what is missing, and says so in the steps, though the page ends before that is at its top.
  await press(phone, 'Finalizar');
  await expect(phone.getByRole('button', { name: /^Itens: pendente/ })).toHaveAttribute(
    'aria-current',
    'step',
  );
  // Supplies the missing item, after which the same button leads on to the review.
  await billService(phone, 'Sondagem nasogástrica');
  await press(phone, 'Finalizar');
  await press(phone, 'Revisar finalização');
  await press(phone, 'Confirmar finalização');
  const followUp = phone.getByRole('dialog', { name: 'Agendar próximo retorno' });
  // The title is made from the horse's name, although the horse was registered offline a moment
  // ago.
  await expect(followUp.getByLabel('Título')).toHaveValue('Retorno — Trovão');
  await followUp.getByRole('button', { name: 'Continuar' }).click();
  await followUp.getByRole('button', { name: 'Salvar retorno na Agenda' }).click();
  await expect(phone.getByText('Próximo retorno salvo na Agenda.')).toBeVisible();
  await expect(phone.getByRole('heading', { name: 'Fila clínica' })).toBeVisible();

  await phone.context().setOffline(false);
  // The phone goes first: the office can only fetch what has already been sent.
  await synchronize(phone);
  await synchronize(office);
  await press(office, 'Abrir módulo Atendimentos');
  const row = office.getByRole('row', { name: /Trovão/ });
  await expect(row).toContainText('Finalizado');
  await expect(row).toContainText('R$ 260,00');
  await row.getByRole('button', { name: /^Abrir ficha/ }).click();
  await expect(office.getByLabel('S — Anamnese')).toHaveValue('Cólica desde ontem.');
  await expect(office.getByLabel('FC (bpm)')).toHaveValue('52');
});

// Follows one visit through edits on two devices: separate fields merge, the same field asks, and
// closing on one side holds back unsaved words on the other.
test('notes from the stable and a product from the office meet in one visit, and the product is billed', async ({
  browser,
}) => {
  test.slow();
  const { office, phone } = await openClinic(browser);
  await beginVisit(office);
  await registerClientAndHorse(office, 'Haras Boa Vista', 'Estrela');
  await press(office, 'Salvar');
  await expect(office.getByText('Atendimento salvo.')).toBeVisible();
  await synchronize(office);
  await synchronize(phone);
  await phone.getByText('Estrela', { exact: true }).click();
  // From here on the phone's notes and the office's changes start from the same saved visit
  // without knowing of each other.
  await phone.context().setOffline(true);
  await phone.getByLabel('S — Anamnese').fill('Cólica desde ontem.');
  await phone.getByLabel('A — Diagnóstico').fill('Cólica espasmódica');
  await press(phone, 'Salvar');
  await expect(phone.getByText('Atendimento salvo.')).toBeVisible();

  await press(office, 'Incluir item');
  const catalog = office.getByRole('dialog', { name: 'Adicionar item' });
  await catalog.getByRole('option', { name: 'Flunixin' }).click();
  await press(catalog, 'Ver doses');
  // The doses open in a second dialog; closing it must leave the catalog and its chosen product as
  // they were.
  await press(office.getByRole('dialog', { name: /^Doses/ }), 'Fechar');
  await catalog.getByLabel('Quantidade').click();
  // Typed without clearing the field first. Were the digit added to a 1 already there, the field
  // would read 11 and the bill would be wrong.
  await office.keyboard.type('1');
  await expect(catalog.getByLabel('Quantidade')).toHaveValue('1');
  await catalog.getByRole('button', { name: /^Adicionar / }).click();
  await press(catalog, 'Fechar');
  const anamnesis = office.getByLabel('S — Anamnese');
  // Left unsaved on purpose, in the same field the phone has written in.
  await anamnesis.fill('Não comeu.');
  // Three steps in this order: the office sends its product, the phone sends its notes and fetches
  // the product, and the office fetches the notes.
  await synchronize(office);
  await phone.context().setOffline(false);
  await synchronize(phone);
  await synchronize(office);

  // What others wrote shows beside what is being typed, and never gives way to it unread.
  await expect(office.getByLabel('A — Diagnóstico')).toHaveValue('Cólica espasmódica');
  await expect(anamnesis).toHaveValue('Não comeu.');
  await press(office, 'Salvar');
  // The first attempt to save is held back and shows the other text; once that has been seen, the
  // second one below goes through.
  await expect(anamnesis).toHaveAccessibleDescription('Outra pessoa escreveu aqui: Cólica desde ontem.');
  await anamnesis.fill('Cólica desde ontem. Não comeu.');
  await press(office, 'Salvar');
  await expect(office.getByText('Atendimento salvo.')).toBeVisible();
  await synchronize(office);
  await synchronize(phone);
  await expect(phone.getByLabel('S — Anamnese')).toHaveValue('Cólica desde ontem. Não comeu.');
  await expect(phone.getByText('Flunixin 50 mL')).toBeVisible();

  // Somebody closes the visit while another person writes in it.
  await office.getByLabel('Prognóstico').fill('Favorável');
  await press(phone, 'Finalizar');
  // The product was added in the office; its 57,90 for one unit shows that the line has reached
  // the phone's bill.
  await expect(phone.getByRole('dialog')).toContainText('R$ 57,90');
  await press(phone, 'Revisar finalização');
  await press(phone, 'Confirmar finalização');
  await expect(phone.getByRole('heading', { name: 'Fila clínica' })).toBeVisible();
  await synchronize(phone);
  // Nobody has told the office yet: it asks before it bills the visit once more.
  await press(office, 'Finalizar');
  await expect(office.getByText('Este atendimento foi encerrado enquanto você escrevia.')).toBeVisible();
  await press(office.getByRole('dialog'), 'Cancelar');
  // The closed visit shows what was saved, and the waiting text is not passed off as part of it.
  await expect(office.getByLabel('Prognóstico')).toHaveValue('');
  // A closed visit takes files, and nothing else: what was written goes on waiting.
  await office.getByRole('button', { name: /^Anexos/ }).click();
  await office.getByRole('dialog').locator('input[type=file]').first().setInputFiles(REPORT);
  await press(office, 'Salvar anexos');
  await expect(office.getByText('Adendo de anexo registrado no prontuário.')).toBeVisible();
  await press(office, 'Reabrir');
  await press(office, 'Reabrir atendimento');
  // The text put aside comes back as soon as the visit can be edited again.
  await expect(office.getByLabel('Prognóstico')).toHaveValue('Favorável');

  // So does a number whose field still has the cursor.
  const kilometres = office.getByLabel('Quilometragem do deslocamento');
  await kilometres.fill('12');
  // A second window in the office's own context shares its storage, unlike the phone, so the visit
  // is closed on the same device this time.
  const desk = await openWindow(office.context());
  await press(desk, 'Abrir módulo Atendimentos');
  await desk.getByRole('button', { name: /^Abrir ficha de ATD/ }).click();
  await press(desk, 'Finalizar');
  await press(desk, 'Revisar finalização');
  await press(desk, 'Confirmar finalização');
  // The button is there only if this window has noticed the closing in the other one; no
  // synchronizing is called for in between.
  await press(office, 'Reabrir');
  await press(office, 'Reabrir atendimento');
  await expect(kilometres).toHaveValue('12');
});

test('a visit says who treated the horse also after that veterinarian has left the clinic', async ({
  page,
}) => {
  await enterNewClinic(page);
  const [ana] = await listRows(page, 'users');
  const rui = { id: 'rui', login: 'rui', loginNormalized: 'rui', fullName: 'Rui Braga', isActive: false };
  // The stored user serves as a pattern: fields named in the second object replace its own, the
  // rest stay. With the list holding an inactive user, the visit points to someone who can no
  // longer be chosen for new work.
  await putRows(page, {
    users: [{ ...ana, ...rui }],
    encounters: [{ ...anEncounter({ responsibleUserId: 'rui', status: 'completed' }) }],
  });
  // The rows went in behind the page's back, so it is loaded afresh to read them.
  await page.reload();
  await press(page, 'Abrir módulo Atendimentos');
  await page.getByRole('button', { name: /^Abrir ficha/ }).click();
  // Reads the selected option itself: the inactive user must still be on offer in this visit,
  // marked as such and with the registration number.
  const veterinarian = page.getByLabel('Veterinário responsável').getByRole('option', { selected: true });
  await expect(veterinarian).toHaveText('Rui Braga (inativo) — CRMV-SP 12345');
});
