/*
 * Streams the tables and stored files of this device into one JSON document whose payload is
 * encrypted text in base64. `execute` checks permission and passphrase, then `write` puts down the
 * readable head, pushes the contents piece by piece through `EncryptedText`, and closes with the
 * tail. The inner JSON is put together by hand, because the whole of it is never held in memory.
 * The head is written before the files are read, so its record count is corrected at the end if
 * some could not be read.
 */
import { can } from '@/identity/model/permission-checks.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { encodeBase64 } from '@/lib/base64-bytes.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import type { PlainObject } from '@/lib/values.ts';
import { AesGcmPieces } from '@/platform/aes-gcm-pieces.ts';
import { getStoredTenantId } from '@/platform/device-values.ts';
import { createGrowingFile, type GrowingFile, removePrivateFile } from '@/platform/growing-file.ts';
import { logger } from '@/platform/log.ts';
import { bytesToBase64, randomBytes, utf8Bytes } from '@/platform/web-crypto.ts';
import type { BackupRows, StoredBlob } from '@/store/types.ts';
import type { ExportedBackup } from '../model/backup-contents.ts';
import {
  BACKUP_APP_NAME,
  BACKUP_EXCLUDED_STORES,
  BACKUP_FILE_TYPE,
  BACKUP_FORMAT_VERSION,
  BACKUP_IV_BYTES,
  BACKUP_KDF_ITERATIONS,
  BACKUP_SALT_BYTES,
  type BackupMeta,
  backupFileName,
  describeProtection,
  validateBackupPassphrase,
} from '../model/backup-file.ts';
import { EncryptedText } from './encrypted-text.ts';
import { listRecordedFiles } from './recorded-files.ts';

const EXPORTED_FILE = 'backup.json';
/**
 * Rows turned into text per step, which bounds the size of one JSON string.
 */
const ROWS_AT_ONCE = 500;
/** Whole groups of base64. */
const CONTENT_AT_ONCE = 3 * 1024 * 1024;

export interface BackupExportDependencies {
  readAllRows: () => Promise<{ databaseVersion: number; rows: BackupRows }>;
  listBlobKeys: () => Promise<string[]>;
  getStoredBlob: (key: string) => Promise<StoredBlob | null>;
  getCurrentUser: () => UserSnapshot | null;
}

const log = logger.module('backup-state');

/** Writes everything that the clinic has on this device into one encrypted file. */
export class BackupExport {
  private readonly deps: BackupExportDependencies;

  constructor(deps: BackupExportDependencies) {
    this.deps = deps;
  }

  /**
   * Both checks come before the file is created, so a refusal leaves an earlier export untouched.
   * The answer also lists the files that could not be read.
   */
  execute({ passphrase, companyName }: { passphrase: string; companyName: string }) {
    return answer(async (): Promise<ExportedBackup> => {
      if (!can(this.deps.getCurrentUser(), 'backup.record.export')) {
        refuse('Exportação bloqueada por permissão do perfil atual.');
      }
      const weakness = validateBackupPassphrase(passphrase);
      if (weakness) refuse(weakness);
      const growing = await createGrowingFile(EXPORTED_FILE);
      try {
        const unreadable = await this.write(growing, passphrase.trim());
        const file = new Blob([await growing.finish()], { type: BACKUP_FILE_TYPE });
        return { file, fileName: backupFileName(companyName), unreadable };
      } catch (error) {
        // A failing `discard` is swallowed so that the caller learns of the first error and not of
        // the cleanup.
        await growing.discard().catch(() => {});
        throw error;
      }
    });
  }

  /** The last exported file takes up as much room as the clinic itself. */
  removeExported(): Promise<void> {
    return removePrivateFile(EXPORTED_FILE);
  }

  /**
   * The order of the steps matters: names and unsent changes are taken from the rows before these
   * are emptied, and the head goes out before the encrypted text. Returns the names of the
   * unreadable files.
   */
  private async write(file: GrowingFile, passphrase: string): Promise<string[]> {
    const { databaseVersion, rows } = await this.deps.readAllRows();
    const fileNames = new Map(listRecordedFiles(rows).map(({ key, name }) => [key, name]));
    // `filter` makes a new array, so these entries survive when the tables are emptied below.
    const unsent = rows.outbox.filter(({ status }) => status !== 'synced');
    // An excluded table stays in the file as an empty list and adds nothing to the count that
    // follows.
    for (const name of BACKUP_EXCLUDED_STORES) rows[name] = [];
    const keys = await this.deps.listBlobKeys();
    const recordCount = Object.values(rows).reduce((sum, { length }) => sum + length, 0);
    const [salt, iv] = [randomBytes(BACKUP_SALT_BYTES), randomBytes(BACKUP_IV_BYTES)];
    const meta: BackupMeta = {
      formatVersion: BACKUP_FORMAT_VERSION,
      appName: BACKUP_APP_NAME,
      databaseName: BACKUP_APP_NAME,
      databaseVersion,
      exportedAt: new Date().toISOString(),
      exportedBy: 'backup.module',
      totalRecords: recordCount + keys.length,
      protection: describeProtection(bytesToBase64(salt), bytesToBase64(iv)),
    };
    // Everything between head and tail is base64, so nothing there needs escaping.
    const [head, tail] = frameOf(meta);
    await file.append(utf8Bytes(head));
    const cipher = await AesGcmPieces.open(passphrase, salt, BACKUP_KDF_ITERATIONS, iv);
    const text = new EncryptedText(file, cipher, await cipher.startTag());
    const write = (part: string) => text.write(utf8Bytes(part));

    await write('{"stores":{');
    // The outer `entries()` supplies the place, which puts a comma before every table but the
    // first.
    for (const [place, [name, list]] of Object.entries(rows).entries()) {
      await write(`${place > 0 ? ',' : ''}"${name}":`);
      await writeList(write, list);
      // Each table can leave the memory once it is written.
      list.length = 0;
    }
    await write('},"blobEntries":[');
    const unreadable = await this.writeFiles(text, keys);
    await write('],"unsent":');
    await writeList(write, unsent);
    await write(`,"tenantId":${JSON.stringify(getStoredTenantId())}}`);
    await text.finish();
    await file.append(utf8Bytes(tail));

    if (unreadable.length > 0) {
      // Unreadable files were counted in advance through `keys`. The new head must be as long as
      // the old one, or it would run into the payload or leave remains of the old head.
      const [corrected] = frameOf({ ...meta, totalRecords: meta.totalRecords - unreadable.length });
      await file.replaceStart(utf8Bytes(fillTo(head.length, corrected)));
    }
    // `||` also falls back to the key when the recorded name is empty.
    return unreadable.map((key) => fileNames.get(key) || key);
  }

  /** One at a time: together they don't fit in memory. Gives the keys of those that can't be read. */
  private async writeFiles(text: EncryptedText, keys: readonly string[]): Promise<string[]> {
    const unreadable: string[] = [];
    let separator = '';
    for (const key of keys) {
      // The content is read completely before the entry is opened, so a file that fails can't
      // leave half an entry behind.
      const stored = await this.readFile(key);
      if (!stored) {
        unreadable.push(key);
        continue;
      }
      const { content, ...entry } = stored;
      // The JSON ends in `"contentBase64":""}`; cutting the last two characters leaves the string
      // open for the content, and `"}` closes it afterwards.
      const opening = JSON.stringify({ ...entry, contentBase64: '' }).slice(0, -2);
      await text.write(utf8Bytes(separator + opening));
      for (let start = 0; start < content.length; start += CONTENT_AT_ONCE) {
        await text.write(encodeBase64(content.subarray(start, start + CONTENT_AT_ONCE)));
      }
      await text.write(utf8Bytes('"}'));
      // Set after the first entry that was written, not the first key, so a skipped file leaves no
      // stray comma.
      separator = ',';
    }
    return unreadable;
  }

  /**
   * Gives null both for a file that is gone and for one that fails to read; the second case is
   * logged as well.
   */
  private async readFile(key: string) {
    try {
      const stored = await this.deps.getStoredBlob(key);
      if (!stored) return null;
      const { blob, mimeType, storedAt } = stored;
      const content = new Uint8Array(await blob.arrayBuffer());
      return { key, mimeType, size: content.length, storedAt, content };
    } catch (error) {
      log.warn('Arquivo ilegível ficou fora do backup.', { key, error: String(error) });
      return null;
    }
  }
}

/** The document around the encrypted text. */
function frameOf(meta: BackupMeta): [head: string, tail: string] {
  // The last quote closes the empty payload, so the head ends just inside the string and the tail
  // starts with that quote.
  const text = JSON.stringify({ meta, payloadBase64: '' }, null, 2);
  const end = text.lastIndexOf('"');
  return [text.slice(0, end), text.slice(end)];
}

/** A smaller count can have a digit less: what follows it must stay in its place. */
function fillTo(length: number, head: string): string {
  // Adds the missing characters as spaces before the number, where JSON allows them: going from
  // 1000 to 998 records takes one extra space.
  return head.replace('"totalRecords": ', (name) => name.padEnd(name.length + length - head.length));
}

/**
 * `slice(1, -1)` strips the brackets of each part so that the parts join into one list. 1200 rows
 * go out as 500, 500 and 200, and an empty list as `[]`.
 */
async function writeList(write: (part: string) => Promise<void>, rows: readonly PlainObject[]) {
  await write('[');
  for (let start = 0; start < rows.length; start += ROWS_AT_ONCE) {
    const part = JSON.stringify(rows.slice(start, start + ROWS_AT_ONCE)).slice(1, -1);
    await write(start > 0 ? `,${part}` : part);
  }
  await write(']');
}
