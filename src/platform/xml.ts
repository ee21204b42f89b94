import type { XmlElement } from '@/lib/xml-elements.ts';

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
