/*
 * Checks the client registry as people use it: by keyboard, by mouse, in several windows and on a
 * small touch screen. The hook opens a new clinic at the client list before each test, so a test
 * finds only the clients that it registers itself. A save through `register` ends on the client's
 * own protected view, and `backToList` has to follow before the next one is registered or `open`
 * can find a row. Pages of one browser context share what the app stores, which is how the tests
 * let two windows meet over the same client or the same half-typed form.
 */
import { readFileSync } from 'node:fs';
import { expect, type Locator, type Page, test } from '@playwright/test';
import { enterNewClinic } from './first-access.ts';
import { button, toast } from './page-parts.ts';

// The route has to stand before the app is opened, or an early lookup could go out to the real
// service.
test.beforeEach(async ({ page, baseURL }) => {
  // The public register of postal codes, answered by the test server's stand-in.
  await page.route('https://viacep.com.br/**', async (route) => {
    // The path stays and the host changes, so that the test server sees the path the app asked
    // for. The page still takes the answer as coming from the public address.
    const { pathname } = new URL(route.request().url());
    await route.fulfill({ response: await route.fetch({ url: `${baseURL}${pathname}` }) });
  });
  await enterNewClinic(page, '/#clientes');
});

/**
 * Locators are looked up anew at each use, so one made from this stays good after the list has
 * been redrawn.
 */
function list(page: Page): Locator {
  return page.getByRole('table', { name: 'Clientes' });
}

/** The way of somebody without a mouse. */
async function tabTo(page: Page, target: Locator): Promise<void> {
  // The focus is compared inside the browser, before the first Tab: a target that has it already
  // gets no key. A target that Tab can't reach keeps this going until the test runs out of time,
  // which is the failure wanted here.
  while (!(await target.evaluate((element) => element === document.activeElement))) {
    await page.keyboard.press('Tab');
  }
}

interface Entry {
  name: string;
  document?: string;
  phone?: string;
  city?: string;
}

/**
 * Fields left out are filled with an empty text. The wait at the end matters: the protected view
 * shows that the save is through, and whoever calls this may leave the page at once.
 */
async function register(page: Page, { name, document = '', phone = '', city = '' }: Entry): Promise<void> {
  await button(page, 'Novo cliente').first().click();
  await page.getByLabel('Nome / Razão social').fill(name);
  await page.getByLabel('CPF').fill(document);
  await page.getByLabel('Telefone / WhatsApp').fill(phone);
  await page.getByLabel('Cidade').fill(city);
  await button(page, 'Salvar').click();
  await expect(page.getByText('Visualização protegida.')).toBeVisible();
}

/**
 * A form with unsaved changes asks before it leaves, so this serves only where nothing is left to
 * save.
 */
async function backToList(page: Page): Promise<void> {
  await button(page, 'Voltar lista').click();
  await expect(list(page)).toBeVisible();
}

async function open(page: Page, name: string): Promise<void> {
  await button(page, `Abrir ficha de ${name}`).click();
  await expect(page.getByRole('heading', { level: 3, name })).toBeVisible();
}

// The tab stops are counted here, not searched for. A field added to the form or moved within it
// sends the later words to the wrong places.
test('a client is registered, found again and opened by keyboard alone', async ({ page }) => {
  const { keyboard } = page;
  await button(page, 'Novo cliente').first().press('Enter');
  await expect(page.getByLabel('Nome / Razão social')).toBeFocused();
  await keyboard.type('Ana Paula Teles');
  await keyboard.press('Tab');
  // The fourth digit is wrong on purpose: 529.082.247-25 in place of 529.982.247-25. The check
  // digits no longer fit, and the save further down has to be refused.
  await keyboard.type('52908224725');
  for (let field = 0; field < 3; field += 1) await keyboard.press('Tab');
  await keyboard.type('31997314420');
  await keyboard.press('Tab');
  await keyboard.press('Tab');
  await keyboard.press('Space');
  await keyboard.press('Tab');
  await keyboard.type('01310100');
  // The address has to be there before Enter asks for the save, since its answer comes at its own
  // time.
  await expect(page.getByText('Endereço preenchido pelo CEP.')).toBeVisible();
  await expect(page.getByLabel('Logradouro')).toHaveValue('Avenida Paulista');
  await expect(page.getByLabel('UF')).toHaveValue('SP');
  await keyboard.press('Enter');
  // A wrong digit leads back to its field, and is mended where it stands.
  await expect(page.getByLabel('CPF')).toBeFocused();
  await expect(page.getByLabel('CPF')).toHaveAccessibleDescription('CPF inválido — confira os dígitos.');
  // The field shows 529.082.247-25. Four steps from its start pass "529." and stop before the
  // wrong 0. The 9 typed there makes twelve digits, and Delete then takes the 0 away.
  await keyboard.press('Home');
  for (let place = 0; place < 4; place += 1) await keyboard.press('ArrowRight');
  // For a moment it is one digit too many, as a company has.
  await keyboard.type('9');
  // With twelve digits the label turns from CPF to CNPJ. The focus must stay through that change,
  // or the Delete that follows would go nowhere.
  await expect(page.getByLabel('CNPJ')).toBeFocused();
  await keyboard.press('Delete');
  await expect(page.getByLabel('CPF')).toHaveValue('529.982.247-25');
  await keyboard.press('Enter');
  await expect(toast(page, 'Cliente cadastrado.')).toBeVisible();

  await button(page, 'Voltar').press('Enter');
  const row = list(page).getByRole('row').filter({ hasText: '529.982.247-25' });
  // The way back leads to the row of the client just left. The Enter below is sent to whatever has
  // the focus, so it opens the client only because of this.
  await expect(row).toBeFocused();
  await expect(row).toContainText('(31) 99731-4420');
  await keyboard.press('Enter');
  await expect(page.getByRole('heading', { name: 'Ana Paula Teles' })).toBeVisible();
});

test('one person registers a client with two horses by keyboard alone', async ({ page }) => {
  const { keyboard } = page;
  await tabTo(page, button(page, 'Novo cliente').first());
  await keyboard.press('Enter');
  // Typed right after Enter, without a look at the focus: the form has to put it on the name by
  // itself. The name alone is enough for a save.
  await keyboard.type('Haras Serra do Cipó');
  await keyboard.press('Enter');
  await expect(toast(page, 'Cliente cadastrado.')).toBeVisible();

  await tabTo(page, button(page, 'Abrir módulo Animais'));
  await keyboard.press('Enter');
  // Reached by Tab only once. From then on each round has to end with the focus on this button,
  // because the next one starts with a bare Enter.
  await tabTo(page, button(page, 'Novo animal').first());
  const animals = page.getByRole('table', { name: 'Animais' }).getByRole('row');
  for (const [name, chip] of [
    ['Estrela', '963027844797366'],
    ['Trovão da Serra', '963027844797367'],
  ] as const) {
    await keyboard.press('Enter');
    await expect(page.getByRole('dialog').getByLabel('Nome')).toBeFocused();
    await keyboard.type(name);
    await keyboard.press('Tab');
    // Only the beginning of the owner's name is typed, and Tab leaves the field. The row below
    // must still show the whole "Haras Serra do Cipó", so leaving the field has to settle on the
    // client that fits.
    await keyboard.type('Haras');
    await tabTo(page, page.getByLabel('Nascimento'));
    await keyboard.type('10032019');
    // Enter works in three stages: from the birth date to the microchip, from there to the save
    // button, and only then does it save. The focus is checked between them, so that no key
    // arrives before its stage.
    await keyboard.press('Enter');
    await expect(page.getByLabel('Microchip')).toBeFocused();
    await keyboard.type(chip);
    await keyboard.press('Enter');
    await expect(button(page, 'Salvar animal')).toBeFocused();
    await keyboard.press('Enter');
    // The birth date went in as the bare digits 10032019 and has to come out as 10/03/2019, after
    // the owner in the same row.
    await expect(animals.filter({ hasText: name })).toContainText(/Haras Serra do Cipó.*10\/03\/2019/);
    await expect(animals.filter({ hasText: name })).toContainText(`Chip: ${chip}`);
    // Ready for the next one.
    await expect(button(page, 'Novo animal').first()).toBeFocused();
  }
});

test('a new clinic is told where to register what a form asks for', async ({ page }) => {
  await button(page, 'Abrir módulo Animais').click();
  await button(page, 'Novo animal').first().click();
  // Any open dialog answers to this locator. The first use finds the animal form, and after the
  // change of module the same variable finds the vaccination form.
  const form = page.getByRole('dialog');
  await form.getByLabel('Proprietário').click();
  await expect(page.getByText('Cadastre em Clínico › Clientes.')).toBeVisible();
  // The first dialog has to be gone before the module behind it can be changed.
  await button(form, 'Cancelar').click();

  await button(page, 'Abrir módulo Vacinas').click();
  await button(page, 'Registrar vacina').first().click();
  await form.getByLabel('Animal').click();
  await expect(page.getByText('Cadastre em Clínico › Animais.')).toBeVisible();
});

test('the search finds names without accents, cities, and numbers with their punctuation', async ({
  page,
}) => {
  // Each client has something that the other lacks: a document and Itabirito here, a phone and
  // Nova Lima there. A search that finds one must therefore leave out the other.
  await register(page, { name: 'João Antônio Reis', document: '529.982.247-25', city: 'Itabirito' });
  await backToList(page);
  await register(page, { name: 'Beatriz Camargo', phone: '(31) 98405-6612', city: 'Nova Lima' });
  await backToList(page);
  const search = page.getByLabel('Buscar cliente por nome, documento, telefone ou cidade');
  for (const [text, name] of [
    ['joao antonio', 'João Antônio Reis'],
    ['529.982', 'João Antônio Reis'],
    ['nova lima', 'Beatriz Camargo'],
    ['98405-66', 'Beatriz Camargo'],
  ] as const) {
    // Filling replaces the former search, so the rounds don't add up.
    await search.fill(text);
    const found = list(page).getByRole('button', { name: /^Abrir ficha/ });
    // The list follows a moment after what is typed.
    await expect(found).toHaveCount(1);
    // The count alone proves little. When "nova lima" follows "529.982", one row is there already,
    // that of João, until the list catches up. This waits for the right name.
    await expect(found).toHaveAccessibleName(`Abrir ficha de ${name}`);
  }
  await search.fill('ninguém');
  await expect(page.getByRole('heading', { name: 'Nenhum cliente encontrado' })).toBeVisible();
});

test('an edit keeps what was corrected by hand, and asks before it loses anything', async ({ page }) => {
  await register(page, { name: 'Haras Serra do Cipó' });
  await button(page, 'Editar').click();
  // The edit begins at the first field. Waiting for that also makes sure that the fields can be
  // written to.
  await expect(page.getByLabel('Tipo')).toBeFocused();
  await page.getByLabel('CEP').fill('13087-000');
  // The looked-up street has to arrive before it is corrected, or the answer would come later and
  // write over the correction.
  await expect(page.getByLabel('Logradouro')).toHaveValue('Rua dos Haras');
  await page.getByLabel('Logradouro').fill('Rua dos Haras, portão azul');
  // The form that comes back doesn't ask for the address again.
  await page.reload();
  await expect(toast(page, 'Continue de onde parou')).toBeVisible();
  // The old amount is selected first, so the typed one replaces it and isn't added to its digits.
  await page.getByLabel('Limite de crédito (R$)').selectText();
  await page.keyboard.type('1500');
  await button(page, 'Salvar').click();
  await expect(toast(page, 'Cliente atualizado.')).toBeVisible();

  await button(page, 'Editar').click();
  await page.getByLabel('Notas internas').fill('Avisar antes de chegar.');
  // The correction has been through a reload and a save by now. A second lookup of the same postal
  // code would have put the plain "Rua dos Haras" back.
  await expect(page.getByLabel('Logradouro')).toHaveValue('Rua dos Haras, portão azul');
  await expect(page.getByLabel('Limite de crédito (R$)')).toHaveValue('1500');
  // The question is asked twice. Cancelling it must leave the note in the form; agreeing must drop
  // the note for good, so that the client reopened below has none and no draft brings it back.
  await button(page, 'Voltar lista').click();
  const question = page.getByRole('alertdialog', { name: 'Voltar para a lista?' });
  await button(question, 'Cancelar').click();
  await expect(page.getByLabel('Notas internas')).toHaveValue('Avisar antes de chegar.');
  await button(page, 'Voltar lista').click();
  await button(question, 'Voltar sem salvar').click();
  await open(page, 'Haras Serra do Cipó');
  await expect(page.getByLabel('Notas internas')).toHaveValue('');
});

test('what another window saves appears at once, but not in a form being filled in, whose save keeps it', async ({
  page,
  context,
}) => {
  await register(page, { name: 'Otávio Rezende', city: 'Pedro Leopoldo' });
  await button(page, 'Editar').click();
  // Left unsaved on purpose. The other window now changes the same client while this form is open.
  await page.getByLabel('Notas internas').fill('Paga sempre no dia 5.');

  const other = await context.newPage();
  await other.goto('/#clientes');
  await open(other, 'Otávio Rezende');
  await button(other, 'Editar').click();
  await other.getByLabel('Cidade').fill('Sete Lagoas');
  await button(other, 'Salvar').click();
  await expect(toast(other, 'Cliente atualizado.')).toBeVisible();
  await backToList(other);
  // A second change from the other window, to a client that this form has nothing to do with. It
  // is looked for at the end, in a list that was never reloaded.
  await register(other, { name: 'Vera Sampaio' });

  // The open form must show none of what was saved elsewhere, neither in the field being typed in
  // nor in the one left alone.
  await expect(page.getByLabel('Notas internas')).toHaveValue('Paga sempre no dia 5.');
  await expect(page.getByLabel('Cidade')).toHaveValue('Pedro Leopoldo');
  await button(page, 'Salvar').click();
  // The save joins the two by field. The city wasn't touched here, so Sete Lagoas from the other
  // window stays; the note was, so it is written. Saving the whole form as it stood would have
  // brought Pedro Leopoldo back.
  await expect(page.getByLabel('Cidade')).toHaveValue('Sete Lagoas');
  await expect(page.getByLabel('Notas internas')).toHaveValue('Paga sempre no dia 5.');
  await backToList(page);
  await expect(list(page).getByText('Vera Sampaio')).toBeVisible();
});

test('a phone is mended digit by digit, and shows the number that is saved', async ({ page }) => {
  await register(page, { name: 'Tereza Furtado', phone: '(35) 99843-1122' });
  await button(page, 'Editar').click();
  const phone = page.getByLabel('Telefone / WhatsApp');
  // Puts the caret before the given ending, one step for each of its characters, the hyphen
  // included. In (35) 99843-1122, "843-1122" means eight steps back from the end, to between the
  // second 9 and the 8.
  const goBefore = async (rest: string) => {
    await phone.press('End');
    for (const _digit of rest) await phone.press('ArrowLeft');
  };
  // The right digit before the wrong one is deleted: the last one was pushed out.
  await goBefore('843-1122');
  // Typed key by key at the caret, where `fill` would replace the whole number. The 5 goes in
  // before the 8, which Delete then removes: 99843 becomes 99543.
  await phone.pressSequentially('5');
  await phone.press('Delete');
  await expect(phone).toHaveValue('(35) 99543-1122');
  // The digit beyond the hyphen, not the hyphen alone.
  await goBefore('1122');
  // The caret stands right after the hyphen, so Backspace has to reach over it to the 3. With the
  // 5 in its place, 99543 becomes 99545.
  await phone.press('Backspace');
  await phone.pressSequentially('5');
  await expect(phone).toHaveValue('(35) 99545-1122');
  // One too many is saved without its last.
  await goBefore('1122');
  await phone.pressSequentially('5');
  await expect(phone).toHaveValue('(35) 99545-51122');
  await phone.press('Enter');
  await expect(page.getByText('Cliente atualizado.')).toBeVisible();
  // The twelfth digit is dropped by the save, and the field must show what was stored, not what
  // was typed: 99545-51122 turns into 99545-5112.
  await expect(phone).toHaveValue('(35) 99545-5112');
});

test('two entries of one client become one', async ({ page }) => {
  // The phone is only on this entry and the document only on the next, so it can be seen
  // afterwards whether the surviving one has taken over what it lacked.
  await register(page, { name: 'Marcelo Antunes', phone: '31988772406' });
  await backToList(page);
  await register(page, { name: 'Marcelo Antunes Ribeiro', document: '52998224725' });
  await backToList(page);
  await open(page, 'Marcelo Antunes');
  await button(page, 'Unificar').click();
  const dialog = page.getByRole('dialog', { name: 'Unificar cadastros duplicados' });
  await dialog.getByRole('button', { name: /^Marcelo Antunes Ribeiro/ }).click();
  // The merge was begun from "Marcelo Antunes", which would be the one to stay. Turned round, the
  // chosen duplicate stays, and its name is the one opened at the end.
  await button(dialog, 'Inverter (manter o outro)').click();
  // Whoever still searches has not confirmed anything.
  await dialog.getByLabel('Buscar cadastro duplicado').press('Enter');
  await expect(dialog).toBeVisible();
  await button(dialog, 'Unificar cadastros').click();
  await expect(toast(page, 'Cadastros unificados.')).toBeVisible();
  await expect(list(page).getByRole('button', { name: /^Abrir ficha/ })).toHaveCount(1);
  await open(page, 'Marcelo Antunes Ribeiro');
  await expect(page.getByLabel('Telefone / WhatsApp')).toHaveValue('(31) 98877-2406');
});

test('a deletion can be undone; a client with animals stays', async ({ page }) => {
  await register(page, { name: 'Rodrigo Meirelles' });
  await button(page, 'Excluir').click();
  await button(page.getByRole('alertdialog'), 'Excluir cliente').click();
  await expect(toast(page, 'Cliente excluído.')).toBeVisible();
  await expect(page.getByRole('heading', { name: 'Nenhum cliente cadastrado' })).toBeVisible();
  // The deleted client comes back from the same page, without a reload.
  await button(page, 'Desfazer ação').click();
  await expect(list(page).getByText('Rodrigo Meirelles')).toBeVisible();

  const row = list(page).getByRole('row').filter({ hasText: 'Rodrigo Meirelles' });
  // The row's anchor is "clients:" followed by the id, so "clients:abc" would give "abc". The
  // animal needs this id to count as the client's.
  await giveAnimal(page, (await row.getAttribute('data-screen-flow-anchor'))?.replace('clients:', '') ?? '');
  await open(page, 'Rodrigo Meirelles');
  // The same refusal twice is told twice.
  for (const count of [1, 2]) {
    // The first notice is still there when the second refusal comes, so the count has to go from
    // one to two. A page that shows equal notices only once would stop at one.
    await button(page, 'Excluir').click();
    await button(page.getByRole('alertdialog'), 'Excluir cliente').click();
    await expect(page.getByRole('alert').filter({ hasText: 'cliente vinculado a 1 animal.' })).toHaveCount(
      count,
    );
  }
  await expect(page.getByRole('heading', { name: 'Rodrigo Meirelles' })).toBeVisible();
});

/**
 * Writes an animal straight into the app's own database in the browser, past its forms. The `id`
 * is fixed, so a second call in the same browser would move the one animal to another owner.
 */
function giveAnimal(page: Page, clientId: string): Promise<void> {
  // The function runs inside the page and can't see the variables out here, which is why the id is
  // handed over as an argument.
  return page.evaluate(
    (owner) =>
      new Promise<void>((resolve, reject) => {
        // Opened without a version, the database keeps the one it has, and the app's stores stay
        // as they are.
        const opening = indexedDB.open('OstrelVidoda');
        opening.onerror = () => reject(opening.error);
        opening.onsuccess = () => {
          const transaction = opening.result.transaction('animals', 'readwrite');
          transaction.objectStore('animals').put({ id: 'animal_estrela', name: 'Estrela', clientId: owner });
          // The promise waits for the whole transaction, not for the single `put`: only then can
          // the app read the animal. The connection is closed so that it can't hold up a later
          // upgrade.
          transaction.oncomplete = () => {
            opening.result.close();
            resolve();
          };
        };
      }),
    clientId,
  );
}

test('a client takes the data along, and is forgotten', async ({ page }) => {
  await register(page, { name: 'Cláudia Amaral', document: '52998224725', city: 'Ouro Preto' });
  // Listening begins before the click, since a quick download could otherwise be over before
  // anybody waits for it.
  const downloading = page.waitForEvent('download');
  await button(page, 'Exportar dados (LGPD)').click();
  const download = await downloading;
  // The accent, the capitals and the space are gone from the name. The date is only matched by its
  // shape, because it changes with the day of the run.
  expect(download.suggestedFilename()).toMatch(/^lgpd-dados-claudia-amaral-\d{4}-\d\d-\d\d\.json$/);
  const exported = JSON.parse(readFileSync(await download.path(), 'utf8'));
  // Only these two fields are compared; the export may hold more.
  expect(exported.subject).toMatchObject({ name: 'Cláudia Amaral', city: 'Ouro Preto' });

  await button(page, 'Anonimizar (LGPD)').click();
  await button(page.getByRole('alertdialog'), 'Anonimizar').click();
  await expect(toast(page, 'Dados pessoais do titular anonimizados (LGPD).')).toBeVisible();
  await expect(page.getByRole('heading', { name: 'Titular anonimizado (LGPD)' })).toBeVisible();
  await expect(page.getByLabel('CPF')).toHaveValue('');
  // Once the data is gone, the offer to remove it goes too.
  await expect(button(page, 'Anonimizar (LGPD)')).toBeHidden();
});

test('what was typed survives a closed page, a slip to another module, and asks for no second save', async ({
  page,
  context,
}) => {
  await button(page, 'Novo cliente').first().click();
  await page.getByLabel('Nome / Razão social').fill('Sítio do Vale');
  await page.getByLabel('Notas internas').fill('Porteira azul.');
  // Another window begins with the list: the form is still open in this one.
  const other = await context.newPage();
  await other.goto('/#clientes');
  await expect(button(other, 'Novo cliente').first()).toBeVisible();
  // Closed without a save. From here on the form exists only as the draft that this window leaves
  // behind.
  await page.close();

  await other.reload();
  await expect(toast(other, 'Continue de onde parou')).toBeVisible();
  await expect(other.getByLabel('Notas internas')).toHaveValue('Porteira azul.');
  // Only the part after the # changes, so the app isn't loaded again. The unsaved form has to
  // outlast this and the way back.
  await other.goto('/#animais');
  await expect(button(other, 'Novo animal').first()).toBeVisible();
  await other.goBack();
  await expect(other.getByLabel('Nome / Razão social')).toHaveValue('Sítio do Vale');
  await button(other, 'Salvar').click();
  await expect(toast(other, 'Cliente cadastrado.')).toBeVisible();
  // A draft left over after the save would open the form again here. The list has to appear
  // instead, with the client in it.
  await other.reload();
  await expect(list(other).getByText('Sítio do Vale')).toBeVisible();
});

test('what two windows leave behind comes back, one form after the other', async ({ page, context }) => {
  const other = await context.newPage();
  await other.goto('/#clientes');
  for (const [window, name] of [
    [page, 'Sítio do Vale'],
    [other, 'Haras Boa Vista'],
  ] as const) {
    await button(window, 'Novo cliente').first().click();
    await window.getByLabel('Nome / Razão social').fill(name);
  }
  await page.close();
  // This window saves its own form first. The draft of the closed window must neither mix with it
  // nor be lost by the save.
  await button(other, 'Salvar').click();
  await expect(toast(other, 'Cliente cadastrado.')).toBeVisible();
  await button(other, 'Voltar lista').click();
  // Going back to the list brings up the form left by the closed window in place of the list.
  await expect(other.getByLabel('Nome / Razão social')).toHaveValue('Sítio do Vale');
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true });

  test('"back" closes what lies on top, and asks before it loses anything', async ({ page }) => {
    // To the browser, Escape is the same request to close as the phone's "back", of which the page hears no key.
    await page.evaluate(() => {
      // Caught at the window in the capture phase, the key never gets to the app's own listeners.
      // Whatever still closes does so through the browser's own request.
      window.addEventListener('keydown', (event) => event.stopImmediatePropagation(), true);
    });
    const question = page.getByRole('alertdialog');
    await button(page, 'Novo cliente').first().click();
    const name = page.getByLabel('Nome / Razão social');
    await name.fill('Haras Santa Clara');
    // Two rounds of the same pair: one Escape brings up the question, the next closes it and
    // leaves the form. The second round shows that it can be asked again, and the name must stand
    // throughout.
    for (const isAsked of [true, false, true, false]) {
      // Somebody turns the phone on its side to read the question, and back.
      await page.setViewportSize(isAsked ? { width: 844, height: 390 } : { width: 390, height: 844 });
      await page.keyboard.press('Escape');
      await expect(question).toBeVisible({ visible: isAsked });
      await expect(name).toHaveValue('Haras Santa Clara');
    }
    await button(page, 'Salvar').click();
    await expect(page.getByText('Visualização protegida.')).toBeVisible();
    // With everything saved, the same key goes straight back to the list without a question.
    await page.keyboard.press('Escape');
    await expect(button(page, 'Haras Santa Clara')).toBeVisible();
  });
});
