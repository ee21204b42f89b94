/*
 * Checks the monthly report against records whose sums can be done by hand. A second device pushes
 * visits, charges and payments to the server, the page synchronizes, and the figures are read on
 * screen, in the exported table and in print. The last test takes a payment in another window of
 * the same browser and expects the open report to follow.
 */
import { readFile } from 'node:fs/promises';
import { expect, type Page, test } from '@playwright/test';
import {
  aCharge,
  aClient,
  anEncounter,
  anEncounterItem,
  anInstallment,
  aPayment,
} from '@tests/support/records.ts';
import { joinClinic, openDevice, openWindow, registerClinic, synchronize } from './clinic-devices.ts';
import { readPrinted } from './print-windows.ts';

/** March's work, of which April pays a half. */
const VISIT = { id: 'visit', encounterNumber: 'ATD-2026-00001', encounterDate: '2026-03-31T22:30' };
const LINES = [
  { id: 'consultation', catalogItemName: 'Consulta', unitPrice: 300, referenceCost: 100 },
  { id: 'exam', type: 'exam', catalogItemId: 'exam', catalogItemName: 'Raio-X', unitPrice: 100 },
] as const;

/**
 * Finds the card by its label and reads the number in it.
 */
const figure = (page: Page, label: string) =>
  page.locator('.reports__headline article').filter({ hasText: label }).locator('strong');

async function openReports(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Abrir módulo Relatórios' }).click();
  await page.getByLabel('Mês').selectOption('2026-03');
}

test('a month on both bases, some of its items, and what the accountant gets of it', async ({
  browser,
  baseURL,
}) => {
  const page = await openDevice(browser);
  const colleague = await joinClinic(baseURL ?? '', await registerClinic(page));
  await colleague.push('clients', { ...aClient({ id: 'client_ana' }) });
  await colleague.push('encounters', { ...anEncounter({ ...VISIT, status: 'completed' }) });
  for (const line of LINES)
    await colleague.push('encounterItems', { ...anEncounterItem({ ...line, encounterId: 'visit' }) });
  // The total is that of the two lines, 300 + 100, and half of it is paid.
  const charge = aCharge({ id: 'charge', encounterId: 'visit', total: 400, paidAmount: 200 });
  await colleague.push('charges', { ...charge });
  const payment = aPayment({ chargeId: 'charge', amount: 200, receivedAt: '2026-04-10T15:00:00.000Z' });
  await colleague.push('payments', { ...payment });
  await synchronize(page);

  await openReports(page);
  // By billing the whole 400 belongs to March, when the work was done, and 400 − 200 is still
  // open.
  await expect(figure(page, 'Receita líquida')).toHaveText('R$ 400,00');
  await expect(figure(page, 'Faturado em aberto')).toHaveText('R$ 200,00');
  // The payment came on 10 April, outside the month that is shown.
  await expect(page.getByText('Nenhum lançamento de caixa no período')).toBeVisible();
  await page.getByLabel('Tipo de item').selectOption('Exames');
  // Only the X-ray is an exam, so the consultation's 300 drop out.
  await expect(figure(page, 'Receita líquida')).toHaveText('R$ 100,00');

  // Half a date changes nothing yet.
  await page.getByLabel('Fim').fill('30/04/20');
  await expect(figure(page, 'Receita líquida')).toHaveText('R$ 100,00');
  await page.getByLabel('Fim').fill('30/04/2026');
  await page.getByLabel('Base', { exact: true }).selectOption('Caixa');
  // By cash an item counts as far as its charge is paid: 100 × 200 / 400 = 50.
  await expect(figure(page, 'Receita líquida')).toHaveText('R$ 50,00');
  // The balance is that of the whole payment; the choice of exams doesn't narrow it.
  await expect(page.getByText('Saldo final R$ 200,00')).toBeVisible();

  // Waited for before the click, or a quick download could be missed.
  const downloading = page.waitForEvent('download');
  await page.getByRole('button', { name: 'Exportar planilha (CSV)' }).click();
  const download = await downloading;
  expect(download.suggestedFilename()).toBe('faturamento_2026-03-01_a_2026-04-30.csv');
  const lines = (await readFile(await download.path(), 'utf8')).split('\r\n');
  expect(lines).toContain('Regime;Caixa');
  // The table carries the full 200, not the 50 on screen: the choice of exams doesn't reach the
  // file.
  expect(lines).toContain('Receita líquida;200,00');
  expect(lines).toContain('10/04/2026;Entrada;Ana Souza;Recebimento;ATD-2026-00001;pix;200,00;;200,00');

  const printed = await readPrinted(page, () =>
    page.getByRole('button', { name: 'Exportar PDF (contador)' }).click(),
  );
  expect(printed).toContain('Detalhamento por item (por caixa)');
  // The consultation is printed too, though the screen is narrowed to exams.
  expect(printed).toContain('Consulta');
});

test('a payment that somebody takes in another window', async ({ browser, baseURL }) => {
  const page = await openDevice(browser);
  const colleague = await joinClinic(baseURL ?? '', await registerClinic(page));
  await colleague.push('encounters', { ...anEncounter({ ...VISIT, status: 'completed' }) });
  await colleague.push('encounterItems', { ...anEncounterItem({ encounterId: 'visit' }) });
  await colleague.push('charges', {
    ...aCharge({ id: 'charge', encounterId: 'visit', dueAt: '2026-04-10' }),
  });
  await colleague.push('installments', { ...anInstallment({ chargeId: 'charge' }) });
  await synchronize(page);
  await openReports(page);
  await expect(figure(page, 'Faturado em aberto')).toHaveText('R$ 100,00');

  // Shares its storage with the report's page, so no synchronizing is needed in between.
  const reception = await openWindow(page.context());
  // The address leads straight to the payment of this charge.
  await reception.goto('/?financeiroChargeId=charge&financeiroIntent=payment#financeiro');
  await reception.getByLabel('Valor recebido (R$)').fill('30');
  await reception.getByRole('button', { name: 'Confirmar pagamento' }).click();
  await expect(reception.getByRole('alertdialog', { name: 'Emitir recibo' })).toBeVisible();
  // The open report has followed by itself, without a reload: 100 − 30 = 70.
  await expect(figure(page, 'Faturado em aberto')).toHaveText('R$ 70,00');
});
