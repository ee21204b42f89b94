/*
 * Tests the money side of a clinic: receivables, payables and service invoices, often with several
 * devices or windows working on the same record. Most receivable tests start from a clinic whose
 * charges were pushed by a colleague's device and synchronized once into the page. From there the
 * tests differ in when each device learns of the others' payments, so the order of opening forms,
 * paying and synchronizing is what they are about. Balances are checked in the rows of the tables,
 * where the amounts follow from the charges given at the start.
 */
import { fileURLToPath } from 'node:url';
import { type Browser, expect, type Page, test } from '@playwright/test';
import { aCharge, aClient, anEncounter, anInstallment } from '@tests/support/records.ts';
import type { TestDevice } from '../../server/central/test-device.ts';
import {
  joinClinic,
  openDevice,
  openWindow,
  PASSWORD,
  registerClinic,
  signIn,
  synchronize,
} from './clinic-devices.ts';
import { press, toast } from './page-parts.ts';

/**
 * Resolved from this module's own address, so the path holds whatever directory the tests are
 * started from.
 */
const CERTIFICATE = fileURLToPath(
  new URL('../../server/central/fiscal/test-certificate.pfx', import.meta.url),
);
const CERTIFICATE_PASSWORD = 'segredo';

/** Bills a visit of Ana Souza, as another device of the clinic sends it. */
async function bill(device: TestDevice, visit: string, amounts: readonly number[]): Promise<void> {
  const chargeId = `charge_${visit}`;
  // The charge's total is derived from its installments, so the two can't disagree: [100, 100,
  // 100] gives 300.
  const total = amounts.reduce((sum, amount) => sum + amount, 0);
  await device.push('encounters', {
    ...anEncounter({ id: visit, encounterNumber: `ATD-2026-${visit}`, status: 'completed' }),
  });
  for (const [place, amount] of amounts.entries()) {
    // Places count from 0 and installments from 1, so the first one of visit 00001 gets the id
    // charge_00001_1.
    const installmentNumber = place + 1;
    await device.push('installments', {
      ...anInstallment({
        id: `${chargeId}_${installmentNumber}`,
        chargeId,
        installmentNumber,
        totalInstallments: amounts.length,
        amount,
      }),
    });
  }
  // The charge is pushed last, when its visit and all its installments have already been sent.
  await device.push('charges', {
    ...aCharge({ id: chargeId, encounterId: visit, total, idempotencyKey: visit, dueAt: '2026-03-10' }),
  });
}

/**
 * Prepares a clinic with one client and a bill for each key of charges, whose value lists the
 * installment amounts. The single synchronize comes after the last push, so the returned page has
 * all of them. The login lets a test sign in further devices, and the colleague can push more
 * records later.
 */
async function openClinic(
  browser: Browser,
  baseURL: string | undefined,
  charges: Readonly<Record<string, number[]>>,
) {
  const page = await openDevice(browser);
  const login = await registerClinic(page);
  const colleague = await joinClinic(baseURL ?? '', login);
  await colleague.push('clients', { ...aClient({ id: 'client_ana' }) });
  for (const [visit, amounts] of Object.entries(charges)) await bill(colleague, visit, amounts);
  await synchronize(page);
  return { page, login, colleague };
}

const open = (page: Page, module: string) =>
  page.getByRole('button', { name: `Abrir módulo ${module}` }).click();

function rowOf(page: Page, visit: string) {
  return page
    .getByRole('table', { name: 'Cobranças' })
    .getByRole('row')
    .filter({ hasText: `ATD-2026-${visit}` });
}

/**
 * Amounts are typed as text in the Brazilian way, with a point for thousands. Without a discount
 * the field is emptied, so nothing left in it can count.
 */
async function pay(page: Page, amount: string, discount = ''): Promise<void> {
  const form = page.getByRole('dialog', { name: 'Registrar pagamento' });
  await form.getByLabel('Valor recebido (R$)').fill(amount);
  await form.getByLabel('Desconto concedido (R$)').fill(discount);
  await form.getByRole('button', { name: 'Confirmar pagamento' }).click();
}

/**
 * The offer of a receipt opens as an alert dialog after a payment; it is closed so that the test
 * can go on with the page beneath.
 */
async function declineReceipt(page: Page): Promise<void> {
  await page
    .getByRole('alertdialog', { name: 'Emitir recibo' })
    .getByRole('button', { name: 'Fechar' })
    .click();
}

test('a charge is paid in parts and above its balance; the credit pays another one, and a payment is taken back', async ({
  browser,
  baseURL,
}) => {
  const { page } = await openClinic(browser, baseURL, { '00001': [100, 100, 100], '00002': [80] });
  await open(page, 'Contas a Receber');
  await rowOf(page, '00001').getByRole('button', { name: 'Baixar' }).click();
  await pay(page, '130', '20');
  await declineReceipt(page);
  // 300 owed, less 130 received and 20 discounted, leaves 150.
  await expect(rowOf(page, '00001')).toContainText('R$ 150,00');

  await rowOf(page, '00001')
    .getByRole('button', { name: /^Abrir detalhes/ })
    .click();
  await press(page, 'Registrar pagamento');
  // A thousand and a half, not one real and a half.
  await pay(page, '1.500');
  await page
    .getByRole('dialog', { name: 'Pagamento acima do saldo' })
    .getByRole('button', { name: 'Gerar haver' })
    .click();
  const [receipt] = await Promise.all([page.waitForEvent('popup'), press(page, 'Emitir recibo')]);
  await expect(receipt.getByText('Recibo de Cobrança')).toBeVisible();
  await expect(receipt.getByText('ATD-2026-00001').first()).toBeVisible();
  // 130 + 1500 = 1630: the discount of 20 reduces the debt but isn't money received.
  await expect(receipt.getByRole('row', { name: 'Total recebido' })).toContainText('R$ 1.630,00');
  await receipt.close();
  await expect(page.getByText('Haver gerado (crédito ao cliente)')).toBeVisible();
  await press(page, 'Fechar');

  await rowOf(page, '00002')
    .getByRole('button', { name: /^Abrir detalhes/ })
    .click();
  await page.getByRole('button', { name: /^Usar haver/ }).click();
  // The credit of 1350 is larger than this charge, so only the 80 owed is taken from it.
  await expect(page.getByText('Haver de R$ 80,00 aplicado à cobrança.')).toBeVisible();
  await page.getByRole('button', { name: 'Estornar', exact: true }).click();
  await press(page, 'Confirmar estorno');
  // Taking a payment back asks for the password in a dialog on top of the open one, hence the last
  // dialog.
  await page.getByRole('dialog').last().getByLabel('Senha', { exact: true }).fill(PASSWORD);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Pagamento estornado com sucesso.')).toBeVisible();
  await press(page, 'Fechar');
  await expect(rowOf(page, '00002')).toContainText('Pendente');

  // As other screens lead to a charge.
  await page.goto('/?financeiroChargeId=charge_00002&financeiroIntent=payment#financeiro');
  // The address names the charge and the intent, and the form opens with the full balance filled
  // in, 80 again since the payment was taken back. The query then disappears from the address.
  await expect(page.getByLabel('Valor recebido (R$)')).toHaveValue('80');
  expect(new URL(page.url()).search).toBe('');
});

test('two devices take payments on one charge, one of them offline, and show the same balance after a sync', async ({
  browser,
  baseURL,
}) => {
  const { page: office, login } = await openClinic(browser, baseURL, { '00001': [100, 100] });
  const stable = await openDevice(browser);
  await signIn(stable, login);
  for (const device of [office, stable]) await open(device, 'Contas a Receber');
  // The row must have arrived before the connection is cut, or the offline device would have no
  // charge to pay.
  await expect(rowOf(stable, '00001')).toBeVisible();
  await stable.context().setOffline(true);
  for (const [device, amount] of [
    [stable, '50'],
    [office, '30'],
  ] as const) {
    await rowOf(device, '00001').getByRole('button', { name: 'Baixar' }).click();
    await pay(device, amount);
    await declineReceipt(device);
  }
  // The office sends its 30 first. The stable then sends its 50 and fetches the 30, and the office
  // needs a second round to learn of the 50. Both end at 200 − 30 − 50 = 120.
  await synchronize(office);
  await stable.context().setOffline(false);
  await synchronize(stable);
  await synchronize(office);
  for (const device of [office, stable]) await expect(rowOf(device, '00001')).toContainText('R$ 120,00');

  // Both see one transfer arrive, and the office hasn't heard of the other's entry.
  await office.route('**/sync/pull', (route) => route.abort());
  await rowOf(stable, '00001').getByRole('button', { name: 'Baixar' }).click();
  await pay(stable, '120');
  await declineReceipt(stable);
  await synchronize(stable);
  await office.unroute('**/sync/pull');
  await rowOf(office, '00001').getByRole('button', { name: 'Baixar' }).click();
  // The office's form was opened on the old balance of 120. Once pulls get through again the
  // balance falls to 0, so the whole 120 is in excess.
  await expect(office.getByText('O valor excede o saldo em R$ 120,00.')).toBeVisible();
});

test('a transfer that two people enter at the same time is asked about', async ({ browser, baseURL }) => {
  const { page: office, login } = await openClinic(browser, baseURL, { '00001': [120] });
  const stable = await openDevice(browser);
  await signIn(stable, login);
  // Both forms are open before either payment is entered, so each starts from the full 120.
  for (const device of [office, stable]) {
    await open(device, 'Contas a Receber');
    await rowOf(device, '00001').getByRole('button', { name: 'Baixar' }).click();
  }
  await pay(stable, '50');
  await declineReceipt(stable);
  await synchronize(stable);
  await pay(office, '50');
  // An equal amount entered meanwhile could be the same transfer, so the second payment is held
  // back with a question. The balance shown is 120 − 50 = 70.
  await expect(office.getByText('O saldo desta cobrança acabou de mudar.')).toBeVisible();
  await expect(office.getByText('Saldo atual: R$ 70,00')).toBeVisible();
});

test('a half-typed payment is there again after the browser was closed', async ({ browser, baseURL }) => {
  const { page } = await openClinic(browser, baseURL, { '00001': [100] });
  await open(page, 'Contas a Receber');
  await rowOf(page, '00001').getByRole('button', { name: 'Baixar' }).click();
  await page.getByLabel('Observações').fill('Pago pelo tratador');
  // The context is taken before the page closes. It stands for the device and keeps its storage,
  // so a new window in it finds the draft.
  const device = page.context();
  await page.close();
  const reopened = await openWindow(device);
  await open(reopened, 'Contas a Receber');
  // Nobody presses "Baixar" here: opening the module is enough to bring the form back with its
  // text.
  await expect(reopened.getByLabel('Observações')).toHaveValue('Pago pelo tratador');

  // What somebody else has entered meanwhile is asked about, although the balance already shows it.
  const other = await openWindow(device);
  await open(other, 'Contas a Receber');
  await rowOf(other, '00001').getByRole('button', { name: 'Baixar' }).click();
  await pay(other, '40');
  await declineReceipt(other);
  await expect(reopened.getByText('Saldo atual: R$ 60,00')).toBeVisible();
  await pay(reopened, '40');
  // The first 40 has already lowered the balance from 100 to 60. That the form shows the new
  // balance isn't enough; the same amount again still raises the question, and this payment stays
  // unentered.
  await expect(reopened.getByText('O saldo desta cobrança acabou de mudar.')).toBeVisible();

  // Paid meanwhile, it takes no second payment.
  await rowOf(other, '00001').getByRole('button', { name: 'Baixar' }).click();
  // The remaining 60 settles the charge, so the draft left in the other window has nothing more to
  // pay.
  await pay(other, '60');
  await declineReceipt(other);
  await reopened.reload();
  await expect(toast(reopened, 'Esta cobrança já está quitada.')).toBeVisible();
  // Checked after the other message has appeared; any earlier, it would pass simply because the
  // page had not loaded yet.
  await expect(toast(reopened, 'Continue de onde parou')).toBeHidden();
});

test("a supplier's bill is entered, and settled in two parts by two people", async ({ browser }) => {
  const page = await openDevice(browser);
  const login = await registerClinic(page);
  await open(page, 'Contas a Pagar');
  await press(page, 'Novo título manual');
  await page.getByLabel('Descrição / documento').fill('Aluguel');
  await press(page, 'Cancelar');
  // Both the form and the question have a "Cancelar" button, so the press is limited to the
  // question. Cancelling there keeps the form and the description already typed.
  await press(page.getByRole('alertdialog', { name: 'Descartar o que foi digitado?' }), 'Cancelar');
  await page.getByLabel('Valor (R$)').fill('1.500');
  await press(page, 'Lançar título');
  // The title was submitted without a supplier, so it isn't entered and the focus goes to the
  // missing field.
  await expect(page.getByLabel('Fornecedor / favorecido')).toBeFocused();
  await page.getByLabel('Fornecedor / favorecido').fill('Imobiliária Central');
  await press(page, 'Lançar título');
  const rowOn = (device: Page) =>
    device
      .getByRole('table', { name: 'Títulos a pagar' })
      .getByRole('row')
      .filter({ hasText: 'Imobiliária' });
  await expect(rowOn(page)).toContainText('R$ 1.500,00');
  await synchronize(page);

  const owner = await openDevice(browser);
  await signIn(owner, login);
  await open(owner, 'Contas a Pagar');
  // Each person has 500 typed in before either confirms, so the second confirmation rests on a
  // balance of 1500 that no longer holds.
  for (const device of [page, owner]) {
    await rowOn(device).getByRole('button', { name: 'Registrar baixa' }).click();
    await device.getByLabel('Valor pago (R$)').fill('500');
  }
  await owner.getByLabel('Observações').fill('Cheque 850012');
  await press(owner, 'Confirmar baixa');
  await expect(rowOn(owner)).toContainText('Parcial');
  await synchronize(owner);
  await press(page, 'Confirmar baixa');
  await expect(page.getByText('O saldo deste título acabou de mudar.')).toBeVisible();
  // The owner's 500 leaves 1000, and paying exactly that settles the title.
  await page.getByLabel('Valor pago (R$)').fill('1000');
  await press(page, 'Confirmar baixa');
  await expect(rowOn(page)).toContainText('Pago');
  // The owner's note is visible here too, so the page holds both payments and not just its own.
  await expect(page.getByText('Cheque 850012')).toBeVisible();
});

test('an invoice is drafted, refused, authorised and cancelled; nothing keeps the password', async ({
  browser,
  baseURL,
}) => {
  const { page, colleague } = await openClinic(browser, baseURL, { '00001': [100] });
  await open(page, 'Fiscal / NF-e');
  await press(page, 'Salvar configurações');
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: /^Escolher arquivo/ }).click();
  await (await chooser).setFiles(CERTIFICATE);
  await page.getByLabel('Senha do certificado').fill(CERTIFICATE_PASSWORD);
  await press(page, 'Importar certificado');
  await expect(page.getByText('CLINICA EXEMPLO LTDA')).toBeVisible();

  await page.getByRole('button', { name: 'Nova NFS-e' }).first().click();
  // Options count from 0, so this picks the second in the list.
  await page.getByRole('combobox', { name: /^Cobrança/ }).selectOption({ index: 1 });
  await page.getByLabel('Discriminação do serviço').fill('Consulta clínica');
  // The reload comes before the draft is created, so the text must survive from what the form
  // itself has kept.
  await page.reload();
  await expect(page.getByLabel('Discriminação do serviço')).toHaveValue('Consulta clínica');
  await press(page, 'Criar rascunho');
  const note = page
    .getByRole('table', { name: 'Notas fiscais' })
    .getByRole('row')
    .filter({ hasText: 'Ana Souza' });
  await expect(note).toContainText('Rascunho');
  await expect(page.getByRole('main').getByText('Consulta clínica')).toBeVisible();

  // The certificate's password is typed anew for each transmission. The last field with that label
  // is used, as there can be more than one on the page.
  const transmit = async () => {
    await page.getByLabel('Senha do certificado').last().fill(CERTIFICATE_PASSWORD);
    await press(page, 'Transmitir');
  };
  await transmit();
  // Nobody has told the clinic's number yet.
  await expect(note).toContainText('Rejeitada');
  // The colleague supplies the missing number from another device. Its stamp is a minute ahead of
  // the clock, so it is later than what has been stamped by that clock until now. The same note
  // can then be transmitted again.
  await colleague.push('company', {
    id: 'company_profile',
    cnpj: '11.222.333/0001-81',
    updatedAt: new Date(Date.now() + 60_000).toISOString(),
  });
  await synchronize(page);
  await transmit();
  await expect(note).toContainText('Autorizada');

  await press(page, 'Cancelar');
  const dialog = page.getByRole('dialog', { name: 'Cancelar nota fiscal' });
  await dialog.getByLabel('Motivo').fill('Valor errado');
  // Limited to the dialog, because the label also occurs outside it.
  await dialog.getByLabel('Senha do certificado').fill(CERTIFICATE_PASSWORD);
  await press(page, 'Confirmar cancelamento');
  await expect(note).toContainText('Cancelada');
  await expect(page.getByRole('main').getByText('Valor errado')).toBeVisible();
  // By now the password has been typed four times: at the import, for two transmissions and for
  // the cancellation. The entries of local and session storage are joined into one text and
  // searched for it.
  const kept = await page.evaluate(() => JSON.stringify({ ...localStorage, ...sessionStorage }));
  expect(kept).not.toContain(CERTIFICATE_PASSWORD);
});
