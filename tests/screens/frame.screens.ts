/*
 * Photographs what surrounds the modules: the sign-in form and the sync centre. Each test waits
 * for what it is about to show.
 */
import { waitForSync } from '@tests/support/clinic-browser/wait-for-sync.ts';
import { test } from './photographer.ts';

test('sign-in', async ({ device, takePicture }) => {
  const page = await device.newPage();
  await page.goto('/');
  await page.getByLabel('Usuário (e-mail)').waitFor();
  await takePicture(page, 'sign-in');
});

test('sync centre', async ({ page, takePicture }) => {
  await page.goto('/');
  // The dialog is opened after the sync, so the picture doesn't catch it halfway.
  await waitForSync(page);
  await page.getByRole('button', { name: /^Abrir central de sincronização/ }).click();
  await page.getByRole('dialog').waitFor();
  await takePicture(page, 'sync-centre');
});
