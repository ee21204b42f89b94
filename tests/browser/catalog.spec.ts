/*
 * Follows products, services and exams through their forms, from creation to later edits. The
 * product tests are mostly about stock and prices that change in more than one place: on two
 * devices that meet through the server, or in two windows of one browser that share their data.
 * Each edit must keep what the other side saved, and a stock count that rests on an outdated
 * figure must be stopped. The last two tests cover renaming a product that has past sales, and the
 * step-by-step exam form.
 */
import { expect, type Locator, type Page, test } from '@playwright/test';
import { SAMPLE_PASSWORD } from '@tests/support/clinic/staff.ts';
import { DEVELOPMENT_ORIGIN } from '@tests/support/clinic-browser/address.ts';
import { openDevice, openWindow, registerClinic, signIn, synchronize } from './clinic-devices.ts';
import { acceptLegalDocuments, enterNewClinic } from './first-access.ts';
import { button, press } from './page-parts.ts';

const FLUNIXIN = 'Flunixin 50 mL';

/**
 * The text may stand anywhere in the row. The locator is evaluated at each use, so it also follows
 * a row that is drawn again.
 */
function rowOf(page: Page, name: string): Locator {
  return page.getByRole('table', { name: 'Produtos' }).getByRole('row').filter({ hasText: name });
}

/**
 * Opens and fills the form but doesn't save it, so the caller can go on editing or check a refusal
 * first. Labels are matched exactly, because a plain match would also accept longer labels that
 * contain the text.
 */
async function register(page: Page, fields: Record<string, string>): Promise<void> {
  await press(page, 'Novo produto');
  await page.getByLabel('DCB / categoria').fill('AINE´s');
  for (const [label, text] of Object.entries(fields))
    await page.getByLabel(label, { exact: true }).fill(text);
}

test('a vet finds what was counted, moved to the truck and broken there, on every device', async ({
  browser,
}) => {
  const office = await openDevice(browser);
  const login = await registerClinic(office);
  await press(office, 'Abrir módulo Produtos');
  await register(office, {
    'Nome *': FLUNIXIN,
    'Preço de venda atual': '57,90',
    'Custo inicial': '35',
    'Saldo estoque total': '12',
  });
  await office.reload();
  // Nothing has been saved yet, so the value can only come from a draft that outlived the reload.
  await expect(office.getByLabel('Saldo estoque total')).toHaveValue('12');
  await press(office, 'Adicionar forma de venda');
  // Row 0 is skipped. Row 1 is the unit that sells the product itself, row 2 the one just added.
  // The cast is needed because map gives an array of unknown length.
  const [bottle, millilitre] = [1, 2].map((place) =>
    office.locator('.sale-units').getByRole('row').nth(place),
  ) as [Locator, Locator];
  await millilitre.getByLabel('Nome comercial').fill('Flunixin (mL)');
  await millilitre.getByLabel('Fator base').fill('50');
  await millilitre.getByLabel('Preço').fill('1,60');
  await office.locator('input[type=file]').setInputFiles({
    name: 'frasco.jpg',
    mimeType: 'image/jpeg',
    // A picture of one pixel, under a wrong name.
    buffer: Buffer.from(
      'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
      'base64',
    ),
  });
  await expect(office.getByRole('listitem').filter({ hasText: 'frasco.jpg' })).toBeVisible();
  await press(office, 'Salvar');
  // An opening stock of 12 counts as a manual adjustment, so the first save is refused until a
  // reason is given.
  await expect(office.getByRole('alert').first()).toContainText(
    'Informe o motivo do ajuste manual de estoque.',
  );
  await office.getByLabel('Motivo do ajuste manual de estoque').fill('Primeira contagem');
  await press(office, 'Salvar');
  await expect(office.getByText('Produto cadastrado com sucesso.')).toBeVisible();
  // This row was never filled in by hand: it takes its name and price from the product.
  await expect(bottle.getByLabel('Nome comercial')).toHaveValue(FLUNIXIN);
  await expect(bottle.getByLabel('Preço')).toHaveValue('57,90');
  await press(office, 'Voltar lista');

  await press(office, 'Locais de estoque');
  await office.getByRole('dialog').getByLabel('Nome').fill('Caminhão 1');
  await press(office, 'Adicionar');
  await expect(office.getByText('Caminhão 1 — Caminhão / Veículo')).toBeVisible();
  await press(office, 'Fechar');
  await press(office, `Transferir estoque de ${FLUNIXIN} entre locais`);
  await office.getByLabel('Para (destino)').selectOption('Caminhão 1 — Caminhão / Veículo');
  await office.getByLabel('Quantidade a transferir').fill('6');
  await press(office, 'Transferir');
  // A transfer only moves stock: 6 go to the truck and the total stays at 12.
  await expect(office.getByText(`Transferência registrada: 6 un de ${FLUNIXIN}.`)).toBeVisible();

  // The write-off is made without a network and must show in the list at once, before any
  // synchronization.
  await office.context().setOffline(true);
  await press(office, `Dar baixa em estoque de ${FLUNIXIN}`);
  await office.getByLabel('Motivo da baixa').selectOption('Quebra');
  // The option's label includes the stock at that place, so choosing it also checks that the 6
  // have arrived in the truck.
  await office.getByLabel('Local de estoque').selectOption('Caminhão 1 · 6 un');
  await office.getByLabel('Quantidade a baixar').fill('2,5');
  await press(office, 'Registrar baixa');
  // 12 - 2.5 = 9.5, the total over all places.
  await expect(rowOf(office, FLUNIXIN)).toContainText('9,5 fís');
  await office.context().setOffline(false);
  await synchronize(office);

  const stable = await openDevice(browser);
  await signIn(stable, login);
  await press(stable, 'Abrir módulo Produtos');
  await expect(rowOf(stable, FLUNIXIN)).toContainText('9,5 fís');
  await press(stable, `Ver movimentações de estoque de ${FLUNIXIN}`);
  const ledger = stable.getByRole('dialog');
  // The count, the transfer and the write-off together leave four entries.
  await expect(ledger).toContainText('4 lançamento(s) — 1 entrada(s), 1 saída(s), 2 ajuste(s)');
  // The write-off was the last movement and stands first, so the newest entry is at the top.
  await expect(ledger.getByRole('row').nth(1)).toContainText('2,50 un');
  await expect(ledger.getByRole('row').nth(1)).toContainText('Baixa de estoque — Quebra');

  // The shelf is counted right after the office has thrown something away.
  await stable.keyboard.press('Escape');
  await press(stable, `Abrir ficha de ${FLUNIXIN}`);
  // The edit begins while this device still shows 9.5; the office's write-off comes only after
  // that.
  await press(stable, 'Editar');
  await press(office, `Dar baixa em estoque de ${FLUNIXIN}`);
  await office.getByLabel('Quantidade a baixar').fill('0,5');
  await press(office, 'Registrar baixa');
  await expect(rowOf(office, FLUNIXIN)).toContainText('9 fís');
  await synchronize(office);
  // A count states a total, not a difference. The office's 0.5 already brings 9.5 down to 9;
  // taking the count as another 0.5 less would end at 8.5.
  await stable.getByLabel('Saldo estoque total').fill('9');
  await stable.getByLabel('Motivo do ajuste manual de estoque').fill('Contagem');
  await press(stable, 'Salvar');
  await expect(stable.getByText('Produto atualizado com sucesso.')).toBeVisible();
  await press(stable, 'Voltar lista');
  await expect(rowOf(stable, FLUNIXIN)).toContainText('9 fís');
  await synchronize(stable);
  // Checked again after the synchronization, since that is when the movements of both devices come
  // together.
  await expect(rowOf(stable, FLUNIXIN)).toContainText('9 fís');
});

test('of two windows on one product neither undoes the other', async ({ browser }) => {
  const first = await openDevice(browser);
  await registerClinic(first);
  await press(first, 'Abrir módulo Produtos');
  await register(first, { 'Nome *': FLUNIXIN, 'Preço de venda atual': '50' });
  await press(first, 'Salvar');
  const second = await openWindow(first.context());
  await press(second, 'Abrir módulo Produtos');
  await press(second, `Abrir ficha de ${FLUNIXIN}`);
  // Both windows enter the edit before either saves, so the second one's form still holds the old
  // price of 50.
  await press(first, 'Editar');
  await press(second, 'Editar');

  await first.getByLabel('Preço de venda atual').fill('60');
  await press(first, 'Salvar');
  await expect(first.getByText('Produto atualizado com sucesso.')).toBeVisible();
  // Only the name is changed here. Saving must not write back the untouched 50 over the 60 saved
  // by the first window.
  await second.getByLabel('Nome *', { exact: true }).fill('Flunixin meglumina');
  await press(second, 'Salvar');
  await expect(second.getByText('Produto atualizado com sucesso.')).toBeVisible();
  for (const page of [first, second]) {
    // Both fields belong to the sale unit, which has to follow the product's name and price. The
    // price label is matched exactly, because "Preço de venda atual" contains it too.
    await expect(page.getByLabel('Nome comercial')).toHaveValue('Flunixin meglumina');
    await expect(page.getByLabel('Preço', { exact: true })).toHaveValue('60');
  }

  await press(second, 'Editar');
  // Left unsaved while the first window saves a price of 70. The reload then has to bring this
  // name back from the draft.
  await second.getByLabel('Nome comercial').fill('Flunixin frasco');
  await press(first, 'Editar');
  await first.getByLabel('Preço de venda atual').fill('70');
  await press(first, 'Salvar');
  await expect(first.getByLabel('Preço', { exact: true })).toHaveValue('70');
  // The phone ends the browser.
  await second.reload();
  await expect(second.getByLabel('Nome comercial')).toHaveValue('Flunixin frasco');
  await press(second, 'Salvar');
  await expect(first.getByLabel('Nome comercial')).toHaveValue('Flunixin frasco');
  // The restored draft was begun at a price of 60, yet saving it must leave the 70 alone.
  await expect(first.getByLabel('Preço', { exact: true })).toHaveValue('70');

  // Stock and reason are filled in together, since a changed stock isn't saved without a reason.
  const count = async (page: Page, stock: string) => {
    await page.getByLabel('Saldo estoque total').fill(stock);
    await page.getByLabel('Motivo do ajuste manual de estoque').fill('Contagem');
  };
  for (const page of [first, second]) await press(page, 'Editar');
  // Both counts are typed before either is saved, so the 11 rests on a stock that the first window
  // is about to replace.
  await count(second, '11');
  await count(first, '10');
  await press(first, 'Salvar');
  // The field goes away when the save is through. Without this wait the second save could overtake
  // the first, and the other window would get the conflict.
  await expect(first.getByLabel('Motivo do ajuste manual de estoque')).toBeHidden();
  await press(second, 'Salvar');
  // Unlike name and price, two counts can't be merged: the save is held back and the stock now
  // stored is shown. The message may appear more than once, hence the last one.
  await expect(
    second.getByText('Mudou enquanto isso. Agora: 10. Confira antes de salvar.').last(),
  ).toBeVisible();
  // Counting again after the message settles the conflict, and this time the value is accepted.
  await count(second, '9');
  await press(second, 'Salvar');
  // The first window takes over the new stock without a reload.
  await expect(first.getByLabel('Saldo estoque total')).toHaveValue('9');
});

test('past sales follow a product that gets another name, once the password confirms it', async ({
  page,
}) => {
  // The same clinic at each run: which products it has sold goes by the day.
  await page.clock.setSystemTime('2026-03-10T13:00:00.000Z');
  await page.goto(`${DEVELOPMENT_ORIGIN}/tests/browser/sample-clinic.html?clients=40&years=1`);
  await page.getByRole('link', { name: 'Abrir o sistema' }).click();
  await page.getByLabel('Usuário (e-mail)').fill('marina');
  await page.getByLabel('Senha', { exact: true }).fill(SAMPLE_PASSWORD);
  await page.keyboard.press('Enter');
  await acceptLegalDocuments(page);
  await press(page, 'Abrir módulo Produtos');
  await page.getByRole('searchbox').fill('influenza');
  await press(page, /^Abrir ficha de Vacina influenza/);
  await press(page, 'Editar');
  await page.getByLabel('Nome *', { exact: true }).fill('Vacina tríplice');
  await press(page, 'Salvar');
  // Saving a new name for this product isn't enough: a question has to be answered and the
  // password given before the change is made.
  await press(page, 'Sim, prosseguir');
  await page.getByRole('dialog').getByLabel('Senha').fill(SAMPLE_PASSWORD);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Produto atualizado com sucesso.')).toBeVisible();

  await press(page, 'Voltar lista');
  await press(page, 'Limpar filtros');
  await press(page, 'Corrigir histórico');
  // Several entries may carry the new name. A locator that matches more than one element can't be
  // clicked, so the first is taken.
  const renamed = page
    .getByRole('dialog')
    .getByRole('listitem')
    .filter({ hasText: 'Vacina tríplice' })
    .first();
  await press(renamed, 'Corrigir este produto');
  await page.getByLabel('Manter este produto').check();
  await press(page, 'Próximo');
  await page.getByLabel('Motivo da correção').fill('Nome genérico');
  await press(page, 'Aplicar correção');
  await expect(page.getByText('Correção aplicada com sucesso.')).toBeVisible();
});

test('a service and an exam go from their creation to an edit', async ({ page }) => {
  await enterNewClinic(page);
  await press(page, 'Abrir módulo Serviços');
  await press(page, 'Novo serviço');
  // Stands for whichever dialog is open at the time, so it serves the service form and later the
  // exam form.
  const form = page.getByRole('dialog');
  // The clinic is new, so numbering starts at 1.
  await expect(form.getByLabel('Código')).toHaveValue('SERV-000001');
  await form.getByLabel('Nome').fill('Consulta');
  await form.getByLabel('Preço de venda').fill('1.500,00');
  await press(form, 'Salvar');
  // Found by name, so the same locator still points at the service after its category has changed.
  const service = page.getByRole('row').filter({ hasText: 'Consulta' });
  await expect(service).toContainText('R$ 1.500,00');
  await press(service, 'Abrir ficha de Consulta');
  await form.getByLabel('Categoria').fill('Clínica');
  await press(form, 'Salvar');
  await expect(service).toContainText('Clínica');

  await press(page, 'Abrir módulo Exames');
  await press(page, 'Novo exame');
  // A double click goes on by one step, and saves nothing.
  await button(form, 'Continuar').dblclick();
  // Had the second click landed on the save button, the form would already complain about the
  // missing type.
  await expect(form).not.toContainText('Selecione o tipo do exame.');
  await form.getByLabel('Venda').fill('80');
  await press(form, 'Salvar');
  // The type belongs to the step that was passed over. The refused save leads back there, where
  // name and type can be filled in before going on again.
  await expect(form).toContainText('Selecione o tipo do exame.');
  await form.getByLabel('Exame').fill('Hemograma');
  await form.getByLabel('Tipo').selectOption('Laboratorial');
  await press(form, 'Continuar');
  await press(form, 'Salvar');
  // The dialog stays open after saving and shows the new exam with its code, so the edit can start
  // from there.
  await expect(form).toContainText('EXAM-000001');
  await press(form, 'Editar');
  await form.getByLabel('Status').selectOption('Inativo');
  await press(form, 'Continuar');
  await press(form, 'Salvar');
  await press(form, 'Fechar');
  await expect(page.getByRole('row').filter({ hasText: 'Hemograma' })).toContainText('Inativo');
});
