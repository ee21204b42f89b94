import type { Page } from '@playwright/test';
import { SAMPLE_PASSWORD } from '../clinic/staff.ts';

/** The clinic's owner sits down at a device where nobody is signed in. */
export async function signIn(page: Page): Promise<void> {
  await page.goto('/');
  await page.getByLabel('Usuário (e-mail)').fill('marina');
  await page.getByLabel('Senha', { exact: true }).fill(SAMPLE_PASSWORD);
  await page.keyboard.press('Enter');
}
