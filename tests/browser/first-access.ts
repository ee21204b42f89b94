import { expect, type Page } from '@playwright/test';

export async function acceptLegalDocuments(page: Page): Promise<void> {
  const documents = page.getByRole('alertdialog', { name: 'Termos de Uso e Política de Privacidade' });
  await documents.getByRole('checkbox').check();
  await documents.getByRole('button', { name: 'Aceitar e continuar' }).click();
  await expect(documents).toBeHidden();
}

/** Opens the application on a new device and signs in as the first user of its clinic, who may do everything. */
export async function enterNewClinic(page: Page, address = '/'): Promise<void> {
  await page.goto(address);
  await page.getByRole('button', { name: 'Criar usuário master somente local' }).click();
  await page.getByLabel('Nome completo').fill('Ana Prado');
  await page.getByLabel('E-mail').fill('ana@haras.com.br');
  await page.getByLabel('Senha').fill('cavalo-no-pasto');
  await page.getByLabel('Número CRMV').fill('12345');
  await page.keyboard.press('Enter');
  await acceptLegalDocuments(page);
}
