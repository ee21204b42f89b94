import type { BackupMeta, ProtectedBackupMeta } from './backup-file.ts';

/** A stored file of a backup; its content stays in the backup until somebody reads it. */
export interface BackupFileEntry {
  key: string;
  mimeType: string;
  size: number;
  storedAt: string;
  read(): Promise<Uint8Array<ArrayBuffer>>;
}

/** A backup that lies open. Of its members only `meta` was checked. */
export interface BackupContents {
  meta: BackupMeta;
  stores: Readonly<Record<string, unknown>>;
  files: readonly BackupFileEntry[];
  /** What the clinic's server didn't have yet; files of early versions don't tell. */
  unsent: unknown;
  /** The clinic, if the device knew it. */
  tenantId: unknown;
}

export interface LockedBackup {
  meta: ProtectedBackupMeta;
  /** Fails with a text for the user when the password is wrong or the file was changed. */
  unlock(passphrase: string): Promise<BackupContents>;
}

export type OpenedFile =
  | { readonly valid: false; readonly reason: string }
  | { readonly valid: true; readonly locked: LockedBackup }
  | { readonly valid: true; readonly contents: BackupContents };

/** A finished file, on its way to where the user keeps backups. */
export interface ExportedBackup {
  file: Blob;
  fileName: string;
  /** Names of files that the browser couldn't read any more. */
  unreadable: string[];
}
