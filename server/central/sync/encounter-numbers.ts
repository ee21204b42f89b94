/** Longer ones can't be counted on: the next would be the same again. */
const NUMBER = /^(.*-)(\d{1,9})$/;

/** Devices number encounters offline, so two can give the same number; a clinic has each only once. */
export class EncounterNumbers {
  readonly #ownerOf = new Map<string, string>();
  readonly #numberOf = new Map<string, string>();

  /** The number that the encounter has for good: the pushed one, or the next free one of its year. */
  settle(encounterId: string, pushed: string): string {
    return this.#numberOf.get(rootOf(encounterId)) ?? this.#firstFree(pushed);
  }

  remember(encounterId: string, number: string): void {
    const root = rootOf(encounterId);
    this.#ownerOf.set(number, root);
    this.#numberOf.set(root, number);
  }

  #firstFree(number: string): string {
    const [, prefix = `${number}-`, digits = ''] = NUMBER.exec(number) ?? [];
    let candidate = number;
    for (let sequence = Number(digits) + 1; this.#ownerOf.has(candidate); sequence++) {
      candidate = prefix + String(sequence).padStart(digits.length, '0');
    }
    return candidate;
  }
}

/** An encounter of several animals is divided into children, which share its number. */
function rootOf(encounterId: string): string {
  return encounterId.split('::animal::')[0] ?? encounterId;
}
