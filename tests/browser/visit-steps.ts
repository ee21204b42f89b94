/*
 * Takes a page to a fresh visit draft and gives that draft a newly registered client and horse, in
 * this order.
 */
import { expect, type Page } from '@playwright/test';
import { press } from './page-parts.ts';

export async function beginVisit(page: Page): Promise<void> {
  await press(page, 'Abrir módulo Atendimentos');
  await press(page, 'Novo atendimento');
  await press(page, 'Iniciar atendimento');
  await expect(page.getByRole('heading', { name: 'Rascunho de atendimento' })).toBeVisible();
}

/**
 * Needs an open draft without a client. The new client is selected at once, so the horse can be
 * added without a search.
 */
export async function registerClientAndHorse(page: Page, client: string, horse: string): Promise<void> {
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
  // The count in the button's name shows that one animal, the new one, is ticked.
  await page.getByRole('button', { name: /^Confirmar \(1\)/ }).click();
}
