import { toFileNamePart } from '@/lib/file-names.ts';

const TITLE_ELEMENT = /<title[^>]*>(.*?)<\/title>/is;
const ENTITY = /&(?:amp|lt|gt|quot|apos|#0?39);/g;
const CHARACTERS: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
};
const SLUG_MAX_LENGTH = 140;

/** The title that the document itself carries; empty when it has none. */
export function readHtmlTitle(html: string): string {
  const markup = TITLE_ELEMENT.exec(html)?.[1] ?? '';
  return markup.replace(ENTITY, (entity) => CHARACTERS[entity] ?? "'").trim();
}

/** "Orçamento nº 12 / João" is ORCAMENTO-N-12-JOAO. Browsers print the address of the window on the sheet. */
export function toPrintPathSlug(title: string): string {
  return toFileNamePart(title).slice(0, SLUG_MAX_LENGTH);
}
