/*
 * Covers printing from the window's address to the fallbacks inside the native shell. The shell
 * tests follow a chain: a missing PDF plugin leads to the printer, and a failing printer leads to
 * sharing the HTML file.
 */
import { stubNativeShell } from '@tests/support/native-shell.ts';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { buildPrintStatusPage } from './print-status-page.ts';
import { toPrintPathSlug } from './print-titles.ts';
import { printHtml, printHtmlDocument, sharePdfFromHtml } from './printing.ts';

afterEach(() => {
  vi.unstubAllGlobals();
});

// Accents and punctuation go, a title without usable letters gives an empty slug, and 150 letters
// are cut to 140.
it.each([
  ['Orçamento nº 12 / João', 'ORCAMENTO-N-12-JOAO'],
  ['  ..relatório_final.v2-- ', 'RELATORIO-FINAL-V2'],
  ['診断書', ''],
  ['a'.repeat(150), 'A'.repeat(140)],
])('gives a window titled %j the address %j', (title, slug) => {
  expect(toPrintPathSlug(title)).toBe(slug);
});

it('shows a failure text as text', () => {
  expect(buildPrintStatusPage('Falha', '<img onerror="x">', 'error')).toContain(
    '&lt;img onerror=&quot;x&quot;&gt;',
  );
});

it('reports a print window that the user closed meanwhile', async () => {
  // The closed flag is checked before the window is used, so the stub needs nothing else.
  const closed = { closed: true } as Window;
  await expect(printHtmlDocument({ html: '', fileName: 'recibo', printWindow: closed })).rejects.toThrow(
    'Não foi possível abrir a janela de impressão.',
  );
});

describe('inside the native shell', () => {
  it('names the print job after the document', async () => {
    const { printed } = stubNativeShell();
    const untitled = '<p>Receita</p>';
    // Entities are decoded in a single pass: `&amp;lt;` becomes `&lt;` and stays that way, not
    // `<`. The line break around the title is trimmed.
    const titled = '<head><title>\n Joana D&#039;Arc &amp;lt; </title></head>';
    expect([
      printHtml(untitled),
      printHtml(titled),
      printHtml(titled, 'popup', { documentTitle: ' ' }),
    ]).toEqual([true, true, true]);
    // `printHtml` returns true before the job is done, so the jobs have to be waited for.
    await vi.waitFor(() => expect(printed).toHaveLength(3));
    expect(printed.map(({ name }) => name)).toEqual(['documento', "Joana D'Arc &lt;", "Joana D'Arc &lt;"]);
  });

  it('prints what it cannot make a PDF of, and shares what it cannot print', async () => {
    const { plugins, printed } = stubNativeShell();
    const share = vi.fn(async () => {});
    vi.stubGlobal('navigator', { share });
    // A rejected plugin call is logged as a warning, which would clutter the test's output.
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    delete plugins.OstPdf;

    expect(await sharePdfFromHtml({ html: '<p>1</p>', fileName: 'laudo' })).toBe(true);
    expect(printed).toEqual([{ name: 'laudo', html: '<p>1</p>' }]);

    // This time the plugin exists but fails, which must end in the same fallback as a missing one.
    plugins.printer = { printHtml: () => Promise.reject(new Error('no printer')) };
    await printHtmlDocument({ html: '<p>2</p>', fileName: 'laudo', documentTitle: 'Laudo' });
    expect(share).toHaveBeenCalledWith({
      files: [expect.objectContaining({ name: 'laudo.html' })],
      title: 'Laudo',
      text: '',
    });
  });
});
