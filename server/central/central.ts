import type { PlainObject } from '@/lib/values.ts';
import type { DataFolder } from './journal/data-folder.ts';
import type { Journal } from './journal/journal.ts';

/** What all subjects of the server share. */
export interface Central {
  readonly journal: Journal;
  readonly folder: DataFolder;
  now(): Date;
  /** For identifiers and secrets alike: nobody can guess one. */
  newId(): string;
  sendResetToken(login: string, token: string): void;
  /** Tells a device that its application is too old. */
  clientUpdateFor(deviceId: string): PlainObject | null;
}
