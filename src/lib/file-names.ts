/** "São Jorge & Cia." is SAO-JORGE-CIA: letters and digits that every system takes in a name. */
export function toFileNamePart(text: string): string {
  return text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^A-Za-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .toUpperCase();
}
