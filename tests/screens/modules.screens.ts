import type { Page } from '@playwright/test';
import type { RouteKey } from '@/app/modules.ts';
import { MODULE_SCREENS } from '@/shell/module-screens.ts';
import { test } from './photographer.ts';

type Steps = (page: Page) => Promise<void>;

/** What a module's screen shows besides what it opens with. */
const STATES: Partial<Record<RouteKey, Record<string, Steps>>> = {
  clientes: {
    search: (page) => page.getByRole('searchbox').fill('souza'),
    record: openFirstRow,
    edit: async (page) => {
      await openFirstRow(page);
      await press(page, 'Editar');
    },
    new: (page) => press(page, 'Novo cliente'),
  },
  animais: {
    record: openFirstRow,
    new: (page) => press(page, 'Novo animal'),
  },
  usuarios: {
    record: openFirstRow,
    new: (page) => press(page, 'Novo usuário'),
  },
};

for (const route of Object.keys(MODULE_SCREENS)) {
  const states: Record<string, Steps> = { list: async () => {}, ...STATES[route as RouteKey] };
  for (const [state, open] of Object.entries(states)) {
    test(`${route} ${state}`, async ({ clinic, takePicture }) => {
      const page = await clinic.newPage();
      await page.goto(`/#${route}`);
      await page.locator('#erp-main-content').waitFor();
      await open(page);
      await takePicture(page, `${route}-${state}`);
      await page.close();
    });
  }
}

async function press(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name, exact: true }).first().click();
}

/** A row of a table has a button for it; where there is room for a list only, the row is the button. */
async function openFirstRow(page: Page): Promise<void> {
  const content = page.locator('#erp-main-content');
  const opener = content.getByRole('button', { name: /^Abrir / });
  await opener.or(content.locator('button.erp-items__lines')).first().click();
}
