/*
 * Follows appointments, vaccinations, breeding records, admissions and visits through their whole
 * course in the app. Each test starts with `openClinic`, where a colleague's device sends clients,
 * animals and a vaccine to the server and the page fetches them by synchronizing. Further windows
 * come from the same browser context and share its storage, so they can change or delete a record
 * while another window has it in a form. Much of what is checked concerns what was typed but not
 * saved: it has to survive reloads, closed windows and the changes of others.
 */
import { type Browser, expect, type Locator, type Page, test } from '@playwright/test';
import { aClient, anAnimal, aProduct } from '@tests/support/records.ts';
import { joinClinic, openDevice, openWindow, registerClinic, synchronize } from './clinic-devices.ts';
import { button, choose, offersOf, press } from './page-parts.ts';
import { readPrinted } from './print-windows.ts';
import { beginVisit, registerClientAndHorse } from './visit-steps.ts';

/**
 * The animals are linked to their owner by this id, so the client sent to the server must carry
 * the same one.
 */
const OWNER = { clientId: 'client_haras', clientName: 'Haras Serra do Cipó' };

/** A clinic that looks after one farm and its mares. */
async function openClinic(browser: Browser, address: string | undefined): Promise<Page> {
  const page = await openDevice(browser);
  // The account comes first, as the inner call: the colleague can only sign in with the login that
  // it returns.
  const colleague = await joinClinic(address ?? '', await registerClinic(page));
  const { clientId: id, clientName: name } = OWNER;
  await colleague.push('clients', { ...aClient({ id, name }) });
  // A client without animals, whom a later test chooses by mistake.
  await colleague.push('clients', { ...aClient({ name: 'Lúcia Andrade' }) });
  await colleague.push('animals', { ...anAnimal({ ...OWNER, name: 'Estrela' }) });
  // Lua brings an id of her own, where Estrela takes the one that `anAnimal` gives.
  await colleague.push('animals', { ...anAnimal({ ...OWNER, id: 'animal_lua', name: 'Lua' }) });
  const influenza = aProduct({
    id: 'influenza',
    name: 'Influenza Equina',
    category: 'Vacinas',
    salePrice: 90,
  });
  await colleague.push('products', { ...influenza });
  // Until now the records are only on the server. After this the page has them too, and the tests
  // can pick them in its forms.
  await synchronize(page);
  return page;
}

/**
 * The panel shows whichever appointment is selected in that window, so a test has to open one
 * before it looks here.
 */
function detailsOf(page: Page): Locator {
  return page.getByRole('region', { name: 'Contexto do compromisso selecionado' });
}

test('an hour is mended from its first digit on, and Enter leads to the next fields', async ({
  browser,
  baseURL,
}) => {
  const page = await openClinic(browser, baseURL);
  await page.goto('/#agenda');
  await press(page, 'Novo agendamento');
  const time = page.getByRole('dialog').getByLabel('Horário');
  await time.fill('0830');
  // 0830 stands as 08:30. Delete at the start takes the 0, and the 1 goes in before the 8, which
  // gives 18:30. A field that moved the caret or filled up the hour in between would end with
  // another time.
  for (const key of ['Home', 'Delete', '1', 'Tab']) await time.press(key);
  await expect(time).toHaveValue('18:30');
  await time.focus();
  // Held, it is one key.
  for (const _repeated of [false, true, true]) await page.keyboard.down('Enter');
  // The key has gone down three times and is let go only here, so the browser reports the second
  // and third as repeats. If they counted as well, the focus would have moved on past the place,
  // and the word would land elsewhere.
  await page.keyboard.up('Enter');
  await page.keyboard.type('Haras', { delay: 40 });
  await expect(page.getByRole('dialog').getByLabel('Local')).toHaveValue('Haras');
});

test('two windows change one appointment, and both changes stay', async ({ browser, baseURL }) => {
  const first = await openClinic(browser, baseURL);
  await first.goto('/#agenda');
  await press(first, 'Novo agendamento');
  const form = first.getByRole('dialog', { name: 'Novo agendamento' });
  await form.getByLabel('Título').fill('Retorno da cólica');
  // The client is found although the words are in another order than in "Haras Serra do Cipó" and
  // lack the accent.
  await choose(form.getByLabel('Cliente'), 'cipo haras');
  await form.getByLabel('Horário').fill('0930');
  await press(form, 'Continuar');
  await form.getByRole('checkbox', { name: 'Estrela' }).check();
  // A slip, put right at once.
  await press(form, 'Voltar');
  // Another client is chosen, then the first one again. Estrela was ticked before that and isn't
  // ticked a second time, yet the saved appointment must still have her.
  for (const search of ['lucia', 'cipo haras']) await choose(form.getByLabel('Cliente'), search);
  await press(form, 'Continuar');
  await press(form, 'Salvar agendamento');
  await expect(first.getByText('Agendamento criado.')).toBeVisible();
  const second = await openWindow(first.context());
  await second.goto('/#agenda');

  const windows = [first, second];
  // Both forms are open before either is saved, so the second still holds the old 09:30 when it
  // saves.
  for (const page of windows) {
    await page.getByTitle('Abrir detalhes de Retorno da cólica').first().click();
    await press(detailsOf(page), 'Editar');
  }
  // Typed over the 09:30 that stands there.
  await first.getByRole('dialog').getByLabel('Horário').click();
  // Two digits are enough: they replace the whole 09:30 and are saved as 11:00.
  await first.keyboard.type('11');
  await press(first.getByRole('dialog'), 'Continuar');
  await press(first.getByRole('dialog'), 'Salvar alterações');
  await press(second.getByRole('dialog'), 'Continuar');
  await second.getByRole('dialog').getByLabel('Observações').fill('Levar a sonda.');
  await press(second.getByRole('dialog'), 'Salvar alterações');

  for (const page of windows) {
    await page.getByTitle('Abrir detalhes de Retorno da cólica').first().click();
    // The hour comes from the first window and the note from the second. Had the second saved all
    // that its form showed, 09:30 would be back.
    await expect(detailsOf(page)).toContainText('11:00');
    await expect(detailsOf(page)).toContainText('Estrela');
    await expect(detailsOf(page)).toContainText('Levar a sonda.');
  }
  await press(detailsOf(second), 'Confirmado');
  // The status set in one window reaches the details already open in the other, without a reload.
  await expect(detailsOf(first)).toContainText('Confirmado');

  // In the week that a search begins in, the appointment may not be.
  await press(first, 'Próxima semana');
  // The view has moved on a week, and the search must still find the appointment. The space at the
  // end is part of the check: it must not spoil the match.
  await first.getByRole('searchbox').pressSequentially('cipo haras ');
  await expect(first.getByRole('table').getByText('Retorno da cólica')).toBeVisible();
});

test('a vaccination is registered, printed, removed and brought back', async ({ browser, baseURL }) => {
  const page = await openClinic(browser, baseURL);
  await page.goto('/#vacinas');
  await press(page, 'Registrar vacina');
  const form = page.getByRole('dialog', { name: 'Registrar vacina' });
  const animal = form.getByLabel('Animal');
  const offers = offersOf(animal);
  await animal.fill('cipo estrela');
  // One offer only, found by a word of the owner and the name of the horse. Name and species run
  // together because they are neighbouring elements without a space between them.
  await expect(offers).toHaveText(['EstrelaEquino · Haras Serra do Cipó']);
  // Escape closes the offers and nothing else; the form is still needed below.
  await animal.press('Escape');
  await expect(offers).toHaveCount(0);
  await animal.fill('estrel');
  // Scanners press it at once. It chooses, and doesn't go on to the next step.
  await animal.press('Enter');
  await expect(animal).toHaveValue('Estrela');
  await expect(animal).toHaveAccessibleDescription(OWNER.clientName);
  await form.getByLabel('Vacina').fill('Tétano');
  await form.getByLabel('Data de aplicação').fill('01/02/2019');
  await form.getByLabel('Dose (mL)').fill('1,125');
  const booster = form.getByLabel('Próximo reforço');
  // February 2020 had 29 days, so this date doesn't exist. The form lets it pass to the next step
  // and refuses it only when the record is to be saved.
  await booster.fill('31/02/2020');
  await press(form, 'Continuar');
  const lot = form.getByLabel('Lote');
  // Mistyped on purpose, to be put right after the reload.
  await lot.fill('TL-77');
  await press(form, 'Registrar vacina');
  // Stored without its date, nobody would be reminded of the booster.
  await expect(booster).toHaveAccessibleDescription('Próximo reforço: data inválida.');
  // Tried again with nothing changed. The refusal has to come a second time, with the wrong date
  // left as it was typed.
  await press(form, 'Continuar');
  await press(form, 'Registrar vacina');
  await expect(booster).toHaveValue('31/02/2020');
  await expect(booster).toHaveAccessibleDescription('Próximo reforço: data inválida.');
  await page.reload();
  // The reload brings back the draft together with what is wrong with it.
  await expect(booster).toHaveAccessibleDescription('Próximo reforço: data inválida.');
  await booster.fill('01/02/2020');
  await press(form, 'Continuar');
  await lot.click();
  // No key clears the field first. The click has to leave the old lot ready to be replaced, or the
  // two would be joined into one text.
  await lot.pressSequentially('LT-77');
  await expect(lot).toHaveValue('LT-77');
  await press(form, 'Registrar vacina');
  const row = page.getByRole('table', { name: 'Registros vacinais' }).getByRole('row', { name: /Tétano/ });
  await expect(row).toContainText('Estrela');

  // Nobody has chosen it: it is the one that shows. A colleague's newer one comes in before it.
  await page.reload();
  await expect(row).toBeVisible();
  // In fact a second window of the same browser context, which shares the login and the storage of
  // the first.
  const colleague = await openWindow(page.context());
  await colleague.goto('/#vacinas');
  await press(colleague, 'Registrar vacina');
  await choose(colleague.getByLabel('Animal *'), 'lua');
  await colleague.getByLabel('Vacina *').fill('Raiva');
  await press(colleague, 'Continuar');
  await press(colleague.getByRole('dialog'), 'Registrar vacina');
  // The newer record has to be in this table before the certificate is printed, or the next check
  // would prove nothing.
  await expect(page.getByRole('table', { name: 'Registros vacinais' })).toContainText('Raiva');
  // Printed without choosing a row. The lot LT-77 belongs to the tetanus record, so the one on
  // show must have stayed the same when the newer one came in.
  const certificate = await readPrinted(page, () => press(page, 'Certificado'));
  expect(certificate).toContain('LT-77');
  // With a point, it would certify more than a litre.
  expect(certificate).toContain('1,125 mL');

  await press(page, 'Editar registro');
  const correction = page.getByRole('dialog', { name: 'Editar registro vacinal' });
  await press(correction, 'Continuar');
  const signer = correction.getByLabel('Responsável técnico');
  // The signer is filled in by the form. Waiting for that keeps the name from arriving after the
  // typing has begun.
  await expect(signer).not.toHaveValue('');
  await signer.click();
  await signer.pressSequentially('Bruno Reis');
  await expect(signer).toHaveValue('Bruno Reis');
  await press(correction, 'Salvar alterações');

  await press(page, 'Remover');
  await press(page.getByRole('alertdialog'), 'Remover registro');
  await expect(row).toBeHidden();
  // Undo has to bring the record back to the same table, where its row is found by the same name.
  await press(page, 'Desfazer ação');
  await expect(row).toBeVisible();
});

test("a mare's season goes from its cover to the foal", async ({ browser, baseURL }) => {
  const page = await openClinic(browser, baseURL);
  const form = page.getByRole('dialog');
  await page.goto('/#reproducao');
  await press(page, 'Nova ficha');
  // One word is enough for the form to ask before it is dropped.
  await page.getByLabel('Garanhão', { exact: true }).fill('Outro garanhão');
  await press(page, 'Cancelar');
  await press(page.getByRole('alertdialog'), 'Descartar');
  await expect(page.getByText('Nova Ficha Reprodutiva')).toBeHidden();
  await press(page, 'Nova ficha');
  await choose(page.getByLabel('Égua'), 'estrela');
  await choose(page.getByLabel('Proprietário'), 'haras');
  // Typed over the season that stands there.
  await page.getByLabel('Temporada').click();
  // Nothing is cleared here: the click must leave the old season ready to be replaced by what is
  // typed.
  await page.keyboard.type('2024/2025');
  await page.getByLabel('Abortos prévios').fill('2');
  await page.getByLabel('Data último parto').fill('05/01/2024');
  await press(page, 'Criar ficha');
  // A second tap, where the list or this form was, is meant for no status.
  await page.getByRole('button', { name: 'Anestro' }).click({ force: true });
  await expect(page.getByText('2024/2025', { exact: true }).first()).toBeVisible();
  await expect(page.getByText('2 abortos prévios · último parto em 05/01/2024')).toBeVisible();
  // The tap on another status came right after the save and must have had no effect. The new
  // record is still on the status it began with.
  await expect(page.getByRole('button', { name: 'Vazia', pressed: true })).toBeVisible();

  await press(page, 'Registrar cobertura');
  // The year is wrong on purpose: the cover belongs to 2025 and is corrected further down.
  await form.getByLabel('Data', { exact: true }).fill('10/01/2024');
  await form.getByLabel('Garanhão').fill('Trovão do Cipó');
  await press(form, 'Continuar');
  await press(form, 'Salvar');
  const covers = page.getByRole('table', { name: /^Coberturas/ });
  await expect(covers).toContainText('Trovão do Cipó');
  await press(covers, /^Corrigir 10\/01\/2024/);
  await press(form, 'Continuar');
  await form.getByLabel('Ovulação confirmada').check();
  // From 10/01/2024 to 10/01/2025 it is 366 days, since 2024 was a leap year. No ovulation is that
  // far from its cover, so the save is refused with the number in the message.
  await form.getByLabel('Data da ovulação').fill('10/01/2025');
  await press(form, 'Salvar');
  await expect(form).toContainText('Esta ovulação fica a 366 dias da cobertura');
  // What is wrong stands in the step before.
  await press(form, 'Voltar');
  await form.getByLabel('Data', { exact: true }).fill('10/01/2025');
  await page.reload();
  // The correction comes back after the reload as a correction. Its save has to change the cover
  // that was opened.
  await expect(form.getByLabel('Garanhão')).toHaveValue('Trovão do Cipó');
  await press(form, 'Continuar');
  await press(form, 'Salvar');
  await expect(covers.getByRole('row')).toContainText(['Data', '10/01/2025']);

  await press(page, 'Registrar USG');
  await form.getByLabel('Data do exame').fill('25/01/2025');
  await form.getByLabel('Resultado').selectOption('positivo');
  await press(form, 'Continuar');
  await form.getByLabel('Embrião presente').check();
  await form.getByLabel('Gestação gemelar').check();
  await form.getByLabel('Observações').fill('Reduzir no dia 16.');
  await press(form, 'Salvar');
  await expect(page.getByRole('table', { name: /^Exames/ })).toContainText('Reduzir no dia 16.');
  // A slip of the finger: an empty mare has no birth.
  await press(page, 'Vazia');
  await expect(page.getByRole('button', { name: 'Vazia', pressed: true })).toBeVisible();
  // Pressed again where it is already set. The one undo that follows must still lead back to
  // before the first press, because the birth can then be registered.
  await press(page, 'Vazia');
  await press(page, 'Desfazer ação');
  await press(page, 'Registrar parto');
  await form.getByLabel('Data/Hora do parto').fill('16/12/2025 04:30');
  await press(form, 'Continuar');
  await form.getByLabel('Nome do potro').fill('Relâmpago');
  await press(form, 'Salvar');

  // The days of gestation: from the corrected cover and the ovulation, both on 10/01/2025, to the
  // birth on 16/12/2025. With the first, wrong year it would be far more.
  await expect(page.getByText('340', { exact: true })).toBeVisible();
  await expect(page.getByText(/Relâmpago/)).toBeVisible();
  await press(page, 'Corrigir parto');
  await press(form, 'Continuar');
  // The correction starts from the birth as it was saved, so ticking one box doesn't lose the
  // foal's name.
  await expect(form.getByLabel('Nome do potro')).toHaveValue('Relâmpago');
  await form.getByLabel('Placenta expelida').check();
  await press(form, 'Salvar');
  await expect(page.getByRole('dialog')).toBeHidden();
  await expect(page.getByText('placenta expelida')).toBeVisible();

  await press(page, 'Abrir módulo Clientes');
  await press(page, /^Abrir ficha de Haras/);
  await press(page, 'Editar');
  // The breeding record was made under the old name of the owner. Its row must follow the client
  // to the new one.
  await page.getByLabel('Nome / Razão social').fill('Haras Cipó Velho');
  await press(page, 'Salvar');
  await press(page, 'Abrir módulo Reprodução');
  await expect(page.getByRole('row', { name: /^Estrela/ })).toContainText('Haras Cipó Velho');
});

test('two windows correct one cover, and nobody writes over words that they have not read', async ({
  browser,
  baseURL,
}) => {
  const first = await openClinic(browser, baseURL);
  await first.goto('/#reproducao');
  await press(first, 'Nova ficha');
  await choose(first.getByLabel('Égua'), 'estrela');
  await press(first, 'Criar ficha');
  await press(first, 'Registrar cobertura');
  // Saved with what the form offers by itself. The test only needs a cover that two people can
  // correct.
  await press(first.getByRole('dialog'), 'Continuar');
  await press(first.getByRole('dialog'), 'Salvar');
  const second = await openWindow(first.context());
  await second.goto('/#reproducao');
  await press(second, 'Abrir ficha de Estrela');
  // Both corrections start from the same saved cover, so neither knows of what the other is about
  // to write.
  for (const page of [first, second]) await press(page, /^Corrigir /);
  const [form, other] = [first.getByRole('dialog'), second.getByRole('dialog')];
  await press(other, 'Continuar');
  await other.getByLabel('Observações').fill('Usar peia.');
  await press(other, 'Salvar');
  await expect(other).toBeHidden();

  // Only this window touches the motility, so it is no matter of dispute. The notes are: both
  // write them.
  await form.getByLabel('Motilidade').fill('70');
  await press(form, 'Continuar');
  await form.getByLabel('Observações').fill('Sedar antes.');
  await press(form, 'Salvar');
  // The save stops here and shows the words of the other. The dialog stays open, so that both
  // notes can be brought together.
  await expect(form).toContainText('Outra pessoa escreveu aqui: Usar peia.');
  await form.getByLabel('Observações').fill('Usar peia. Sedar antes.');
  // The same button saves now, since the other's words have been shown.
  await press(form, 'Salvar');
  const covers = second.getByRole('table', { name: /^Coberturas/ });
  // The motility and the joined note appear in the window that saved first, without a reload.
  await expect(covers).toContainText('motilidade 70% · Usar peia. Sedar antes.');
});

test('a half-typed cover and exam come back to their mares, whatever other windows do', async ({
  browser,
  baseURL,
}) => {
  const page = await openClinic(browser, baseURL);
  // Leads to the list of breeding records and opens that of one mare. It needs her record to exist
  // and to be on show in the list.
  const openFicha = async (window: Page, mare: string) => {
    await window.goto('/#reproducao');
    await press(window, `Abrir ficha de ${mare}`);
  };
  await page.goto('/#reproducao');
  for (const mare of ['Estrela', 'Lua']) {
    await press(page, 'Nova ficha');
    await choose(page.getByLabel('Égua'), mare);
    await press(page, 'Criar ficha');
    // Creating a record opens it, so the list has to be called back before the next mare.
    await press(page, '← Lista');
  }
  const other = await openWindow(page.context());
  await openFicha(page, 'Estrela');
  await press(page, 'Registrar cobertura');
  await page.getByRole('dialog').getByLabel('Garanhão').fill('Trovão do Cipó');
  await openFicha(other, 'Lua');
  await press(other, 'Registrar USG');
  // Two forms are open now in two windows, a cover for one mare and an exam for the other. Neither
  // is saved.
  await other.getByRole('dialog').getByLabel('Data do exame').fill('25/01/2026');

  // The ficha is deleted while somebody types into it.
  const third = await openWindow(page.context());
  await openFicha(third, 'Estrela');
  await press(third, 'Excluir');
  await press(third.getByRole('alertdialog'), 'Excluir');
  await expect(button(third, 'Abrir ficha de Estrela')).toBeHidden();
  // The form has lost the record that it belongs to, and must stay open with its mare all the
  // same.
  await expect(page.getByRole('dialog')).toContainText('Estrela');
  await page.close();
  await other.close();

  await third.reload();
  const dialog = third.getByRole('dialog');
  // Two drafts wait, and either may come first. The loop takes them as they come, and each return
  // to the list makes room for the next.
  for (let left = 2; left > 0; left -= 1) {
    await expect(dialog).toBeVisible();
    // This looks only once and doesn't wait, so the dialog has to be visible before. Only the
    // cover has a stallion, which tells the two forms apart; each must name its own mare.
    const isCover = await dialog.getByLabel('Garanhão').isVisible();
    await expect(dialog).toContainText(isCover ? 'Estrela' : 'Lua');
    await press(dialog, 'Continuar');
    await press(dialog, 'Salvar');
    await expect(dialog).toBeHidden();
    await press(third, '← Lista');
  }
  // Her record was deleted, yet it can be opened again: saving the cover has brought it back.
  await openFicha(third, 'Estrela');
  await expect(third.getByRole('table', { name: /^Coberturas/ })).toContainText('Trovão do Cipó');
  await press(third, '← Lista');
  await openFicha(third, 'Lua');
  await expect(third.getByRole('table', { name: /^Exames/ })).toContainText('25/01/2026');

  // An older note of another mare doesn't take the place of the exam that was being typed.
  await third.getByLabel('Recomendações / Observações').fill('Sem folículo.');
  await press(third, '← Lista');
  await openFicha(third, 'Estrela');
  await press(third, 'Registrar USG');
  await dialog.getByLabel('Data do exame').fill('26/01/2026');
  await third.reload();
  await expect(dialog).toContainText('Estrela');
});

test('an appointment and an admission come back as they were begun, and ask only for what was typed', async ({
  browser,
  baseURL,
}) => {
  const page = await openClinic(browser, baseURL);
  const dialog = page.getByRole('dialog');
  await page.goto('/#agenda');
  await press(page, 'Próxima semana');
  await press(page, /^Novo em/);
  // Read from the form, because the day depends on the week in which the test runs.
  const day = await dialog.getByLabel('Data').inputValue();
  // Nothing has been typed, and the day was set by the form itself, so it closes without a
  // question.
  await press(dialog, 'Cancelar');
  await expect(dialog).toBeHidden();
  await press(page, /^Novo em/);
  await dialog.getByLabel('Título').fill('Retorno da cólica');
  await page.reload();
  await expect(dialog.getByLabel('Título')).toHaveValue('Retorno da cólica');
  // Only the title was typed. The draft must keep the day that was preset as well, or the
  // appointment would come back on another one.
  await expect(dialog.getByLabel('Data')).toHaveValue(day);
  await choose(dialog.getByLabel('Cliente'), 'cipo haras');
  await dialog.getByLabel('Horário').fill('0930');
  await press(dialog, 'Continuar');
  await dialog.getByRole('checkbox').first().check();
  // Chosen once more, the client keeps the animals.
  await press(dialog, /1\. Agenda/);
  // The same client as before, so nothing about the animals has changed and the tick has to stay.
  await choose(dialog.getByLabel('Cliente'), 'cipo haras');
  await press(dialog, 'Continuar');
  await expect(dialog.getByRole('checkbox').first()).toBeChecked();
  await press(dialog, 'Salvar agendamento');

  // Deleted in another window before its half-typed note is back.
  const details = page.getByTitle('Abrir detalhes de Retorno da cólica').first();
  await press(page, 'Próxima semana');
  await details.click();
  await press(detailsOf(page), 'Editar');
  // The form has to be open with its note before the other window deletes the appointment.
  await press(dialog, 'Continuar');
  await dialog.getByLabel('Observações').fill('Levar a sonda.');
  const other = await openWindow(page.context());
  await other.goto('/#agenda');
  await press(other, 'Próxima semana');
  await other.getByTitle('Abrir detalhes de Retorno da cólica').first().click();
  await press(detailsOf(other), 'Excluir');
  await press(other.getByRole('alertdialog'), /^(Excluir|Confirmar)/);
  // The deletion is through before the reload below, so the draft comes back to an appointment
  // that no longer exists.
  await expect(other.getByTitle('Abrir detalhes de Retorno da cólica')).toHaveCount(0);
  await page.reload();
  await expect(dialog.getByLabel('Data')).toHaveValue(day);
  await press(dialog, 'Continuar');
  // The draft holds more than the note: saved again, the appointment is back on its old day with
  // the note added.
  await press(dialog, 'Salvar agendamento');
  await press(page, 'Próxima semana');
  await details.click();
  await expect(detailsOf(page)).toContainText('Levar a sonda.');

  await page.goto('/#internacao');
  await press(page, 'Nova internação');
  // The admission follows the same rule: untouched it closes at once, and with a reason typed it
  // asks first. Cancelling that question leads back to the form with its text.
  await press(dialog, 'Cancelar');
  await expect(dialog).toBeHidden();
  await press(page, 'Nova internação');
  await dialog.getByLabel('Motivo da internação').fill('Cólica');
  await press(dialog, 'Cancelar');
  await press(page.getByRole('alertdialog'), 'Cancelar');
  await expect(dialog.getByLabel('Motivo da internação')).toHaveValue('Cólica');
});

test('a vaccination follows its visit and its horse: the corrected day, the new name, the cancellation', async ({
  browser,
  baseURL,
}) => {
  // The longest way of all the tests here, through five modules, so its time limit is tripled.
  test.slow();
  const page = await openClinic(browser, baseURL);
  const dialog = page.getByRole('dialog');
  await beginVisit(page);
  await registerClientAndHorse(page, 'Sítio do Vale', 'Relâmpago');
  // A draught horse.
  await page.getByLabel('Peso Atual (kg)').fill('1.050 kg');
  await page.getByLabel('E.C.C. (1–9)').fill('5/9');
  // The point marks the thousands: "1.050 kg" is read as 1050, not as a little over one kilo. The
  // horse's own page shows it again with the point.
  await expect(page.getByLabel('Peso Atual (kg)')).toHaveValue('1050');
  await press(page, 'Incluir item');
  await dialog.getByRole('option', { name: /Influenza/ }).click();
  await dialog.getByRole('button', { name: /^Adicionar / }).click();
  // The item is already in the visit. This only closes the dialog in which more could be added.
  await press(dialog, 'Cancelar');
  await page.getByLabel('Data e Hora').fill('10/03/2026 14:00');
  await press(page, 'Salvar');
  // The save has stopped to ask for the next vaccination, because a vaccine is among the items.
  // The visit and the vaccination are then saved together.
  await dialog.getByLabel('Próxima vacinação').fill('10/03/2027');
  await press(dialog, 'Salvar atendimento e vacina');
  await expect(page.getByText(/vacina lançada no histórico/)).toBeVisible();
  // Typed as 5/9, kept as the bare score.
  await expect(page.getByLabel('E.C.C. (1–9)')).toHaveValue('5');

  await page.getByLabel('Data e Hora').fill('09/03/2026 14:00');
  await press(page, 'Salvar');
  // The button is free again once the save is done. Leaving earlier could show the vaccination
  // with its old day.
  await expect(page.getByRole('button', { name: 'Salvar', exact: true })).toBeEnabled();
  const row = page.getByRole('table', { name: 'Registros vacinais' }).getByRole('row', { name: /Influenza/ });
  await press(page, 'Abrir módulo Vacinas');
  // Only the visit was corrected, from 10/03 to 09/03. The vaccination made from it has to take
  // over the day.
  await expect(row).toContainText('09/03/2026');
  await row.getByRole('button', { name: /^Editar/ }).click();
  await press(dialog, 'Continuar');
  const origin = dialog.getByLabel('Atendimento de origem');
  await expect(origin).toHaveValue(/^ATD-/);
  // The link to the visit is shown but can't be rewritten by hand.
  await expect(origin).not.toBeEditable();
  await press(dialog, 'Cancelar');

  await press(page, 'Abrir módulo Animais');
  await press(page, 'Abrir ficha de Relâmpago');
  await expect(dialog).toContainText('1.050 kg');
  await press(dialog, 'Editar cadastro');
  await dialog.getByLabel('Nome').fill('Trovoada');
  // The steps can be chosen directly, and the name changed in the first is still saved from the
  // last.
  await press(dialog, '3. Foto e revisão');
  await press(dialog, 'Salvar animal');
  await expect(dialog).toBeHidden();
  await press(page, 'Abrir módulo Vacinas');
  // The search has to know the new name too, not only the row that it finds.
  await page.getByPlaceholder('Vacina, animal ou lote').fill('trovoada');
  await expect(row).toContainText('Trovoada');
  const booklet = await readPrinted(page, () => press(page, 'Carteira do animal'));
  expect(booklet).toContain('Trovoada');
  // The old name must not remain anywhere in the printed booklet, for instance from a copy kept
  // with the vaccination.
  expect(booklet).not.toContain('Relâmpago');

  await press(page, 'Abrir módulo Atendimentos');
  await press(page, /^Abrir ficha/);
  await press(page, 'Cancelar atendimento');
  await press(page.getByRole('alertdialog'), 'Cancelar atendimento');
  await expect(page.getByText('Atendimento cancelado.')).toBeVisible();
  await press(page, 'Abrir módulo Vacinas');
  // Cancelling the visit takes away the vaccination that came from it, the only one this clinic
  // had.
  await expect(page.getByText('Nenhum registro vacinal encontrado')).toBeVisible();
});
