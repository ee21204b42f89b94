/*
 * Photographs every module as it opens and in the further states listed for it. Each pair of route
 * and state becomes a test of its own: it opens the route, waits for the sync, takes that state's
 * steps and then the picture. The helpers at the end hide what differs between a phone and a wide
 * screen, so that one list of steps serves all looks.
 */
import type { Page } from '@playwright/test';
import { waitForSync } from '@tests/support/clinic-browser/wait-for-sync.ts';
import { SAMPLE_NFE, writeNfe } from '@tests/support/nfe.ts';
import { isRouteKey, type RouteKey } from '@/app/modules.ts';
import { MODULE_SCREENS } from '@/shell/module-screens.ts';
import { test } from './photographer.ts';

/**
 * Leads from the freshly opened module to the state. The picture follows at once, so the steps
 * should end with that state on the screen.
 */
type Steps = (page: Page) => Promise<void>;

/** What a module's screen shows besides what it opens with: a new module adds its own here. */
const STATES: Partial<Record<RouteKey, Record<string, Steps>>> = {
  clientes: {
    search: (page) => page.getByRole('searchbox').fill('souza'),
    record: openFirstRow,
    edit: async (page) => {
      await openFirstRow(page);
      await press(page, 'Editar');
    },
    merge: async (page) => {
      await openFirstRow(page);
      await press(page, 'Unificar');
    },
    new: (page) => press(page, 'Novo cliente'),
    // Saved with nothing filled in, to show how the form turns it down.
    refused: async (page) => {
      await press(page, 'Novo cliente');
      await press(page, 'Salvar');
    },
  },
  animais: {
    record: openFirstRow,
    new: (page) => press(page, 'Novo animal'),
  },
  agenda: {
    selected: selectAppointment,
    edit: async (page) => {
      await selectAppointment(page);
      // The last of that name, as other buttons called the same may stand before it.
      await page.getByRole('button', { name: 'Editar', exact: true }).last().click();
    },
    'as-list': (page) => press(page, 'Lista'),
    new: (page) => press(page, 'Novo agendamento'),
  },
  vacinas: {
    record: openFirstRow,
    new: (page) => press(page, 'Registrar vacina'),
  },
  reproducao: {
    record: openFirstRow,
    cover: async (page) => {
      await openFirstRow(page);
      await press(page, 'Registrar cobertura');
    },
    new: (page) => press(page, 'Nova ficha'),
  },
  internacao: {
    places: (page) => press(page, 'Gerenciar baias'),
    new: (page) => press(page, 'Nova internação'),
    record: openStay,
    // Last: a phone then comes back to the patient for whom something is half typed.
    prescription: async (page) => {
      await openStay(page);
      await page.getByLabel('Tipo', { exact: true }).selectOption('medication');
      await page.getByLabel('Frequência').selectOption('bid');
      // Typed but not added, which leaves the form half filled.
      await page.getByLabel('Medicamento / item (catálogo)').fill('flunix');
    },
  },
  atendimentos: {
    record: openFirstRow,
    item: async (page) => {
      await openFirstRow(page);
      await press(page, 'Incluir item');
      await page.getByLabel('Buscar item').fill('flunix');
      // The choice is made from what the search offers, so the text has to be typed first.
      await page.getByRole('listbox').getByRole('option').first().click();
    },
    files: async (page) => {
      await openFirstRow(page);
      await pressInVisit(page, /^Anexos/);
    },
    prescription: async (page) => {
      await openFirstRow(page);
      await pressInVisit(page, /^Receituário/);
    },
  },
  catalogo: {
    record: openFirstRow,
    edit: async (page) => {
      await openFirstRow(page);
      await press(page, 'Editar');
    },
    new: (page) => press(page, 'Novo produto'),
    'write-off': (page) =>
      page
        .getByRole('button', { name: /^Dar baixa/ })
        .first()
        .click(),
    ledger: async (page) => {
      // Only describes the button. Nothing is looked up before the click, so a phone that lacks it
      // gets past this line.
      const rowButton = page.getByRole('button', { name: /^Ver movimentações/ }).first();
      // A wide screen has the button in the row. On a phone the way leads through the record and
      // its actions.
      if (!isPhone(page)) return rowButton.click();
      await openFirstRow(page);
      await press(page, 'Movimentações');
    },
    places: (page) => press(page, 'Locais de estoque'),
    correction: (page) => press(page, 'Corrigir histórico'),
  },
  financeiro: {
    detail: openCharge,
    payment: async (page) => {
      await openCharge(page);
      await page.getByRole('button', { name: 'Registrar pagamento' }).click();
      await page.getByLabel('Valor recebido (R$)').fill('100');
    },
  },
  servicos: {
    record: openFirstRow,
    new: (page) => press(page, 'Novo serviço'),
  },
  exames: {
    record: openFirstRow,
    new: (page) => press(page, 'Novo exame'),
  },
  'batch-closing': {
    selected: tickFarm,
    // The farm's items come first, since the review is of what is ticked.
    review: async (page) => {
      await tickFarm(page);
      await press(page, 'Revisar fechamento');
      await page.getByLabel('Tipo de cobrança').selectOption('installment');
      await page.getByLabel('Quantidade de parcelas').fill('3');
    },
  },
  importacaoxml: {
    invoice: openInvoice,
    link: async (page) => {
      await openInvoice(page);
      await page.getByRole('button', { name: 'Vincular' }).last().click();
    },
    create: async (page) => {
      await openInvoice(page);
      await page.getByRole('button', { name: 'Criar produto' }).last().click();
      await page.getByLabel(/^Venda fracionada/).check();
    },
    // Goes on while goods of the invoice are still without a product. The prices state presses the
    // same button after creating them.
    blocked: async (page) => {
      await openInvoice(page);
      await press(page, 'Revisar financeiro e finalizar');
    },
    prices: reviewInvoice,
    // Starts from the dialog at which reviewInvoice stops.
    bills: async (page) => {
      await reviewInvoice(page);
      await press(page, 'Manter preços atuais e revisar financeiro');
    },
    manual: (page) => press(page, 'Entrada manual'),
  },
  fornecedores: {
    record: (page) => page.getByText('Agropecuária').first().click(),
    new: (page) => press(page, 'Novo fornecedor'),
  },
  compras: {
    orders: (page) => press(page, 'Pedidos abertos'),
    order: async (page) => {
      await press(page, 'Pedidos abertos');
      await openFirstRow(page);
    },
    'add-product': async (page) => {
      await press(page, 'Pedidos abertos');
      await openFirstRow(page);
      await press(page, 'Incluir produto');
      await page.locator('.product-choice button').first().click();
    },
  },
  empresa: {
    // The name is emptied but not saved over: the picture shows the refusal.
    refused: async (page) => {
      await page.getByLabel('Razão Social').fill('');
      await press(page, 'Salvar');
    },
  },
  backup: {
    plan: async (page) => {
      const fixes = [{ encounterId: 'elsewhere' }];
      const plan = { planId: 'reparo-2025', fixes, merges: [], creates: [] };
      // The wait begins before the press and is awaited after it. Begun later, it could miss the
      // chooser; awaited here, it would never end.
      const chosen = page.waitForEvent('filechooser');
      await press(page, 'Escolher arquivo do plano');
      const buffer = Buffer.from(JSON.stringify(plan));
      await (await chosen).setFiles({ name: 'plano.json', mimeType: 'application/json', buffer });
    },
  },
  usuarios: {
    record: openFirstRow,
    new: (page) => press(page, 'Novo usuário'),
  },
};

// The filter also narrows the keys to routes, by which STATES can be read.
for (const route of Object.keys(MODULE_SCREENS).filter(isRouteKey)) {
  // Each route has at least its list, which needs no steps. A route without an entry in STATES
  // adds nothing to it.
  const states: Record<string, Steps> = { list: async () => {}, ...STATES[route] };
  for (const [state, open] of Object.entries(states)) {
    test(`${route} ${state}`, async ({ page, takePicture }) => {
      await page.goto(`/#${route}`);
      await waitForSync(page);
      await open(page);
      // The state's key ends up in the picture's name: search of clientes becomes clientes-search.
      await takePicture(page, `${route}-${state}`);
    });
  }
}

function isPhone(page: Page): boolean {
  // The looks are 390 and 1440 wide, so they fall clearly on either side. A page without a set
  // size counts as a phone.
  return (page.viewportSize()?.width ?? 0) < 768;
}

/** On a phone, what is seldom needed stands in a menu. */
async function press(page: Page, name: string): Promise<void> {
  // Hidden buttons of the same name are passed over, and the name must match in full.
  const button = page.getByRole('button', { name, exact: true }).filter({ visible: true }).first();
  const menu = page.getByRole('button', { name: 'Mais ações' }).filter({ visible: true }).first();
  // Waits for whichever of the two comes, because isVisible below answers at once and would take a
  // slow button for a missing one.
  await button.or(menu).first().waitFor();
  await ((await button.isVisible()) ? button : menu).click();
  const item = page.getByRole('menuitem', { name, exact: true });
  // After the menu was opened, the action itself is still to be chosen. Where the button did the
  // work there is normally no such item, and this does nothing.
  if (await item.isVisible()) await item.click();
}

/** A row of a table has a button for it; where there is room for a list only, the row is the button. */
async function openFirstRow(page: Page): Promise<void> {
  // Kept to the main content, since the name of the sync centre's button begins with the same
  // word.
  const content = page.locator('#erp-main-content');
  const opener = content.getByRole('button', { name: /^Abrir / });
  await opener.or(content.locator('button.erp-items__lines')).first().click();
}

async function selectAppointment(page: Page): Promise<void> {
  await page
    .getByTitle(/^Abrir detalhes de/)
    .first()
    .click();
}

async function openStay(page: Page): Promise<void> {
  await page.locator('.stay-row button').first().click();
}

/** On a phone, the buttons of a visit's foot lie in its menu. */
async function pressInVisit(page: Page, name: RegExp): Promise<void> {
  // The menu has to be open before its buttons can be pressed. A wide screen shows them right
  // away.
  if (isPhone(page)) await page.getByRole('button', { name: 'Mais ações' }).click();
  await page.getByRole('button', { name }).click();
  // Without this the picture could be taken before the dialog is there.
  await page.getByRole('dialog').waitFor();
}

async function openCharge(page: Page): Promise<void> {
  // The same two forms of a row as in openFirstRow, but with a narrower name, so that no other
  // opening button is hit.
  const opener = page.getByRole('button', { name: /^Abrir detalhes da cobrança/ });
  await opener.or(page.locator('button.erp-items__lines')).first().click();
  await page.getByRole('dialog').waitFor();
}

async function openInvoice(page: Page): Promise<void> {
  // Given straight to the input from memory, so no chooser opens and no file is needed on the
  // disk.
  await page.locator('input[type=file]').setInputFiles({
    name: 'nfe-48213-campo-alto.xml',
    mimeType: 'text/xml',
    buffer: Buffer.from(writeNfe(SAMPLE_NFE)),
  });
  // The one of an earlier picture may still be under review.
  const items = page.getByRole('table', { name: /^Itens da entrada/ });
  // Asked before the press, while the table can only be that of an earlier invoice. Afterwards it
  // could be the new one.
  const isInReview = await items.isVisible();
  await press(page, 'Analisar XML');
  // The earlier review has to be discarded before the new one can take its place.
  if (isInReview) await press(page, 'Descartar');
  await items.waitFor();
}

async function reviewInvoice(page: Page): Promise<void> {
  await openInvoice(page);
  // The first button of that name is passed over, and each of the others gets a product. The list
  // is taken once, after openInvoice has waited for the table.
  const [, ...unknown] = await page.getByRole('button', { name: 'Criar produto' }).all();
  for (const create of unknown) {
    await create.click();
    // Each creation is confirmed before the next one is begun.
    await press(page, 'Confirmar criação');
  }
  // With the products created, this leads on to the dialog that the callers expect to find open.
  await press(page, 'Revisar financeiro e finalizar');
  await page.getByRole('dialog').waitFor();
}

async function tickFarm(page: Page): Promise<void> {
  // The order matters: the filter leaves that client's items on the screen, and the button ticks
  // whatever is visible.
  await page.getByLabel('Cliente', { exact: true }).fill('haras');
  await press(page, 'Selecionar itens visíveis');
}
