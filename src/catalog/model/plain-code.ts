/** "SORO-FISIOLOGICO-500-ML": a name as keys and codes can hold it. */
export function toPlainCode(text: string): string {
  return text
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/[^a-z0-9]+/gi, '-')
    .replace(/^-|-$/g, '')
    .toUpperCase();
}
