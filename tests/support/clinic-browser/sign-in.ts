import type { Page } from '@playwright/test';
import { SAMPLE_PASSWORD } from '../clinic/staff.ts';

/** The clinic's owner signs in at a device that knows her. */
export async function signIn(page: Page): Promise<void> {
  await page.goto('/');
  await fillSignIn(page);
  await page.keyboard.press('Enter');
}

export async function fillSignIn(page: Page): Promise<void> {
  await page.getByLabel('Usuário (e-mail)').fill('marina');
  await page.getByLabel('Senha', { exact: true }).fill(SAMPLE_PASSWORD);
}
