/*
 * Bundles the component gallery and runs it in an otherwise empty page, in the theme of the
 * current look.
 */
import { openEmptyPage } from '@tests/support/clinic-browser/clinic-profile.ts';
import { buildPageScript } from '@tests/support/clinic-browser/page-script.ts';
import { ORIGIN } from './looks.ts';
import { test } from './photographer.ts';

test('components', async ({ device, look, takePicture }) => {
  const { code, styles } = await buildPageScript('tests/browser/gallery.tsx');
  const page = await openEmptyPage(device, ORIGIN);
  await page.setContent(`<html data-theme="${look.theme}"><div id="root"></div></html>`);
  await page.addStyleTag({ content: styles });
  // Last, because the script needs the root element and should find its styles in place.
  await page.addScriptTag({ content: code });
  await takePicture(page, 'components');
  await page.close();
});
