/*
 * Exercises closing several farm visits into one batch and checks what the other devices and
 * windows of the clinic then show. The visits come from a colleague's device through the server,
 * so the page under test has to synchronize before it can list them. From there each test filters
 * down to one farm's February, reviews the sum and confirms, and differs in what disturbs that
 * path: no network, a second window confirming at once, or an item that arrives during the review.
 * The sums expected later follow from the prices that are sent in here.
 */
import { expect, type Page, test } from '@playwright/test';
import { anEncounter, anEncounterItem } from '@tests/support/records.ts';
import type { TestDevice } from '../../server/central/test-device.ts';
import { joinClinic, openDevice, openWindow, registerClinic, signIn, synchronize } from './clinic-devices.ts';

const FARM = { clientId: 'client_haras', clientName: 'Haras Serra do Cipó' };

/** Four visits to farms that wait for their batch, as another device of the clinic sends them. */
async function sendWaitingVisits(device: TestDevice): Promise<void> {
  // Only the first two visits pass the filter of tickFebruary, 500 + 400 = 900. The third fails on
  // its month and the last on its client, so a filter that lets either through changes the count
  // and the sum.
  const visits = [
    { ...FARM, day: '2026-02-05', price: 500 },
    { ...FARM, day: '2026-02-20', price: 400 },
    { ...FARM, day: '2026-03-02', price: 90 },
    { clientId: 'client_other', clientName: 'Sítio Boa Vista', day: '2026-02-10', price: 70 },
  ];
  // The rest pattern leaves clientId and clientName in client, which are spread into the
  // encounter. Ids count from 0 and visit numbers from 1: visit_0 is ATD-2026-00001.
  for (const [place, { day, price, ...client }] of visits.entries()) {
    const id = `visit_${place}`;
    const encounterNumber = `ATD-2026-0000${place + 1}`;
    // 15:00 UTC falls on the same calendar day throughout the Americas, so a local time zone there
    // can't move a visit into another month.
    const encounterDate = `${day}T15:00:00.000Z`;
    await device.push('encounters', {
      ...anEncounter({ id, encounterNumber, encounterDate, status: 'batch_pending', ...client }),
    });
    await device.push('encounterItems', {
      ...anEncounterItem({ id: `line_${place}`, encounterId: id, unitPrice: price, totalPrice: price }),
    });
  }
}

async function tickFebruary(page: Page): Promise<void> {
  // Typed without capitals or accent, this must still find "Haras Serra do Cipó". The exact label
  // keeps out other fields whose label merely contains the word.
  await page.getByLabel('Cliente', { exact: true }).fill('serra do cipo');
  await page.getByLabel('Data inicial').fill('01/02/2026');
  await page.getByLabel('Data final').fill('28/02/2026');
  await page.getByRole('button', { name: 'Selecionar itens visíveis' }).click();
}

/**
 * Expects the review to be open already. The second button is looked up inside the alert dialog,
 * which the first click brings up.
 */
async function confirmClosing(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Continuar para confirmação' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Confirmar fechamento' }).click();
}

test("a farm's month is closed in one batch without a network, and another device then shows it closed", async ({
  browser,
  baseURL,
}) => {
  const office = await openDevice(browser);
  const login = await registerClinic(office);
  await sendWaitingVisits(await joinClinic(String(baseURL), login));
  await synchronize(office);
  const reception = await openDevice(browser);
  await signIn(reception, login);
  await reception.getByRole('button', { name: 'Abrir módulo Fechamento em Lote' }).click();
  // Reception has the list open before anything is closed. It isn't opened again before the later
  // check for 2, so the list itself has to follow the synchronization.
  await expect(reception.getByRole('checkbox', { name: /^Selecionar atendimento/ })).toHaveCount(4);

  await office.getByRole('button', { name: 'Abrir módulo Fechamento em Lote' }).click();
  // The module is opened first; everything from here to the success message has to work from what
  // the device already holds.
  await office.context().setOffline(true);
  // A locator is looked up anew at each use, so this one serves both openings of the dialog.
  const review = office.getByRole('dialog', { name: 'Revisão do fechamento' });
  await office.getByLabel('Cliente', { exact: true }).fill('boa vista');
  await office.getByRole('button', { name: 'Selecionar itens visíveis' }).click();
  await office.getByRole('button', { name: 'Revisar fechamento' }).click();
  // A discount typed for another farm and then abandoned. The check for 0,00 further down fails if
  // it is carried over into the next review.
  await review.getByLabel('Desconto (R$)').fill('7');
  await office.keyboard.press('Escape');
  await office.getByRole('button', { name: 'Limpar seleção' }).click();
  await tickFebruary(office);
  await expect(office.getByText('2 selecionados')).toBeVisible();
  await office.getByRole('button', { name: 'Revisar fechamento' }).click();
  await expect(review.getByLabel('Desconto (R$)')).toHaveValue('0,00');
  // The type goes first, because the amount field is labelled "Desconto (%)" only after this
  // choice.
  await review.getByLabel('Tipo de desconto').selectOption('percent');
  await review.getByLabel('Desconto (%)').fill('10');
  await review.getByLabel('Motivo do desconto').fill('Pacote mensal');
  await review.getByLabel('Condição de pagamento').fill('Entrada no leilão');
  await review.getByLabel('Tipo de cobrança').selectOption('installment');
  await review.getByLabel('Quantidade de parcelas').fill('3');
  // 10% off 900 leaves 810, and three equal parts of that are 270 each.
  await expect(review.getByLabel('Valor da parcela 3')).toHaveValue('270,00');
  await review.getByRole('checkbox', { name: 'Somente esta parcela' }).first().check();
  // With the first instalment ticked, 810 - 270 = 540 stays open.
  await expect(review.getByText('Saldo aberto: R$ 540,00')).toBeVisible();
  await confirmClosing(office);
  await expect(office.getByText('2 atendimentos fechados com sucesso.')).toBeVisible();

  await office.context().setOffline(false);
  // The office goes first, since reception can only fetch what has reached the server.
  await synchronize(office);
  await synchronize(reception);
  // Of the four visits, the March one and the other farm's are still waiting.
  await expect(reception.getByRole('checkbox', { name: /^Selecionar atendimento/ })).toHaveCount(2);
  await reception.getByRole('button', { name: 'Abrir módulo Contas a Receber' }).click();
  await reception.getByRole('button', { name: /^Abrir detalhes da cobrança/ }).click();
  await expect(reception.getByText('Entrada no leilão')).toBeVisible();
});

test('two windows that close the same visits make one batch', async ({ browser, baseURL }) => {
  const first = await openDevice(browser);
  const colleague = await joinClinic(String(baseURL), await registerClinic(first));
  await sendWaitingVisits(colleague);
  await synchronize(first);
  // Both windows belong to one browser context and so share its stored data, unlike the separate
  // devices of the other tests.
  const second = await openWindow(first.context());
  const windows = [first, second];
  for (const page of windows) {
    await page.getByRole('button', { name: 'Abrir módulo Fechamento em Lote' }).click();
    await tickFebruary(page);
    await page.getByRole('button', { name: 'Revisar fechamento' }).click();
    await page.getByRole('button', { name: 'Continuar para confirmação' }).click();
  }
  // Both windows already stand at the confirmation, so neither learns of the other's closing
  // before its own click.
  await Promise.all(
    windows.map((page) => page.getByRole('button', { name: 'Confirmar fechamento' }).click()),
  );
  // The February filter is still set, which is why the list is empty although two of the four
  // visits are still waiting.
  await expect(first.getByText('Nenhum atendimento pendente')).toBeVisible();
  await synchronize(first);
  const batches = (await colleague.pullAll()).filter(({ aggregateType }) => aggregateType === 'batchCloses');
  // Distinct ids are counted, so one batch that comes up several times in the feed still counts as
  // one.
  expect(new Set(batches.map(({ record }) => record['id'])).size).toBe(1);
});

test('what a colleague adds to a visit while its batch is reviewed is billed with it', async ({
  browser,
  baseURL,
}) => {
  const office = await openDevice(browser);
  const colleague = await joinClinic(String(baseURL), await registerClinic(office));
  await sendWaitingVisits(colleague);
  await synchronize(office);
  await office.getByRole('button', { name: 'Abrir módulo Fechamento em Lote' }).click();
  await tickFebruary(office);
  // Listening starts before the click, otherwise a quick answer could pass unnoticed and the wait
  // would never end.
  const asked = office.waitForResponse('**/sync/pull');
  await office.getByRole('button', { name: 'Revisar fechamento' }).click();
  const review = office.getByRole('dialog', { name: 'Revisão do fechamento' });
  await expect(review.getByLabel('Valor da parcela 1')).toHaveValue('900,00');
  // The pull made on opening the review has to be over before the colleague adds the item.
  // Otherwise that pull could bring it, and the step to the confirmation would not be tested.
  await asked;
  const omeprazole = { id: 'forgotten', encounterId: 'visit_0', unitPrice: 45.5, totalPrice: 45.5 };
  await colleague.push('encounterItems', { ...anEncounterItem(omeprazole) });
  await office.getByRole('button', { name: 'Continuar para confirmação' }).click();
  // 900 + 45.50 = 945.50: going on to the confirmation has brought in the new item.
  await expect(review.getByLabel('Valor da parcela 1')).toHaveValue('945,50');
  await office.getByRole('button', { name: 'Confirmar fechamento' }).click();
  // It was confirmed for less.
  await expect(review.getByText(/A soma das parcelas/)).toBeVisible();
  // The refused attempt leaves the review open, so both steps are taken again, now with the new
  // sum.
  await confirmClosing(office);
  await expect(office.getByText('2 atendimentos fechados com sucesso.')).toBeVisible();
});
