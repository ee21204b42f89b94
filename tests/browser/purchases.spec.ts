/*
 * Follows purchase orders through the screens, from a product that runs short to a closed order,
 * and between devices of one clinic. The tests work through what the user sees, while a second
 * window or a device that pushes records straight to the server plays the colleague. Much rests on
 * order: a change is made while a password is asked for, or news is held back until a button has
 * been pressed. The last test follows a supplier from a half-typed form to another device, and
 * into the entry of goods there.
 */
import { expect, type Page, test } from '@playwright/test';
import { aProduct } from '@tests/support/records.ts';
import { createEmptyPurchaseOrder } from '@/purchasing/model/order.ts';
import { joinClinic, openDevice, PASSWORD, registerClinic, signIn, synchronize } from './clinic-devices.ts';
import { enterNewClinic } from './first-access.ts';
import { press } from './page-parts.ts';
import { readPrinted } from './print-windows.ts';

/** A product of which the clinic has less than it wants to have. */
async function registerProduct(page: Page, name: string, fields: Record<string, string>): Promise<void> {
  await press(page, 'Novo produto');
  await page.getByLabel('DCB / categoria').fill('AINE´s');
  await page.getByLabel('Nome *').fill(name);
  for (const [label, text] of Object.entries(fields)) {
    // Several fields can answer to one label, and Playwright refuses to fill an ambiguous one, so
    // the first is taken.
    await page.getByLabel(label, { exact: true }).first().fill(text);
  }
  await press(page, 'Salvar');
  // The message about the previous product may still be showing when the next one is saved; the
  // last is the one meant.
  await expect(page.getByText('Produto cadastrado com sucesso.').last()).toBeVisible();
  await press(page, 'Voltar lista');
}

test('what runs out is ordered, corrected, approved, received in two parts and closed', async ({ page }) => {
  await enterNewClinic(page);
  await press(page, 'Abrir módulo Produtos');
  const price = { 'Preço de venda atual': '50', 'Custo inicial': '20' };
  const supplied = { Fornecedor: 'Equivet do Sul', 'Ponto de reposição': '10' };
  // Flunixin has a reorder point and a supplier, so it is recommended. Dipirona gets neither, and
  // has to be added to the order by hand further down.
  await registerProduct(page, 'Flunixin', { ...price, ...supplied });
  await registerProduct(page, 'Dipirona', price);
  await press(page, 'Abrir módulo Fornecedores');
  await press(page, 'Novo fornecedor');
  await page.getByRole('textbox', { name: 'Razão social' }).fill('Equivet do Sul');
  await page.getByLabel('CNPJ / CPF').fill('11.222.333/0001-81');
  await press(page, '3. Comercial');
  await page.getByLabel('Prazo (dias)').fill('21');
  await press(page, 'Salvar');
  await expect(page.getByText('Fornecedor cadastrado.')).toBeVisible();

  await press(page, 'Abrir módulo Compras');
  // The menu, which the mouse has opened, lies over it.
  await page.getByRole('checkbox', { name: 'Selecionar Flunixin' }).press('Space');
  await press(page, 'Gerar pedido');
  const order = page.getByRole('dialog', { name: /^Pedido PC-/ });
  // The 21 days come from the supplier's own record, filled in above.
  await expect(order.getByLabel('Prazo de pagamento')).toHaveValue('21');
  // Another has answered with a better price: its name takes the place of the proposed one.
  await order.getByLabel('Fornecedor', { exact: true }).click();
  // Typed key by key, since fill would empty the field itself and hide whether the click had made
  // the old name ready to be replaced.
  await page.keyboard.type('Campo Alto');
  await expect(order.getByLabel('Fornecedor', { exact: true })).toHaveValue('Campo Alto');
  await order.getByLabel('Quantidade de Flunixin').fill('12,5');
  // Supplier and quantity are changed but not saved, and an order can't be approved in that state.
  await expect(order.getByRole('button', { name: 'Aprovar' })).toBeDisabled();

  await press(order, 'Incluir produto');
  const choice = page.getByRole('dialog', { name: 'Incluir produto no pedido' });
  await choice.getByRole('button', { name: /^Dipirona/ }).click();
  await choice.getByLabel(/^Quantidade/).fill('4');
  // Typed over, what was chosen before isn't meant.
  const search = choice.getByRole('searchbox');
  // The search text no longer fits Dipirona, which drops the choice: adding must now be refused,
  // although a product and a quantity had been given.
  await search.fill('Soro');
  await expect(choice.getByText(/^Nenhum produto ativo encontrado/)).toBeVisible();
  await press(choice, 'Incluir produto');
  await expect(choice.getByText('Selecione um produto ativo do catálogo.').first()).toBeVisible();
  await search.fill('');
  // The quantity outlives the detour through the other search.
  await expect(choice.getByLabel('Quantidade (UN)')).toHaveValue('4');
  // Enter in the search adds the product. The total proves which one and how many: 12,5 × 20 for
  // Flunixin is 250, 4 × 20 for Dipirona is 80, together 330.
  await search.press('Enter');
  await expect(order.getByText('Total R$ 330,00', { exact: true })).toBeVisible();
  // Two instalments are no term of 3060 days.
  await order.getByLabel('Prazo de pagamento').fill('30/60');
  await press(order, 'Salvar alterações');
  await expect(order.getByText(/informe só o número/i).first()).toBeVisible();
  // A number with its unit is accepted, and the printed order has to show it later.
  await order.getByLabel('Prazo de pagamento').fill('28 dias');
  await press(order, 'Salvar alterações');
  await expect(page.getByText(/^Pedido PC-\S+ atualizado\.$/)).toBeVisible();

  // In a field, Enter takes no step.
  await order.getByLabel('Fornecedor', { exact: true }).press('Enter');
  // This only brings up the question for the password, which stays unanswered while the colleague
  // works.
  await press(order, 'Aprovar');
  // What a colleague changes while the password is typed isn't approved unread.
  const colleague = await page.context().newPage();
  await colleague.goto('/#compras');
  await press(colleague, 'Pedidos abertos');
  await press(colleague, /^Abrir pedido/);
  await colleague.getByLabel('Desconto de Dipirona').fill('5');
  await press(colleague, 'Salvar alterações');
  await expect(colleague.getByText(/^Pedido PC-\S+ atualizado\.$/)).toBeVisible();
  await press(colleague.getByRole('dialog'), 'Fechar');
  await page.getByRole('dialog', { name: 'Confirmar identidade' }).getByLabel('Senha').fill(PASSWORD);
  await press(page, 'Confirmar');
  // The approval didn't go through. The order shows the colleague's discount instead, 330 less 5,
  // and has to be approved again.
  await expect(order.getByText('Total R$ 325,00', { exact: true })).toBeVisible();
  await expect(page.getByText(/acabou de ser alterado/)).toBeVisible();
  // No password is typed this time; the identity confirmed a moment ago still counts.
  await press(order, 'Aprovar');
  await press(order, 'Enviar');

  const received = (name: string) => order.getByLabel(`Quantidade recebida de ${name}`);
  // Flunixin arrives in full while the 4 of Dipirona are outstanding, so the order as a whole is
  // only partly received.
  await received('Flunixin').fill('12,5');
  await press(order, 'Registrar recebimento');
  await expect(order.getByText('Recebido parcial', { exact: true })).toBeVisible();
  await received('Dipirona').fill('4');
  await press(order, 'Registrar recebimento');
  await expect(order.getByRole('button', { name: 'Fechar pedido' })).toBeVisible();
  // The other half of a double click closes nothing.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  // The "s" lets the pattern run across line breaks, as supplier and term stand apart on the
  // paper.
  expect(await readPrinted(page, () => press(order, 'Imprimir / PDF'))).toMatch(/Campo Alto.*28 dia/s);
  // In another window it is over, and this one must not go on with it.
  await press(colleague, 'Fechar pedido');
  await expect(order.getByText('Fechado', { exact: true })).toBeVisible();
  // Exact, because "Fechar" alone would also match a button named "Fechar pedido".
  await order.getByRole('button', { name: 'Fechar', exact: true }).click();
  await expect(page.getByText('Nenhum pedido em aberto')).toBeVisible();
});

test('what a colleague has just ordered is not ordered again', async ({ browser, baseURL }) => {
  const office = await openDevice(browser);
  const colleague = await joinClinic(baseURL ?? '', await registerClinic(office));
  const product = aProduct({ reorderPoint: 8 });
  await colleague.push('products', { ...product });
  await press(office, 'Abrir módulo Compras');
  // The office must know the product before the pulls are held back, or there would be nothing to
  // select.
  await synchronize(office);
  await office.getByRole('checkbox', { name: 'Selecionar Flunixin' }).press('Space');
  const line = {
    id: 'line',
    productId: product.id,
    productName: product.name,
    unit: 'UN',
    quantityOrdered: 9,
  };
  // Heard of before the button is pressed, the colleague's order would take the goods off the list by itself.
  let hearNews = () => {};
  // The executor runs at once, so hearNews is the real resolver before anybody can call it. The
  // empty function above only gives the variable a value from the start.
  const pressed = new Promise<void>((resolve) => {
    hearNews = resolve;
  });
  // Must be in place before the colleague's order is pushed. Pulls wait here until the button is
  // pressed; afterwards the promise is settled and later ones pass without delay.
  await office.route('**/sync/pull', async (route) => {
    await pressed;
    await route.continue();
  });
  await colleague.push('purchaseOrders', { ...createEmptyPurchaseOrder(), id: 'order', items: [line] });
  await press(office, 'Gerar pedido');
  // Released now, the pull brings the order for 9 units. The office must then name the product as
  // already ordered and drop the recommendation, instead of making a second order.
  hearNews();
  await expect(office.getByText(/^Flunixin acabou de ser pedido/)).toBeVisible();
  await expect(office.getByText('Nenhuma recomendação pendente')).toBeVisible();
});

test('a half-typed supplier waits, and reaches the other devices once it is saved', async ({ browser }) => {
  const office = await openDevice(browser);
  const login = await registerClinic(office);
  await press(office, 'Abrir módulo Fornecedores');
  await press(office, 'Novo fornecedor');
  await office.getByRole('textbox', { name: 'Razão social' }).fill('Campo Alto Distribuidora');
  await office.getByLabel('CNPJ / CPF').fill('11.222.333/0001-82');
  await office.goto('/#agenda');
  // Without this wait, the check below could find the old form before it was ever left.
  await expect(office.getByRole('heading', { level: 1, name: 'Agenda' })).toBeVisible();
  await office.goto('/#fornecedores');
  await expect(office.getByRole('textbox', { name: 'Razão social' })).toHaveValue('Campo Alto Distribuidora');
  // Saved from the third step, with a wrong last digit in a field of another step.
  await press(office, '3. Comercial');
  await press(office, 'Salvar');
  await expect(office.getByText('CNPJ inválido — confira os dígitos.').first()).toBeVisible();
  // Filling needs a visible field, so the refused save must have led back to the step with the
  // mistake. That is why the third step is opened once more below.
  await office.getByLabel('CNPJ / CPF').fill('11.222.333/0001-81');
  await press(office, '3. Comercial');
  await press(office, 'Salvar');
  await expect(office.getByText('Fornecedor cadastrado.')).toBeVisible();
  // The server must have the supplier before the second device signs in and looks for it.
  await synchronize(office);

  const stable = await openDevice(browser);
  await signIn(stable, login);
  await press(stable, 'Abrir módulo Fornecedores');
  // Digits without dots find a number that was saved with them.
  await stable.getByRole('searchbox').fill('11222333');
  await expect(stable.getByRole('row', { name: /Campo Alto Distribuidora/ })).toBeVisible();

  // One name may begin with another's: nothing is filled in before it was typed to its end.
  await press(stable, 'Abrir módulo Importação XML');
  await stable.getByRole('button', { name: 'Entrada manual', exact: true }).press('Space');
  const entry = stable.getByRole('main');
  const name = entry.getByRole('combobox', { name: 'Fornecedor *' });
  // On its way the typing passes through the whole name of the registered supplier, whose number
  // must not be filled in at that moment.
  await name.pressSequentially('Campo Alto Distribuidora do Sul');
  await name.press('Tab');
  await expect(name).toHaveValue('Campo Alto Distribuidora do Sul');
  await expect(entry.getByLabel('CNPJ/CPF')).toHaveValue('');
  // Capitals make no difference to the match, which is made by the time the field is left.
  await name.fill('campo alto distribuidora');
  await name.press('Tab');
  await expect(entry.getByLabel('CNPJ/CPF')).toHaveValue('11.222.333/0001-81');
  // Another's name typed over it doesn't keep its number, or the debt would be owed to the first.
  await name.fill('Equivet do Sul');
  await name.press('Tab');
  await expect(entry.getByLabel('CNPJ/CPF')).toHaveValue('');
});
