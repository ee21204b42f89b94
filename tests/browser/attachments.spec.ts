/*
 * Follows attachments through a visit: a file that is refused, two that are accepted, a
 * description, a look at the PDF, and saving. All of it happens offline, after the page was loaded
 * and the visit begun with a network. At the end the visit is opened again to show that files and
 * description were kept.
 */
import { expect, test } from '@playwright/test';
import { buildPdf } from '@tests/support/pdf-files.ts';
import { enterNewClinic } from './first-access.ts';
import { waitForKeptFiles } from './kept-files.ts';
import { press } from './page-parts.ts';

const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);
/**
 * Two texts, a page for each, so that the viewer has a second page to show.
 */
const REPORT = Buffer.from(buildPdf(['Hemograma', 'Assinado']));

test('a report and a picture are attached, looked at without a network, and kept with the visit', async ({
  context,
  page,
}) => {
  await enterNewClinic(page);
  await press(page, 'Abrir módulo Atendimentos');
  await press(page, 'Novo atendimento');
  await press(page, 'Iniciar atendimento');
  // Has to come before the network is cut, as nothing can be fetched afterwards.
  await waitForKeptFiles(page);
  await context.setOffline(true);
  await page.getByRole('button', { name: /^Anexos/ }).click();
  const dialog = page.getByRole('dialog', { name: /^Anexos/ });
  const picker = dialog.locator('input[type=file]').first();
  // The bytes of a picture under the name and type of a PDF: the content is checked, not just the
  // label.
  await picker.setInputFiles({ name: 'exame.pdf', mimeType: 'application/pdf', buffer: PICTURE });
  await expect(page.getByText('Assinatura do arquivo não confere com o tipo permitido.')).toBeVisible();
  // The larger one takes longer to check and store.
  await picker.setInputFiles([
    { name: 'casco.png', mimeType: 'image/png', buffer: Buffer.concat([PICTURE, Buffer.alloc(8_000_000)]) },
    { name: 'hemograma.pdf', mimeType: 'application/pdf', buffer: REPORT },
  ]);
  await expect(dialog.getByText('Todos os 2 anexos abrem sem internet.')).toBeVisible();
  // The order of choosing must hold, even though the small PDF could be finished first.
  await expect(dialog.getByText(/^(casco\.png|hemograma\.pdf)$/)).toHaveText(['casco.png', 'hemograma.pdf']);
  await expect(dialog.getByRole('img', { name: 'Imagem anexada: casco.png' })).toBeVisible();
  await dialog.getByLabel('Descrição de hemograma.pdf').fill('Anemia leve');

  await dialog.getByRole('button', { name: 'Abrir anexo hemograma.pdf' }).last().click();
  const viewer = page.getByRole('dialog', { name: 'hemograma.pdf' });
  await expect(viewer.getByRole('img', { name: 'Página 2 do anexo hemograma.pdf' })).toBeVisible();
  await viewer.getByRole('button', { name: 'Fechar', exact: true }).click();
  await press(page, 'Salvar anexos');
  await expect(page.getByText('Anexos salvos no atendimento.')).toBeVisible();

  await press(page, 'Atendimentos');
  await page.getByRole('button', { name: /^Abrir ficha/ }).click();
  await page.getByRole('button', { name: /^Anexos \(2\)/ }).click();
  // The same dialog locator finds the newly opened dialog, since Playwright looks it up again at
  // each use.
  await expect(dialog.getByLabel('Descrição de hemograma.pdf')).toHaveValue('Anemia leve');
});
