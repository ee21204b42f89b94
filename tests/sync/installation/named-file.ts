/**
 * A file that says its own name, so that a wrong one is found out. No two are equally large: devices tell the
 * pictures of a record apart by their size.
 */
export function createNamedFile(text: string, type: string): File {
  const padding = '.'.repeat(Number(text.replace(/\D/g, '')));
  return new File([text + padding], `${text}.${type.split('/')[1]}`, { type });
}

/** What the file was made for, by its name or its content. */
export function textOfFile(nameOrContent: string): string {
  return nameOrContent.split('.')[0] ?? '';
}
