import type { PlainObject } from '@/lib/values.ts';
import type { DataFolder } from './journal/data-folder.ts';
import type { Journal } from './journal/journal.ts';

/** What all subjects of the server share. */
export interface Central {
  readonly journal: Journal;
  readonly folder: DataFolder;
  now(): Date;
  /** Names and keys alike: unguessable. */
  newId(): string;
  /** This server sends no e-mail: its console is the mailbox. */
  sendResetToken(login: string, token: string): void;
  /** Tells devices with each push that they are too old; only tests set it. */
  clientUpdate: PlainObject | null;
}
