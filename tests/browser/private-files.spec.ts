/*
 * Stores a web page with a script under a picture's name, then opens its address as a plain
 * navigation. The device key goes along as a header with the upload and the first fetch, which
 * must succeed; the navigation carries no such header and must get 401.
 */
import { expect, test } from '@playwright/test';
import { openDevice, registerClinic } from './clinic-devices.ts';

test('a web page that was uploaded as a picture runs nowhere, and its address opens nothing', async ({
  browser,
}) => {
  const page = await openDevice(browser);
  await registerClinic(page);
  // From here on a service worker controls the page, so the upload and the navigation happen with
  // it in place.
  await page.waitForFunction(() => navigator.serviceWorker.controller !== null);
  const address = await page.evaluate(async () => {
    const headers = { 'X-Device-Key': localStorage.getItem('erp:sync:device-key') ?? '' };
    const script = '<title>Foto</title><script>document.title = "Executada"</script>';
    const form = new FormData();
    form.set('file', new File([script], 'estrela.png', { type: 'text/html' }));
    form.set('entityType', 'animals');
    form.set('entityId', 'estrela');
    const upload = await fetch('/__sync_api__/upload/photo', { method: 'POST', headers, body: form });
    const { publicUrl } = await upload.json();
    // As the application does to show it.
    if (!(await (await fetch(publicUrl, { headers })).text()).includes('Foto'))
      throw new Error('Not stored.');
    return publicUrl;
  });

  const opened = await page.goto(address);
  expect(opened?.status()).toBe(401);
  // "Foto" here would mean that the page was shown, "Executada" that its script ran as well.
  expect(await page.title()).toBe('');
});
