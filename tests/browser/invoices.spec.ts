/*
 * Takes supplier invoices, as XML or typed from paper, through matching, finalizing, correction
 * and reversal, and compares stock and bills afterwards. In the XML tests a test device pushes the
 * products, and a sync brings them to the page before a file is read. The helpers step through the
 * screens; expectStock and expectBills leave the page in another module, so a test has to open the
 * import again after them.
 */
import { expect, type Page, test } from '@playwright/test';
import { writeNfe } from '@tests/support/nfe.ts';
import { aProduct } from '@tests/support/records.ts';
import { normalizeProduct } from '@/catalog/model/product.ts';
import { createEmptyPurchaseOrder } from '@/purchasing/model/order.ts';
import { joinClinic, openDevice, PASSWORD, registerClinic, signIn, synchronize } from './clinic-devices.ts';
import { press } from './page-parts.ts';

/**
 * The sums are made to agree. Two boxes taxed as 24 units give 24 / 2 = 12 units a box, the
 * glove's lots of 4 and 6 make its 10 pairs, and 2 × 120 + 10 × 6 = 300 is what the three
 * installments of 100 add up to. The first line carries the code of a product pushed below; the
 * glove has none, and its product is created during the test.
 */
const NFE = writeNfe({
  supplier: { name: 'Campo Alto Distribuidora', cnpj: '12884310000157' },
  lines: [
    {
      name: 'SORO FISIOLOGICO 500ML',
      code: 'SORO-1',
      unit: 'CX',
      quantity: 2,
      unitCost: 120,
      taxed: { unit: 'UN', quantity: 24 },
      lots: [{ number: 'L1', quantity: 24, expiry: '2031-12-31' }],
    },
    {
      name: 'LUVA ESTERIL 7,5',
      unit: 'PAR',
      quantity: 10,
      unitCost: 6,
      lots: [
        { number: 'A', quantity: 4, expiry: '2031-06-30' },
        { number: 'B', quantity: 6, expiry: '2032-12-31' },
      ],
    },
  ],
  installments: [
    { due: '2031-04-05', amount: 100 },
    { due: '2031-05-05', amount: 100 },
    { due: '2031-06-05', amount: 100 },
  ],
});

const open = (page: Page, module: string) => press(page, `Abrir módulo ${module}`);

/** Asked for only when it wasn't typed a short while ago. */
async function confirmPassword(page: Page): Promise<void> {
  // Registers a handler instead of waiting for the field: whenever the password prompt shows up
  // during a later step, Playwright runs this and then goes on. It holds for this one page, so a
  // second device needs its own call, before the prompt can appear.
  const password = page.getByLabel('Senha', { exact: true });
  await page.addLocatorHandler(password, async () => {
    await password.fill(PASSWORD);
    await page.keyboard.press('Enter');
  });
}

async function chooseFile(page: Page, content: string): Promise<void> {
  const file = { name: 'nota.xml', mimeType: 'text/xml', buffer: Buffer.from(content) };
  await page.locator('input[type=file]').setInputFiles(file);
  await press(page, 'Analisar XML');
}

/**
 * Reviews and finalizes the open document. typed maps labels to texts, each put into the first
 * field of that label, and answer is the text to wait for, which may also be a refusal.
 */
async function finalize(
  page: Page,
  typed: Readonly<Record<string, string>> = {},
  answer = 'Documento finalizado com sucesso.',
): Promise<void> {
  await press(page, 'Revisar financeiro e finalizar');
  const keep = page.getByRole('button', { name: 'Manter preços atuais e revisar financeiro' });
  const confirm = page.getByRole('button', { name: 'Confirmar finalização' });
  // Either the price review or the financial one can come first. isVisible answers at once, so one
  // of the two buttons has to be there before it is asked.
  await expect(keep.or(confirm)).toBeVisible();
  if (await keep.isVisible()) await keep.click();
  for (const [label, text] of Object.entries(typed)) await page.getByLabel(label).first().fill(text);
  await confirm.click();
  await expect(page.getByText(answer)).toBeVisible();
}

async function expectStock(page: Page, product: string, quantity: string): Promise<void> {
  await open(page, 'Produtos');
  const row = page.getByRole('table', { name: 'Produtos' }).getByRole('row').filter({ hasText: product });
  await expect(row).toContainText(quantity);
}

async function expectBills(page: Page, statuses: readonly string[]): Promise<void> {
  await open(page, 'Contas a Pagar');
  const rows = page.getByRole('row').filter({ hasText: 'Campo Alto Distribuidora' });
  // A list asks for as many rows as it has entries, in that order, so a doubled or missing bill
  // fails too.
  await expect(rows).toContainText(statuses);
}

test('an invoice becomes stock and bills, is corrected and reversed, on every device', async ({
  browser,
  baseURL,
}) => {
  const office = await openDevice(browser);
  const login = await registerClinic(office);
  const colleague = await joinClinic(baseURL ?? '', login);
  await colleague.push('products', {
    ...aProduct({ id: 'soro', name: 'Soro fisiológico', code: 'SORO-1', salePrice: 15 }),
  });
  await colleague.push('purchaseOrders', { ...createEmptyPurchaseOrder(), id: 'order', number: 'PC-1' });
  await synchronize(office);
  await confirmPassword(office);

  await open(office, 'Importação XML');
  // Forty characters short, the XML ends before its root is closed.
  await chooseFile(office, NFE.slice(0, -40));
  await expect(office.getByText('XML NF-e inválido.')).toBeVisible();
  await chooseFile(office, NFE);
  // Row 0 is the header. The glove has two lots and takes rows 2 and 3, one for each.
  const [soro, glove, otherLot] = [1, 2, 3].map((place) =>
    office
      .getByRole('table', { name: /^Itens da entrada/ })
      .getByRole('row')
      .nth(place),
  );
  // If a place were missing from the list, a locator that matches nothing would stand in and the
  // check would fail.
  await expect(soro ?? office.locator('none')).toContainText('2 CX × 12 = 24 UN');
  await glove?.getByRole('button', { name: 'Criar produto' }).click();
  await office.getByLabel('Nome', { exact: true }).fill('Luva estéril 7,5');
  const unit = office.getByLabel('Unidade de estoque', { exact: true });
  await unit.click();
  await office.keyboard.type('UN');
  await expect(unit).toHaveValue('UN');
  await press(office, 'Confirmar criação');
  // The product was created from the first lot's row; the second lot of the same glove has to take
  // it over.
  await expect(otherLot ?? office.locator('none')).toContainText('Luva estéril 7,5');

  // A look at the catalog meanwhile loses nothing.
  await open(office, 'Produtos');
  await open(office, 'Importação XML');
  await expect(glove ?? office.locator('none')).toContainText('Luva estéril 7,5');
  // Nor does a phone that ends the browser.
  await office.reload();
  await expect(glove ?? office.locator('none')).toContainText('Luva estéril 7,5');
  // Nor does another file, before somebody agrees to it.
  await chooseFile(office, NFE);
  await press(office, 'Cancelar');
  await expect(glove ?? office.locator('none')).toContainText('Luva estéril 7,5');
  await office.getByLabel('Número do pedido').fill('PC-1');
  await expect(office.getByText('Status do matching: MATCHED')).toBeVisible();
  // Nor does the look lose a price that was typed.
  const price = office.getByLabel(/^Novo preço/);
  await press(office, 'Revisar financeiro e finalizar');
  await office.getByLabel('Aplicar reajuste').check();
  await price.fill('16,90');
  await press(office, /^Aplicar selecionados/);
  await press(office, 'Fechar diálogo');
  await open(office, 'Produtos');
  await open(office, 'Importação XML');
  await press(office, 'Revisar financeiro e finalizar');
  await expect(price).toHaveValue('16,90');
  await press(office, /^Aplicar selecionados/);
  await press(office, 'Fechar diálogo');
  await finalize(office);
  await expect(office.getByText(/^Pedido não encontrado/)).toBeHidden();
  await finalize(
    office,
    { Vencimento: '31/02/2031' },
    'Toda parcela precisa de uma data de vencimento válida.',
  );
  // The refused review stays open, so the date is put right in place. 06/04 instead of the
  // invoice's 05/04 also shows, in the bills below, that the typed date counts.
  await office.getByLabel('Vencimento').first().fill('06/04/2031');
  await press(office, 'Confirmar finalização');
  await expect(office.getByText('Documento finalizado com sucesso.')).toBeVisible();
  await expectStock(office, 'Soro fisiológico', '24');
  await expectStock(office, 'Luva estéril', '10');
  await expectBills(office, ['06/04/2031', '05/05/2031', '05/06/2031']);

  await open(office, 'Importação XML');
  await press(office, 'Reabrir');
  await office.getByLabel('Motivo').fill('Caixas com dez frascos');
  await press(office, 'Confirmar reabertura');
  // Ten units a box instead of twelve: 2 × 10 = 20, which the other device has to show as the
  // whole stock, not 24 + 20 = 44.
  await office.getByLabel('Quantidade de unidades de estoque por CX do item 1').fill('10');
  const lot = office.getByLabel('Lote do item 1', { exact: true });
  await lot.click();
  await office.keyboard.type('L2');
  await expect(lot).toHaveValue('L2');
  await finalize(office);
  await synchronize(office);

  const stable = await openDevice(browser);
  await signIn(stable, login);
  await expectStock(stable, 'Soro fisiológico', '20');
  await expectBills(stable, ['Aprovado', 'Aprovado', 'Aprovado']);
  await confirmPassword(stable);
  await open(stable, 'Importação XML');
  await press(stable, 'Estornar');
  await press(stable, 'Confirmar estorno');
  await expect(stable.getByText('Documento estornado com sucesso.')).toBeVisible();
  await expect(stable.getByRole('button', { name: 'Revisar financeiro e finalizar' })).toBeDisabled();
  // Once reversed, the same invoice can't come in again from its file; the manual entry is offered
  // instead.
  await chooseFile(stable, NFE);
  await expect(stable.getByText(/^Esta NF-e foi estornada/)).toBeVisible();
  await expect(stable.getByRole('button', { name: 'Preparar entrada manual' })).toBeVisible();
  await expectStock(stable, 'Soro fisiológico', '0');
  await synchronize(stable);
  await synchronize(office);
  await expectBills(office, ['Cancelado', 'Cancelado', 'Cancelado']);
});

test('a box that its supplier calls a dose enters once its 1 is typed over the one that was proposed', async ({
  browser,
  baseURL,
}) => {
  const office = await openDevice(browser);
  const colleague = await joinClinic(baseURL ?? '', await registerClinic(office));
  const { saleUnits } = normalizeProduct({
    saleUnits: [{ id: 'dose', saleUnit: 'DOSE', conversionFactorToBase: 25 }],
  });
  const vaccine = aProduct({ id: 'v10', name: 'Vacina V10', code: 'V10', stockUnit: 'CX', saleUnits });
  await colleague.push('products', { ...vaccine });
  await synchronize(office);
  await confirmPassword(office);
  await open(office, 'Importação XML');
  const line = { name: 'VACINA V10', code: 'V10', unit: 'DOSE', quantity: 2, unitCost: 700 };
  await chooseFile(office, writeNfe({ lines: [line] }));
  await expect(office.getByText('Fator pendente de confirmação')).toBeVisible();
  const factor = office.getByLabel('Quantidade de unidades de estoque por DOSE do item 1');
  // Neither an empty field nor 0,04 may pass as a confirmed factor, even once the field is left.
  for (const uncounted of ['', '0,04']) {
    await factor.fill(uncounted);
    await factor.blur();
    await expect(office.getByText('Fator pendente de confirmação')).toBeVisible();
  }
  // Typed, not filled, because fill would clear the field itself. The 1 has to replace the 0,04,
  // and 2 doses × 1 make the stock of 2 checked below.
  await factor.click();
  await office.keyboard.type('1');
  await finalize(office);
  await expectStock(office, 'Vacina V10', '2');
});

test('a paper invoice enters as it is typed, and stays half typed while an earlier one is corrected', async ({
  browser,
}) => {
  const office = await openDevice(browser);
  await registerClinic(office);
  await confirmPassword(office);
  await open(office, 'Importação XML');
  // The navigation stands open over the form as long as the mouse lies there.
  await office.mouse.move(900, 400);
  await press(office, 'Entrada manual');
  const paper = { 'Fornecedor *': 'Agro Equi', 'CNPJ/CPF': '11222333000181', 'Descrição do item 1': 'Gaze' };
  for (const [name, text] of Object.entries(paper)) await office.getByRole('combobox', { name }).fill(text);
  await office.getByLabel('Custo unitário').fill('12,90');
  // One piece at 12,90 makes an installment of the same 12,90, so the amounts agree.
  await office.getByLabel('Valor (R$)').fill('12,90');
  await press(office, 'Preparar entrada manual');
  await press(office, 'Criar produto');
  await press(office, 'Confirmar criação');
  const quantity = office.getByLabel('Quantidade', { exact: true });
  await quantity.fill('2');
  // The quantity is no longer the one that was prepared. Going back to 1 below is enough to
  // finalize, without preparing again.
  await press(office, 'Revisar financeiro e finalizar');
  await expect(office.getByText('A entrada manual mudou depois de preparada.')).toBeVisible();
  await quantity.fill('1');
  await office.getByLabel('Vencimento').fill('05/02/2031');
  await finalize(office);
  const number = office.getByLabel('Número do documento').first();
  await expect(office.getByLabel('Descrição do item 1')).toHaveValue('');
  // Begins the next paper invoice, which has to outlast the correction of the finished one.
  await number.fill('999');
  await press(office, 'Reabrir');
  await office.getByLabel('Motivo').fill('Conferir');
  await press(office, 'Confirmar reabertura');
  await expect(office.getByRole('button', { name: 'Criar produto' })).toBeDisabled();
  await finalize(office);
  await expect(number).toHaveValue('999');
  await open(office, 'Contas a Pagar');
  // The due date was typed before the correction and not again, so it has to have been kept.
  await expect(office.getByRole('row', { name: /Agro Equi/ })).toContainText('05/02/2031');
});
