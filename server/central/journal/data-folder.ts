/** Where the server's data lie: one growing journal and, beside it, the files that people uploaded. */
export interface DataFolder {
  readonly journalSize: number;
  /** Fewer bytes than asked for at the journal's end. */
  readJournal(position: number, length: number): Buffer;
  /** A write that fails leaves nothing behind. */
  appendToJournal(lines: Buffer): void;
  cutJournal(size: number): void;
  replaceJournal(lines: Iterable<Buffer>): void;
  /** Resolves once all that was appended before survives a power cut. */
  syncJournal(): Promise<void>;
  saveFile(name: string, content: Uint8Array): Promise<void>;
  readFile(name: string): Promise<Uint8Array | null>;
  close(): void;
}
