/** Bytes that lie somewhere else than in memory. */
export interface ByteSource {
  readonly size: number;
  read(start: number, end: number): Promise<Uint8Array<ArrayBuffer>>;
}

export interface ByteRange {
  readonly start: number;
  readonly end: number;
}

const PIECE = 4 * 1024 * 1024;
const [QUOTE, BACKSLASH, COMMA, COLON] = [0x22, 0x5c, 0x2c, 0x3a];
const [OPENING_LIST, CLOSING_LIST, OPENING_OBJECT, CLOSING_OBJECT] = [0x5b, 0x5d, 0x7b, 0x7d];
const NOTHING = new Uint8Array(0);

/**
 * Walks through a JSON text that no string could hold, value by value. Whoever walks takes or skips each value
 * before going on to the next.
 */
export class JsonReader {
  private readonly source: ByteSource;
  private readonly decoder = new TextDecoder('utf-8', { fatal: true });
  private held: Uint8Array = NOTHING;
  /** Where in the source the held bytes begin. */
  private heldFrom = 0;
  /** The next byte among the held ones. */
  private next = 0;

  constructor(source: ByteSource) {
    this.source = source;
  }

  /** The names of an object's members. */
  async *members(): AsyncGenerator<string> {
    await this.take(OPENING_OBJECT);
    while (await this.goesOn(CLOSING_OBJECT)) {
      const name = await this.value();
      await this.take(COLON);
      yield String(name);
    }
  }

  /** Stops before each element of a list. */
  async *elements(): AsyncGenerator<void> {
    await this.take(OPENING_LIST);
    while (await this.goesOn(CLOSING_LIST)) yield;
  }

  async isAtList(): Promise<boolean> {
    return (await this.peek()) === OPENING_LIST;
  }

  async isAtObject(): Promise<boolean> {
    return (await this.peek()) === OPENING_OBJECT;
  }

  async isAtText(): Promise<boolean> {
    return (await this.peek()) === QUOTE;
  }

  async value(): Promise<unknown> {
    await this.peek();
    let end = findEnd(this.held, this.next);
    while (end === null && (await this.holdMore())) end = findEnd(this.held, this.next);
    const text = this.decoder.decode(this.held.subarray(this.next, end ?? this.held.length));
    const value: unknown = JSON.parse(text);
    this.next = end ?? this.held.length;
    return value;
  }

  /**
   * Where the characters of a text lie, which stay unread. For texts without escapes, as base64. One of the
   * `expected` length is passed over without a look at it.
   */
  async textRange(expected = 0): Promise<ByteRange> {
    await this.take(QUOTE);
    const start = this.heldFrom + this.next;
    if (expected > 0 && (await this.isQuoteAt(start + expected))) {
      this.moveTo(start + expected + 1);
      return { start, end: start + expected };
    }
    for (;;) {
      const quote = this.held.indexOf(QUOTE, this.next);
      if (quote >= 0) {
        this.next = quote + 1;
        return { start, end: this.heldFrom + quote };
      }
      this.next = this.held.length;
      if (!(await this.holdMore())) throw new SyntaxError('O texto JSON termina antes do fim.');
    }
  }

  /** Nothing but white space may follow the last value. */
  async finish(): Promise<void> {
    if ((await this.peek()) !== undefined) throw new SyntaxError('O texto JSON continua depois do fim.');
  }

  private async goesOn(closing: number): Promise<boolean> {
    const byte = await this.peek();
    if (byte === closing || byte === COMMA) this.next += 1;
    return byte !== closing;
  }

  private async take(expected: number): Promise<void> {
    if ((await this.peek()) !== expected) throw new SyntaxError('O texto JSON está malformado.');
    this.next += 1;
  }

  /** The next byte that is no white space; none at the end. */
  private async peek(): Promise<number | undefined> {
    for (;;) {
      const byte = this.held[this.next];
      if (byte === undefined) {
        if (!(await this.holdMore())) return undefined;
      } else if (byte > 0x20) return byte;
      else this.next += 1;
    }
  }

  /** Lets go of what was taken. */
  private async holdMore(): Promise<boolean> {
    const from = this.heldFrom + this.held.length;
    const rest = this.held.subarray(this.next);
    // A value larger than a piece would otherwise be copied for each of its pieces.
    const end = Math.min(this.source.size, from + Math.max(PIECE, rest.length));
    if (from >= end) return false;
    const more = await this.source.read(from, end);
    const held = new Uint8Array(rest.length + more.length);
    held.set(rest);
    held.set(more, rest.length);
    this.heldFrom += this.next;
    this.held = held;
    this.next = 0;
    return more.length > 0;
  }

  private async isQuoteAt(position: number): Promise<boolean> {
    if (position >= this.source.size) return false;
    const held = this.held[position - this.heldFrom];
    return (held ?? (await this.source.read(position, position + 1))[0]) === QUOTE;
  }

  private moveTo(position: number): void {
    const next = position - this.heldFrom;
    if (next <= this.held.length) this.next = next;
    else {
      this.held = NOTHING;
      this.heldFrom = position;
      this.next = 0;
    }
  }
}

/** Where the value that begins at `start` ends; null when that lies beyond these bytes. */
function findEnd(bytes: Uint8Array, start: number): number | null {
  let depth = 0;
  for (let place = start; place < bytes.length; place += 1) {
    const byte = bytes[place];
    if (byte === QUOTE) {
      place = findClosingQuote(bytes, place + 1);
      if (place < 0) return null;
      if (depth === 0) return place + 1;
    } else if (byte === OPENING_OBJECT || byte === OPENING_LIST) depth += 1;
    else if (byte === CLOSING_OBJECT || byte === CLOSING_LIST) {
      // A number or a word ends where what holds it ends.
      if (depth === 0) return place;
      depth -= 1;
      if (depth === 0) return place + 1;
    } else if (byte === COMMA && depth === 0) return place;
  }
  return null;
}

function findClosingQuote(bytes: Uint8Array, start: number): number {
  let quote = bytes.indexOf(QUOTE, start);
  while (quote >= 0) {
    let before = quote - 1;
    while (before >= start && bytes[before] === BACKSLASH) before -= 1;
    if ((quote - before) % 2 === 1) return quote;
    quote = bytes.indexOf(QUOTE, quote + 1);
  }
  return -1;
}
