/*
 * Words, in Portuguese, what lines of a purchase still lack of the lot and expiry they require.
 * Items are checked one by one, then grouped under their line's name, so that a line divided into
 * lots gives one sentence.
 */
import { groupBy } from '@/lib/group-by.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import { invoiceLineNumber } from './lot-lines.ts';
import { collapsePurchaseTextWhitespace } from './values.ts';

/** What the line still lacks and nobody has accepted it without. */
export function listMissingTraces(item: PurchaseDocumentItem): ('lote' | 'validade')[] {
  // The override waives lot and expiry together.
  if (item.allowsMissingLotOverride) return [];
  return [
    ...(item.requiresLotTracking && !item.lotNumber.trim() ? (['lote'] as const) : []),
    ...(item.requiresExpiryTracking && !item.expiryDate.trim() ? (['validade'] as const) : []),
  ];
}

/** "Linha 3 — DIPIRONA — Dipirona sódica — exige lote e exige validade: campos obrigatórios ausentes." */
export function describeMissingTraces(items: readonly PurchaseDocumentItem[]): string[] {
  const missing = items.flatMap((item) =>
    listMissingTraces(item).map((need) => ({ name: nameLine(item), need })),
  );
  // The name holds the line number, so two lines of the same product stay apart.
  return [...groupBy(missing, ({ name }) => name)].map(([name, entries]) => {
    // Several lots of one line may lack the same.
    const wanted = [...new Set(entries.map(({ need }) => need))];
    const needs = wanted.map((need) => `exige ${need}`).join(' e ');
    const absent = wanted.length > 1 ? 'campos obrigatórios ausentes' : 'campo obrigatório ausente';
    return `${name} — ${needs}: ${absent}.`;
  });
}

function nameLine(item: PurchaseDocumentItem): string {
  const description = firstText(item.description, item.rawDescription, item.selectedProductName);
  // The product picked by hand goes before the canonical and the suggested one.
  const selected = firstText(item.selectedProductName, item.canonicalProductName, item.suggestionProductName);
  const number = invoiceLineNumber(item);
  const line = `Linha ${number} — ${description || `Item ${number}`}`;
  // The description may itself have fallen back to the selected product, which is then not named
  // twice.
  return selected && selected !== description ? `${line} — ${selected}` : line;
}

function firstText(...texts: readonly string[]): string {
  return texts.map(collapsePurchaseTextWhitespace).find(Boolean) ?? '';
}
