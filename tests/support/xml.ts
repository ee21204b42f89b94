/*
 * Turns XML text into a tree by walking its tags and texts with a stack of open elements.
 */
import type { XmlElement } from '@/lib/xml-elements.ts';

const TOKEN = /<\/[^>]+>|<[^>]+>|[^<]+/g;

/** Reads the plain and well-formed files of tests where there is no browser. */
export function readXml(text: string): XmlElement | null {
  const root = { name: '', attributes: {}, text: '', children: [] as XmlElement[] };
  // The stack starts with a nameless root, so the outermost element has a parent too: `<a>1</a>`
  // pushes a, adds 1 to its text and pops it again.
  const open = [root];
  for (const [token] of text.matchAll(TOKEN)) {
    const parent = open.at(-1) ?? root;
    if (token.startsWith('<?')) continue;
    if (token.startsWith('</')) {
      open.pop();
    } else if (token.startsWith('<')) {
      const attributes = Object.fromEntries(
        [...token.matchAll(/([\w:]+)="([^"]*)"/g)].map(([, name = '', value = '']) => [name, value]),
      );
      const element = { name: /[\w]+/.exec(token)?.[0] ?? '', attributes, text: '', children: [] };
      parent.children.push(element);
      if (!token.endsWith('/>')) open.push(element);
    } else {
      parent.text += token;
    }
  }
  return open.length === 1 ? (root.children[0] ?? null) : null;
}
