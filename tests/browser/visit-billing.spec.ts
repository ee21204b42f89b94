/*
 * Walks through the billing of a visit in a real browser, from closing and reopening it to the
 * amounts still owed. The first test closes a visit of 100, adds a line of 30 after reopening and
 * pays 10 of it, offline from the first closing on. The second reopens a closed visit so that a
 * dose given during a stay is billed too. Both start from openVisit, where a colleague's device
 * supplies the records and the page fetches them by synchronizing. The amounts build on one
 * another, so a changed price shifts the expectations after it.
 */
import { expect, type Page, test } from '@playwright/test';
import { anEncounter, anEncounterItem } from '@tests/support/records.ts';
import type { TestDevice } from '../../server/central/test-device.ts';
import { joinClinic, openDevice, registerClinic, synchronize } from './clinic-devices.ts';

/**
 * The id ties lines and stay to the visit; the number is how the tests find its row and its
 * button.
 */
const VISIT = { id: 'visit', encounterNumber: 'ATD-2026-00001', animalNames: ['Estrela'] };
/**
 * Billed later as 1,5 units, so this price of 20 gives the 30 that the first test expects.
 */
const CHECKUP = {
  id: 'checkup',
  schemaVersion: 1,
  name: 'Revisão de casco',
  code: 'SRV-0007',
  category: 'Clínica',
  salePrice: 20,
  workflowGrid: 'agendamento',
  status: 'ATIVO',
  notes: '',
  createdAt: '2026-03-01T12:00:00.000Z',
  updatedAt: '2026-03-01T12:00:00.000Z',
};

/**
 * One id serves as the line's own and as that of its catalog item. Unit and total price get the
 * same figure, so the price passed in is the line's whole amount.
 */
async function sendLine(device: TestDevice, id: string, name: string, price: number): Promise<void> {
  const line = { id, encounterId: VISIT.id, catalogItemId: id, catalogItemName: name };
  await device.push('encounterItems', {
    ...anEncounterItem({ ...line, unitPrice: price, totalPrice: price }),
  });
}

/** A visit with one line of 100, as a colleague began it. */
async function openVisit(page: Page, baseURL: string | undefined): Promise<TestDevice> {
  // The clinic has to be registered first, since the colleague joins it with what that
  // registration returns.
  const colleague = await joinClinic(String(baseURL), await registerClinic(page));
  await colleague.push('serviceRecords', CHECKUP);
  await colleague.push('encounters', { ...anEncounter(VISIT) });
  await sendLine(colleague, 'call', 'Atendimento no haras', 100);
  // The pushes come from another device; until the page has synchronized there is no visit in its
  // list to open.
  await synchronize(page);
  await page.getByRole('button', { name: 'Abrir módulo Atendimentos' }).click();
  await openFromList(page);
  return colleague;
}

async function openFromList(page: Page): Promise<void> {
  await page.getByRole('button', { name: `Abrir ficha de ${VISIT.encounterNumber}` }).click();
}

const reviewOf = (page: Page) => page.getByRole('dialog', { name: 'Fechamento do atendimento' });

/**
 * Expects the closing dialog to be open already, and answers the question that follows it.
 */
async function confirmFinalizing(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Revisar finalização' }).click();
  await page.getByRole('button', { name: 'Confirmar finalização' }).click();
}

async function expectAmount(page: Page, label: string, amount: string): Promise<void> {
  // The label must match exactly and sit in a div directly under the list, so the amount read is
  // the one that belongs to that label.
  const row = reviewOf(page).locator('dl > div', { has: page.getByText(label, { exact: true }) });
  await expect(row.getByRole('definition')).toHaveText(amount);
}

test('a paid visit that is corrected asks for the difference only, and its return is made', async ({
  browser,
  baseURL,
}) => {
  const page = await openDevice(browser);
  await openVisit(page, baseURL);
  // Stays off to the end of the test: charge, reopening, payment and return all have to work from
  // what the device holds.
  await page.context().setOffline(true);
  await page.getByRole('button', { name: 'Finalizar', exact: true }).click();
  await expectAmount(page, 'Receber agora', 'R$ 100,00');
  await confirmFinalizing(page);
  await expect(page.getByText('Atendimento finalizado. Cobrança gerada em Contas a Receber.')).toBeVisible();
  // After closing, the keyboard focus has to land on the row of the visit just closed.
  await expect(page.getByRole('row').filter({ hasText: VISIT.encounterNumber })).toBeFocused();

  await page.getByRole('button', { name: 'Reabrir', exact: true }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Reabrir atendimento' }).click();
  await page.getByRole('button', { name: 'Finalizar', exact: true }).click();
  // The 100 was received at the first closing and nothing has been added, so 100 - 100 leaves
  // nothing to pay and no payment method to ask for.
  await expectAmount(page, 'Baixa', 'Nada a receber');
  await expect(reviewOf(page)).not.toContainText('Forma de pagamento');
  await reviewOf(page).getByRole('button', { name: 'Cancelar' }).click();
  await page.getByRole('button', { name: 'Incluir item' }).click();
  await page.getByRole('button', { name: 'Serviços', exact: true }).click();
  await page.getByRole('combobox', { name: 'Buscar item' }).fill('revisao');
  // Enter takes the option on offer, so the match must be listed before the key is pressed. It is
  // found though "revisao" is typed without its accents.
  await expect(page.getByRole('option', { name: /Revisão de casco/ })).toBeVisible();
  await page.keyboard.press('Enter');
  // Typed at whatever has the focus: choosing the service must have moved the cursor to the
  // quantity. 1,5 x 20 = 30.
  await page.keyboard.type('1,5');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('combobox', { name: 'Buscar item' })).toBeFocused();
  await page.keyboard.press('Escape');

  const distance = page.getByLabel('Quilometragem do deslocamento');
  // The second character is the letter O, not a zero. Saving must lead back to the field and leave
  // the text as typed, so that it can be corrected.
  await distance.fill('1O');
  await page.getByRole('button', { name: 'Salvar', exact: true }).click();
  await expect(distance).toBeFocused();
  await expect(distance).toHaveValue('1O');
  // A distance of zero keeps travel out of the sums below.
  await distance.fill('0');

  await page.getByRole('button', { name: 'Finalizar', exact: true }).click();
  // 100 + 30 = 130 in all, less the 100 received, leaves 30.
  await expectAmount(page, 'Já recebido', 'R$ 100,00');
  await expectAmount(page, 'Receber agora', 'R$ 30,00');
  await reviewOf(page).getByLabel('Tipo de fechamento').selectOption('cash_sale');
  const received = reviewOf(page).getByLabel('Valor recebido agora');
  // Above the 30 that is due: the amount is refused and stays in the field, not cut down to the
  // maximum.
  await received.fill('1000');
  await page.getByRole('button', { name: 'Revisar finalização' }).click();
  await expect(received).toBeFocused();
  await expect(received).toHaveValue('1000');
  await expect(received).toHaveAccessibleDescription('O valor máximo permitido é R$ 30,00.');
  // Whoever types in front of what stands there.
  await received.fill('10,007');
  // 10,007 is below the maximum of 30, so only its third decimal can stop it.
  await page.getByRole('button', { name: 'Revisar finalização' }).click();
  await expect(received).toHaveAccessibleDescription('Um valor em reais tem só duas casas decimais.');
  await received.fill('10');
  // It presses the button, with the amount as it now stands.
  await page.keyboard.press('Enter');
  const question = page.getByRole('alertdialog', { name: 'Confirmar finalização do atendimento' });
  // 30 due now, less 10 received, leaves 20 open.
  await expect(question).toContainText('Recebido agora: R$ 10,00. Fica em aberto: R$ 20,00.');
  await page.getByRole('button', { name: 'Confirmar finalização' }).click();
  const returning = page.getByRole('dialog', { name: 'Agendar próximo retorno' });
  await returning.getByRole('button', { name: 'Continuar' }).click();
  await returning.getByRole('button', { name: 'Salvar retorno na Agenda' }).click();
  await expect(page.getByText('Próximo retorno salvo na Agenda.')).toBeVisible();

  await page.getByRole('button', { name: 'Abrir módulo Contas a Receber' }).click();
  // One charge for the whole visit: 130 in all, 100 + 10 received, 20 open, hence partly paid.
  await expect(page.getByRole('row', { name: /R\$ 130,00 R\$ 20,00 .* Parcial/ })).toBeVisible();
});

test('a visit that is reopened for a dose bills it, however lately the stable ticked it off', async ({
  browser,
  baseURL,
}) => {
  const page = await openDevice(browser);
  const colleague = await openVisit(page, baseURL);
  await page.getByRole('button', { name: 'Finalizar', exact: true }).click();
  await confirmFinalizing(page);
  await expect(page.getByText('Atendimento finalizado. Cobrança gerada em Contas a Receber.')).toBeVisible();
  // Sends the closed visit out before the colleague records the stay that belongs to it.
  await synchronize(page);
  const dose = { id: 'dose', title: 'Flunixina', status: 'completed', billable: true, unitPrice: 55 };
  // Taken from the same record as the visit, so that the stay has the same client.
  const { clientId, updatedAt } = anEncounter(VISIT);
  const stay = { id: 'stay', animalId: 'estrela', clientId, updatedAt, encounterId: VISIT.id };
  await colleague.push('hospitalizations', { ...stay, treatmentTasks: [dose] });

  // No synchronizing is asked for after the push: the dose has to be found all the same when the
  // visit is reopened.
  await page.getByRole('button', { name: 'Reabrir', exact: true }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Reabrir atendimento' }).click();
  await expect(page.getByText(/1 cobrança\(s\) da internação foram lançadas\.$/)).toBeVisible();
  // 100 for the first line and 55 for the dose.
  await expect(page.getByRole('row', { name: /^Subtotal/ })).toContainText('R$ 155,00');
});
