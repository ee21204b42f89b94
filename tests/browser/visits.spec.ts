import { expect, type Page, test } from '@playwright/test';
import { enterNewClinic } from './first-access.ts';

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first().click();

async function addService(page: Page, name: string, price: string): Promise<void> {
  await press(page, 'Abrir módulo Serviços');
  await press(page, 'Novo serviço');
  const form = page.getByRole('dialog');
  await form.getByLabel('Nome').fill(name);
  await form.getByLabel('Preço de venda (R$)').fill(price);
  await form.getByRole('button', { name: 'Salvar' }).click();
  await expect(form).toBeHidden();
}

async function beginVisit(page: Page): Promise<void> {
  await press(page, 'Abrir módulo Atendimentos');
  await press(page, 'Novo atendimento');
  await press(page, 'Iniciar atendimento');
  await expect(page.getByRole('heading', { name: 'Rascunho de atendimento' })).toBeVisible();
}

async function registerClientAndHorse(page: Page, client: string, horse: string): Promise<void> {
  await press(page, 'Novo cliente');
  await page.getByLabel('Nome / Razão social').fill(client);
  await press(page, 'Continuar');
  await press(page, 'Cadastrar cliente');
  await expect(page.getByText('Cliente cadastrado e selecionado.')).toBeVisible();
  await press(page, 'Adicionar animais');
  await press(page, 'Cadastrar novo animal');
  await page.getByRole('dialog').getByLabel('Nome').fill(horse);
  await press(page, 'Continuar');
  await press(page, 'Continuar para revisão');
  await press(page, 'Salvar animal');
  await page.getByRole('button', { name: /^Confirmar \(1\)/ }).click();
}

async function billService(page: Page, name: string): Promise<void> {
  await press(page, 'Incluir item');
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('button', { name: 'Serviços' }).click();
  await dialog.getByRole('option', { name }).click();
  await dialog.getByRole('button', { name: /^Adicionar / }).click();
  await dialog.getByRole('button', { name: 'Cancelar' }).click();
}

test('a browser that is killed in mid-sentence gives back words, lines and files', async ({
  context,
  page,
}) => {
  await enterNewClinic(page);
  await addService(page, 'Sondagem nasogástrica', '260,00');
  await beginVisit(page);
  await registerClientAndHorse(page, 'Haras Boa Vista', 'Estrela');
  await page.getByLabel('FC (bpm)').fill('52');
  await billService(page, 'Sondagem nasogástrica');
  await page.getByRole('button', { name: /^Anexos/ }).click();
  const files = page.getByRole('dialog');
  await files
    .locator('input[type=file]')
    .first()
    .setInputFiles({ name: 'laudo.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.7 laudo') });
  await expect(files.getByText('laudo.pdf')).toBeVisible();
  await files.getByRole('button', { name: 'Cancelar' }).click();
  await page.getByLabel('S — Anamnese').pressSequentially('Cólica desde ontem, não com');

  await page.close();
  const later = await context.newPage();
  await later.goto('/');
  await press(later, 'Abrir módulo Atendimentos');
  await expect(later.getByLabel('S — Anamnese')).toHaveValue('Cólica desde ontem, não com');
  await expect(later.getByLabel('FC (bpm)')).toHaveValue('52');
  await expect(later.getByRole('button', { name: /^Anexos \(1\)/ })).toBeVisible();
  await later.getByLabel('S — Anamnese').press('End');
  await later.getByLabel('S — Anamnese').pressSequentially('eu.');
  await press(later, 'Salvar');
  await expect(later.getByText('Atendimento salvo.')).toBeVisible();
  await press(later, 'Atendimentos');
  const row = later.getByRole('row', { name: /Estrela/ });
  await expect(row).toContainText('R$ 260,00');
  await row.getByRole('button', { name: /^Abrir ficha/ }).click();
  await expect(later.getByLabel('S — Anamnese')).toHaveValue('Cólica desde ontem, não comeu.');
  await expect(later.getByRole('button', { name: /^Anexos \(1\)/ })).toBeVisible();
});
