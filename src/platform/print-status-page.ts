/*
 * Builds a complete HTML page as a string, with its styles inline so that it needs no other
 * request. Both variants share one layout; the variant picks the colours, the ARIA role and
 * whether advice on trying again follows the message.
 */
import { escapeMarkup } from '@/lib/markup.ts';

export type PrintStatusVariant = 'status' | 'error';

/** What a print window shows while its document is being built, or when that failed. */
export function buildPrintStatusPage(title: string, message: string, variant: PrintStatusVariant): string {
  const failed = variant === 'error';
  // Escaped once for both places that show it, the title element and the heading.
  const heading = escapeMarkup(title);
  // Only a failure tells the user that the window was kept open and to reload before printing
  // again.
  const note = failed
    ? '<p class="note">A janela foi mantida aberta para preservar a evidência operacional. Tente imprimir novamente após recarregar o atendimento.</p>'
    : '';
  // The variant goes in unescaped as the class name, which its type limits to two plain words. The
  // `.error` rules depend on that exact word, so renaming it means changing the styles as well.
  return `<!doctype html>
<html lang="pt-BR">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${heading}</title>
<style>
:root { color-scheme: light dark; --ground: #f5f7fa; --sheet: #fff; --ink: #13202a; --ink-2: #3c4a55; --line: #e4e9ee; --danger: #a3231b; --danger-line: #c9372c; }
@media (prefers-color-scheme: dark) { :root { --ground: #0c1216; --sheet: #131b20; --ink: #e9eff3; --ink-2: #b5c1ca; --line: #232f37; --danger: #ffa79e; --danger-line: #ee6a5f; } }
body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: var(--ground); color: var(--ink-2); font: 16px/1.5 system-ui, sans-serif; }
main { box-sizing: border-box; width: min(480px, 100vw - 32px); padding: 24px; border: 1px solid var(--line); border-radius: 14px; background: var(--sheet); }
h1 { margin: 0 0 8px; color: var(--ink); font-size: 17px; }
p { margin: 0; overflow-wrap: anywhere; }
.error { border-color: var(--danger-line); }
.error h1 { color: var(--danger); }
.note { margin-top: 16px; font-size: 14px; }
</style>
</head>
<body>
<main class="${variant}" role="${failed ? 'alert' : 'status'}" aria-live="polite">
<h1>${heading}</h1>
<p>${escapeMarkup(message)}</p>
${note}
</main>
</body>
</html>`;
}
