/*
 * Follows one overdue charge from the dashboard's reminder to its payment. A colleague's device
 * pushes the records and the page synchronizes them. The payment is then made in a second window
 * of the same browser context, and the first window must show it without being reloaded or
 * synchronized by the test.
 */
import { expect, type Page, test } from '@playwright/test';
import { aCharge, aClient, anEncounter, anInstallment } from '@tests/support/records.ts';
import { joinClinic, openDevice, openWindow, registerClinic, synchronize } from './clinic-devices.ts';

const overdueCharges = (page: Page) => page.getByRole('table', { name: 'Cobranças vencidas' });

test('an overdue charge is reminded of, opened in the receivables, and gone once it is paid in another window', async ({
  browser,
  baseURL,
}) => {
  const page = await openDevice(browser);
  const login = await registerClinic(page);
  await expect(page.getByRole('heading', { name: 'Primeiros passos' })).toBeVisible();

  const colleague = await joinClinic(baseURL ?? '', login);
  await colleague.push('clients', { ...aClient({ id: 'client_ana', phone: '(31) 99731-4420' }) });
  await colleague.push('encounters', {
    ...anEncounter({ id: 'visit', encounterNumber: 'ATD-2026-00007', status: 'completed' }),
  });
  const dueAt = '2026-01-10';
  // The installment goes up before its charge, and both carry the same due date, which the
  // reminder later shows as 10/01/2026.
  await colleague.push('installments', { ...anInstallment({ chargeId: 'charge', amount: 250, dueAt }) });
  await colleague.push('charges', {
    ...aCharge({ id: 'charge', encounterId: 'visit', total: 250, idempotencyKey: 'visit', dueAt }),
  });
  await synchronize(page);
  await expect(page.getByRole('heading', { name: 'Primeiros passos' })).toBeHidden();
  await expect(overdueCharges(page)).toContainText('ATD-2026-00007');

  // The route is set on the context because the chat opens as a new page, which a route on this
  // page alone wouldn't cover.
  await page.context().route('https://wa.me/**', (route) => route.fulfill({ body: 'WhatsApp' }));
  const remind = page.getByRole('button', {
    name: 'Enviar lembrete de cobrança para Ana Souza pelo WhatsApp',
  });
  const [chat] = await Promise.all([page.waitForEvent('popup'), remind.click()]);
  await chat.waitForURL('https://wa.me/**');
  const address = new URL(chat.url());
  // The client's (31) 99731-4420 is reduced to its digits, with the country code 55 put in front.
  expect(address.pathname).toBe('/5531997314420');
  // The \s also matches a non-breaking space between the currency sign and the amount.
  expect(address.searchParams.get('text')).toMatch(
    /^Olá, Ana Souza! .*R\$\s250,00 referente a ATD-2026-00007 venceu em 10\/01\/2026\./,
  );
  await chat.close();

  const otherWindow = await openWindow(page.context());
  await overdueCharges(otherWindow).getByRole('button', { name: 'Abrir', exact: true }).click();
  const charge = otherWindow.getByRole('dialog');
  await expect(charge).toContainText('ATD-2026-00007');
  await charge.getByRole('button', { name: 'Registrar pagamento' }).click();
  const payment = otherWindow.getByRole('dialog', { name: 'Registrar pagamento' });
  await payment.getByLabel('Valor recebido (R$)').fill('250');
  await payment.getByRole('button', { name: 'Confirmar pagamento' }).click();

  await expect(page.getByText('Nenhuma cobrança vencida no momento.')).toBeVisible();
  await expect(page.getByLabel(/^Resumo operacional/)).toContainText('R$ 250,00');
});
