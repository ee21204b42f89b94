/** Chance that repeats itself: the same seed makes the same clinic on every machine. */
export class SeededRandom {
  private state: number;

  constructor(seed: number) {
    this.state = seed;
  }

  /** From 0 up to, but never, 1 (the "mulberry32" generator). */
  next(): number {
    this.state = (this.state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }

  /** A whole number; both ends may come up. */
  between(lowest: number, highest: number): number {
    return lowest + Math.floor(this.next() * (highest - lowest + 1));
  }

  chance(probability: number): boolean {
    return this.next() < probability;
  }

  pick<const Option>(options: readonly Option[]): Option {
    const option = options[Math.floor(this.next() * options.length)];
    if (option === undefined) throw new Error('There is nothing to pick from.');
    return option;
  }

  /** Options with a larger `share` come up more often. */
  pickByShare<const Option extends { readonly share: number }>(options: readonly Option[]): Option {
    let left = this.next() * options.reduce((total, { share }) => total + share, 0);
    for (const option of options) {
      left -= option.share;
      if (left < 0) return option;
    }
    return this.pick(options);
  }

  digits(count: number): string {
    return Array.from({ length: count }, () => this.between(0, 9)).join('');
  }

  /** In no order, as real ids are: a list that forgets to sort must show it. */
  id(prefix: string): string {
    const hex = () =>
      Math.floor(this.next() * 2 ** 32)
        .toString(16)
        .padStart(8, '0');
    return `${prefix}_${hex()}${hex()}`;
  }
}
