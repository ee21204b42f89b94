/*
 * Tests the animals module in a browser: filling in the form, sharing an animal between owners,
 * replacing photos, recording a death and carrying an animal to a second device. Tests that ask
 * for `page` get a new clinic with two owners, already standing in the animals module. Pictures
 * are made on the spot, and a photo is recognised by its width in pixels. The form has numbered
 * steps, so a test must go to the step that holds a field, or the save button, before using it.
 */
import { test as base, expect, type Locator, type Page } from '@playwright/test';
import { openDevice, registerClinic, signIn, synchronize } from './clinic-devices.ts';
import { enterNewClinic } from './first-access.ts';
import { button, choose, toast } from './page-parts.ts';

/**
 * Playwright prepares this page only for tests that ask for it. The test with two devices takes
 * `browser` instead and registers the owners itself.
 */
const test = base.extend({
  page: async ({ page }, use) => {
    await enterNewClinic(page);
    await registerOwners(page);
    await use(page);
  },
});

async function registerOwners(page: Page): Promise<void> {
  await button(page, 'Abrir módulo Clientes').click();
  for (const name of ['Ana Paula Teles', 'Haras Serra do Cipó']) {
    await button(page, 'Novo cliente').first().click();
    await page.getByLabel('Nome / Razão social').fill(name);
    await button(page, 'Salvar').click();
    // The saved client must be on view before going back to the list, or the save could still be
    // under way.
    await expect(page.getByText('Visualização protegida.')).toBeVisible();
    await button(page, 'Voltar lista').click();
  }
  await button(page, 'Abrir módulo Animais').click();
}

function row(page: Page, name: string): Locator {
  // Matches by contained text, so the names within one test must not contain one another.
  return page.getByRole('table', { name: 'Animais' }).getByRole('row').filter({ hasText: name });
}

async function openForm(page: Page): Promise<Locator> {
  await button(page, 'Novo animal').first().click();
  return page.getByRole('dialog', { name: 'Novo animal' });
}

/**
 * The owner is found by "ana teles", though the full name has a word between the two.
 */
async function register(page: Page, name: string, photo?: ReturnType<typeof picture>): Promise<void> {
  const form = await openForm(page);
  await form.getByLabel('Nome').fill(name);
  await choose(form.getByLabel('Proprietário'), 'ana teles');
  await button(form, '3. Foto e revisão').click();
  if (photo) {
    await form.locator('input[type=file]').setInputFiles(photo);
    // The name appears once the form has taken the picture. Saving earlier could leave the photo
    // out.
    await expect(form.getByText(photo.name)).toBeVisible();
  }
  await button(form, 'Salvar animal').click();
  await expect(row(page, name)).toBeVisible();
}

/** A picture that is told from others by its width. */
function picture(width: number) {
  // The width is written into the SVG, so `picture(30)` is an image whose natural width is 30.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="20"/>`;
  return { name: `foto-${width}.svg`, mimeType: 'image/svg+xml', buffer: Buffer.from(svg) };
}

/** As heavy as a camera's, and more than the server takes. */
function heavyPicture(width: number, height: number) {
  // A BMP begins with 54 bytes: 14 of file header and 40 that describe the image. Allocated bytes
  // are zero, so the fields that are not written stay 0.
  const header = Buffer.alloc(54);
  header.write('BM');
  header.writeUInt32LE(54, 10);
  header.writeUInt32LE(40, 14);
  header.writeInt32LE(width, 18);
  header.writeInt32LE(height, 22);
  header.writeUInt16LE(1, 26);
  // 24 bits are three bytes a pixel, so 2400 × 1800 needs 12,960,000 bytes. BMP rows are padded to
  // multiples of four bytes, and none is added here, so the width must be divisible by four.
  header.writeUInt16LE(24, 28);
  return {
    name: 'estrela.bmp',
    mimeType: 'image/bmp',
    buffer: Buffer.concat([header, Buffer.alloc(width * height * 3)]),
  };
}

function widthOf(image: Locator): Promise<number> {
  // The natural width is 0 until the image has loaded, which is why callers poll for it.
  return image.evaluate((element) => (element instanceof HTMLImageElement ? element.naturalWidth : 0));
}

test('another species takes the place of the one that was proposed, and is mended by a second click', async ({
  page,
}) => {
  const species = (await openForm(page)).getByLabel('Espécie');
  await species.click();
  await page.getByRole('option', { name: 'Equino' }).click();
  // After a choice, a click lets the typing replace the whole text: "Equino" becomes "Canino", not
  // a mixture of both.
  await species.click();
  await page.keyboard.type('Canino');
  await expect(species).toHaveValue('Canino');
  await species.blur();
  await species.click();
  // The second click sets the cursor behind the text, so the "s" is added to "Canino" and does not
  // replace it.
  await species.click({ position: { x: 150, y: 18 } });
  await page.keyboard.type('s');
  await expect(species).toHaveValue('Caninos');
  // Whoever answers a question meanwhile goes on with their own words.
  await page.keyboard.press('Escape');
  await button(page, 'Descartar').waitFor();
  // The first Escape brought up the question whether to discard. This one dismisses it, and the
  // field must have the focus back with its cursor where it was.
  await page.keyboard.press('Escape');
  await expect(species).toBeFocused();
  await page.keyboard.type(' SRD');
  await expect(species).toHaveValue('Caninos SRD');
});

test('the owners of a horse share its bills, and what is wrong leads back to its field', async ({ page }) => {
  const form = await openForm(page);
  await form.getByLabel('Nome').fill('Estrela');
  await choose(form.getByLabel('Proprietário'), 'ana teles');
  // Splitting keeps the owner already chosen as the first of the shares.
  await button(form, 'Dividir entre vários proprietários').click();
  await expect(form.getByLabel('Proprietário 1', { exact: true })).toHaveValue('Ana Paula Teles');
  await choose(form.getByLabel('Proprietário 2', { exact: true }), 'haras');
  await form.getByLabel('Percentual do proprietário 1').fill('60');
  // 60 and 39.5 make 99.5, just short enough to show that the sum is not rounded up to 100.
  await form.getByLabel('Percentual do proprietário 2').fill('39.5');
  await expect(form.getByText('Total: 99.5% (deve ser 100%)')).toBeVisible();
  await button(form, '3. Foto e revisão').click();
  await button(form, 'Salvar animal').click();
  // Saving was pressed in the third step, so the form must have gone back to the step with the
  // owners by itself.
  await expect(form.getByLabel('Proprietário 1', { exact: true })).toBeFocused();
  await expect(
    form.getByText('A soma dos percentuais deve ser 100% (atual: 99.5%).', { exact: true }),
  ).toBeVisible();

  await form.getByLabel('Percentual do proprietário 2').fill('40');
  await expect(form.getByText('Total: 100% ✓')).toBeVisible();
  await button(form, '2. Clínica').click();
  // The middle character is the letter O, not a zero, so the weight is not a number.
  await form.getByLabel('Peso (kg)').fill('4O0');
  await button(form, '3. Foto e revisão').click();
  await button(form, 'Salvar animal').click();
  // No step is chosen here on purpose: the field can be filled only if the refused save has led
  // back to it.
  await form.getByLabel('Peso (kg)').fill('400');
  await button(form, '3. Foto e revisão').click();
  await button(form, 'Salvar animal').click();
  await expect(toast(page, 'Animal cadastrado.')).toBeVisible();
  await button(page, 'Abrir ficha de Estrela').click();
  await button(page, 'Editar cadastro').click();
  // Opened again from the record, which shows that the shares were stored and not merely held in
  // the form.
  await expect(page.getByLabel('Percentual do proprietário 1')).toHaveValue('60');
});

test('a photo that is replaced is the one that shows, in the list and in the form of no other animal', async ({
  page,
}) => {
  await register(page, 'Estrela');
  await register(page, 'Trovão');
  const form = page.getByRole('dialog', { name: 'Editar animal' });
  const openPhoto = async (name: string) => {
    await button(page, `Abrir ficha de ${name}`).click();
    await button(page, 'Editar cadastro').click();
    await button(form, '3. Foto e revisão').click();
  };
  // The second round replaces a photo that is already there, so a picture kept from the first
  // would show width 30 instead of 40.
  for (const width of [30, 40]) {
    await openPhoto('Estrela');
    await form.locator('input[type=file]').setInputFiles(picture(width));
    await expect(form.getByText(`foto-${width}.svg`)).toBeVisible();
    await button(form, 'Salvar animal').click();
    // The list is looked at only after the form has closed.
    await expect(form).toBeHidden();
    await expect.poll(() => widthOf(row(page, 'Estrela').locator('img'))).toBe(width);
  }
  await openPhoto('Trovão');
  // Plain text under the name and type of a PNG: the choice is accepted by its label and must fail
  // when the image is read.
  const letter = { name: 'carta.png', mimeType: 'image/png', buffer: Buffer.from('Prezada Ana') };
  await form.locator('input[type=file]').setInputFiles(letter);
  await expect(form.getByText('Falha ao carregar a imagem selecionada.')).toBeVisible();
  // Neither the broken file nor the photo of Estrela, whose form was open before, may appear here.
  await expect(form.getByText('Nenhuma foto anexada.')).toBeVisible();
  await form.locator('input[type=file]').setInputFiles(heavyPicture(2400, 1800));
  // The name changes from .bmp to .jpg because the picture is converted on the way in.
  await expect(form.getByText('estrela.jpg')).toBeVisible();
  await button(form, 'Abrir foto de Trovão em tamanho real').click();
  const preview = page.getByRole('dialog', { name: 'Foto de Trovão' });
  // The picture was 2400 wide and is kept at 1600.
  await expect.poll(() => widthOf(preview.getByRole('img'))).toBe(1600);
});

test('the death of an animal takes it off the list until it is searched for, and can be undone', async ({
  page,
}) => {
  await register(page, 'Estrela');
  const markDeceased = async () => {
    await button(page, 'Abrir ficha de Estrela').click();
    await button(page, 'Registrar óbito').click();
    await button(
      page.getByRole('alertdialog', { name: 'Registrar óbito de Estrela?' }),
      'Confirmar óbito',
    ).click();
    await expect(toast(page, 'Óbito de Estrela registrado.')).toBeVisible();
  };
  await markDeceased();
  await expect(page.getByRole('heading', { name: 'Nenhum animal encontrado' })).toBeVisible();
  // Undoing is offered right after the death is recorded, and brings the animal back into the list
  // as active.
  await button(page, 'Desfazer ação').click();
  await expect(row(page, 'Estrela')).toContainText('Ativo');

  // Recorded a second time, now to stay, so that the search has a deceased animal to find.
  await markDeceased();
  await page.getByRole('searchbox').fill('estrela');
  await expect(row(page, 'Estrela')).toContainText('Óbito');
  await button(page, 'Abrir ficha de Estrela').click();
  await expect(button(page, 'Registrar óbito')).toBeDisabled();
});

test('a horse reaches a second device with its owner and its photo, and comes back edited', async ({
  browser,
}) => {
  const office = await openDevice(browser);
  const login = await registerClinic(office);
  await registerOwners(office);
  await register(office, 'Estrela', picture(30));
  // The first device must have sent everything before the second one signs in and looks for it.
  await synchronize(office);

  const stable = await openDevice(browser);
  await signIn(stable, login);
  await button(stable, 'Abrir módulo Animais').click();
  const horse = row(stable, 'Estrela');
  await expect(horse).toContainText('Ana Paula Teles');
  // The row can arrive before its photo, so the width is polled.
  await expect.poll(() => widthOf(horse.locator('img'))).toBe(30);

  await button(stable, 'Abrir ficha de Estrela').click();
  await button(stable, 'Editar cadastro').click();
  await stable.getByLabel('Nascimento').fill('10/03/2019');
  await button(stable, '3. Foto e revisão').click();
  await button(stable, 'Salvar animal').click();
  await expect(horse).toContainText('10/03/2019');
  // The order counts: the stable sends its edit first, and only then can the office fetch it.
  await synchronize(stable);
  await synchronize(office);
  await expect(row(office, 'Estrela')).toContainText('10/03/2019');
  // The edit touched only the date of birth, and the photo must have survived it.
  await expect.poll(() => widthOf(row(office, 'Estrela').locator('img'))).toBe(30);
});
