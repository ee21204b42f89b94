/*
 * Photographs the sign-in form in a new page, once its e-mail field shows.
 */
import { test } from './photographer.ts';

test('sign-in', async ({ device, takePicture }) => {
  const page = await device.newPage();
  await page.goto('/');
  await page.getByLabel('Usuário (e-mail)').waitFor();
  await takePicture(page, 'sign-in');
});
