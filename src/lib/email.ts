/** Of one address: typed after the one that stood there, another makes a name that nobody reads mail under. */
export function isEmail(text: string): boolean {
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);
}
