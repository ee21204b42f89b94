import { refuse } from '@/lib/refusal.ts';
import type { XmlElement } from '@/lib/xml-elements.ts';

/**
 * The text of an XML file. Programs that save a file again don't always write what its first line says, so that counts
 * only where the bytes are no UTF-8, which other texts hardly ever are by chance.
 */
export async function readXmlFile(file: Blob): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  return decode(bytes, 'utf-8') ?? decode(bytes, foreignEncodingOf(bytes)) ?? refuse(UNREADABLE);
}

const UNREADABLE = 'A codificação deste arquivo não é conhecida. Salve o XML em UTF-8 e tente de novo.';

function foreignEncodingOf(bytes: Uint8Array): string {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return 'utf-16le';
  if (first === 0xfe && second === 0xff) return 'utf-16be';
  const declaration = String.fromCharCode(...bytes.subarray(0, 100));
  const declared = /^<\?xml[^>]*encoding=["']([^"']+)/.exec(declaration)?.[1] ?? 'utf-8';
  return /^utf-?8$/i.test(declared) ? 'windows-1252' : declared;
}

/** Null where the bytes make no text in this encoding, or the browser doesn't know it. */
function decode(bytes: Uint8Array, encoding: string): string | null {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes);
  } catch {
    return null;
  }
}

/** Gives nothing for a text that is no XML, or only the beginning of it. */
export function parseXml(text: string): XmlElement | null {
  const parsed = new DOMParser().parseFromString(text, 'application/xml');
  // Of a file that was cut off the browser gives what it could read, with this element in it.
  const isBroken = parsed.getElementsByTagName('parsererror').length > 0;
  return isBroken ? null : toXmlElement(parsed.documentElement);
}

function toXmlElement(element: Element): XmlElement {
  const children = Array.from(element.children, toXmlElement);
  return {
    name: element.localName,
    attributes: Object.fromEntries(Array.from(element.attributes, ({ name, value }) => [name, value])),
    text: children.length > 0 ? '' : element.textContent,
    children,
  };
}
