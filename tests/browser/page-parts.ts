import type { Locator, Page } from '@playwright/test';

export function button(root: Page | Locator, name: string | RegExp): Locator {
  return root.getByRole('button', { name, exact: true });
}

/** Some screens offer the same act twice. */
export function press(root: Page | Locator, name: string | RegExp): Promise<void> {
  return button(root, name).first().click();
}

export function toast(page: Page, text: string): Locator {
  return page.getByRole('region', { name: 'Notificações' }).getByText(text);
}
