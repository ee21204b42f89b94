/*
 * Locators and actions shared by the browser tests, which find things by role and visible name as
 * a user would.
 */
import type { Locator, Page } from '@playwright/test';

export function button(root: Page | Locator, name: string | RegExp): Locator {
  return root.getByRole('button', { name, exact: true });
}

/** Some screens offer the same act twice. */
export function press(root: Page | Locator, name: string | RegExp): Promise<void> {
  return button(root, name).first().click();
}

/** What the search in a field has found. */
export function offersOf(field: Locator): Locator {
  // Searched in the whole page, since the list needn't be inside the field's own element.
  return field.page().getByRole('listbox', { name: 'Encontrados' }).getByRole('option');
}

/**
 * The click itself waits for a first offer to appear.
 */
export async function choose(field: Locator, search: string): Promise<void> {
  await field.fill(search);
  await offersOf(field).first().click();
}

export function toast(page: Page, text: string): Locator {
  return page.getByRole('region', { name: 'Notificações' }).getByText(text);
}
