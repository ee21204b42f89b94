/** HTML that may stand in a document as it is. `html` makes it, so nothing gets there unescaped. */
export class Markup {
  readonly text: string;

  constructor(text: string) {
    this.text = text;
  }

  toString(): string {
    return this.text;
  }
}

/** Texts and numbers are escaped; what is absent, false or null leaves nothing behind. */
export type MarkupValue = Markup | string | number | boolean | null | undefined | readonly MarkupValue[];

const ENTITIES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

export function escapeMarkup(text: string): string {
  return text.replace(/[&<>"']/g, (character) => ENTITIES[character] ?? character);
}

/**
 * Writes a printed document: html`<p title="${note}">${name}</p>`. Every value is escaped, image addresses too:
 * print windows run scripts on the application's own origin, and the values may come from another device.
 * Attributes must stand in double quotes.
 */
export function html(parts: TemplateStringsArray, ...values: readonly MarkupValue[]): Markup {
  return new Markup(parts.map((part, index) => part + toText(values[index])).join(''));
}

/** For this program's own styles and scripts, and for nothing that comes from a record. */
export function ownMarkup(text: string): Markup {
  return new Markup(text);
}

/** What the margin of each printed sheet says: a sheet with only a signature on it could belong to anything. */
export function nameSheet(document: string): string {
  // A quotation mark or "<" in an animal's name would end the styles.
  const escaped = document.replace(
    /[^\p{L}\p{N} ]/gu,
    (character) => `\\${character.codePointAt(0)?.toString(16)} `,
  );
  return `"${escaped} \\b7  Folha " counter(page) " de " counter(pages)`;
}

function toText(value: MarkupValue): string {
  if (value instanceof Markup) return value.text;
  if (typeof value === 'string') return escapeMarkup(value);
  if (typeof value === 'number') return String(value);
  return Array.isArray(value) ? value.map(toText).join('') : '';
}
