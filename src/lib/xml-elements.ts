/** An element of an XML file; `name` is without its prefix. */
export interface XmlElement {
  readonly name: string;
  readonly attributes: Readonly<Record<string, string>>;
  /** Of an element that holds no others. */
  readonly text: string;
  readonly children: readonly XmlElement[];
}

/** In the file's order, however deep they lie. */
export function findElements(element: XmlElement | undefined, name: string): XmlElement[] {
  return (element?.children ?? []).flatMap((child) => [
    ...(child.name === name ? [child] : []),
    ...findElements(child, name),
  ]);
}

export function findElement(element: XmlElement | undefined, name: string): XmlElement | undefined {
  return findElements(element, name)[0];
}

/** The text of the first of the named elements that has one. */
export function readText(element: XmlElement | undefined, ...names: readonly string[]): string {
  return names.map((name) => findElement(element, name)?.text.trim()).find(Boolean) ?? '';
}
