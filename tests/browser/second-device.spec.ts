/*
 * Follows one client and one horse between two devices of the same clinic. The office registers
 * the clinic, enters both records with a photo and synchronizes; the stable signs in with the
 * login that registration returned and finds them. A phone number then travels the other way. The
 * order matters: the sending device synchronizes before the receiving one does.
 */
import { expect, type Page, test } from '@playwright/test';
import { openDevice, registerClinic, signIn, synchronize } from './clinic-devices.ts';

const PHOTO = {
  name: 'estrela.svg',
  mimeType: 'image/svg+xml',
  buffer: Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"/>'),
};

/**
 * The exact name keeps "Salvar" from also matching "Salvar animal". Taking the first match avoids
 * the error that Playwright raises when a click finds several buttons.
 */
function press(page: Page, name: string): Promise<void> {
  return page.getByRole('button', { name, exact: true }).first().click();
}

test('a client and its horse reach a second device, photo included, and its edits come back', async ({
  browser,
}) => {
  const office = await openDevice(browser);
  const login = await registerClinic(office);
  await press(office, 'Abrir módulo Clientes');
  await press(office, 'Novo cliente');
  await office.getByLabel('Nome / Razão social').fill('Haras Boa Vista');
  await press(office, 'Salvar');
  await press(office, 'Abrir módulo Animais');
  await press(office, 'Novo animal');
  await office.getByRole('dialog').getByLabel('Nome').fill('Estrela');
  await office.getByRole('dialog').getByLabel('Proprietário').selectOption('Haras Boa Vista');
  await press(office, '3. Foto e revisão');
  await office.locator('input[type=file]').setInputFiles(PHOTO);
  // The file's name has to show before the form is saved, so the photo is known to be part of the
  // record.
  await expect(office.getByText(PHOTO.name)).toBeVisible();
  await press(office, 'Salvar animal');
  await expect(office.getByText('Animal cadastrado.')).toBeVisible();
  await synchronize(office);

  const stable = await openDevice(browser);
  await signIn(stable, login);
  await press(stable, 'Abrir módulo Animais');
  const horse = stable.getByRole('row').filter({ hasText: 'Estrela' });
  await expect(horse).toContainText('Haras Boa Vista');
  // The row's text alone would not prove that the picture came along; this marker has to report it
  // as available.
  await expect(horse.locator('[data-photo-status=available]')).toBeVisible();

  await press(stable, 'Abrir módulo Clientes');
  await press(stable, 'Abrir ficha de Haras Boa Vista');
  await press(stable, 'Editar');
  await stable.getByLabel('Telefone / WhatsApp').fill('(31) 98405-6612');
  await press(stable, 'Salvar');
  await expect(stable.getByText('Cliente atualizado.')).toBeVisible();
  await synchronize(stable);
  // The office synchronizes second, because the phone number has to leave the stable before it can
  // be fetched here.
  await synchronize(office);
  await press(office, 'Abrir módulo Clientes');
  await expect(office.getByRole('row').filter({ hasText: 'Haras Boa Vista' })).toContainText(
    '(31) 98405-6612',
  );
});
