/*
 * Reads a picked backup file piece by piece and tells whether it is open, locked or no backup.
 * `recognise` walks the outer JSON object, and `readPayload` collects the stores and files, both
 * there and in a payload that has been decrypted. Encrypted text and file contents are kept only
 * as byte ranges and read when `unlock` or `read` is called, so the source must stay readable for
 * as long as the result is in use.
 */
import { decodeBase64 } from '@/lib/base64-bytes.ts';
import { type ByteRange, type ByteSource, JsonReader } from '@/lib/json-reader.ts';
import { textOr } from '@/lib/stored-values.ts';
import { finiteNumberOr, type PlainObject } from '@/lib/values.ts';
import type { BackupContents, BackupFileEntry, OpenedFile } from '../model/backup-contents.ts';
import { isBackupMeta, isProtectedMeta } from '../model/backup-file.ts';
import { unlockPayload } from './unlock-payload.ts';

const NOT_JSON = 'Arquivo inválido: não é um JSON válido.';
const NOT_A_BACKUP = 'Arquivo inválido. Verifique se o arquivo foi gerado por este sistema (OstrelVidoda).';

type Payload = Omit<BackupContents, 'meta'>;

/** Recognises a file that somebody picked. Fails only when it can't be read at all. */
export async function openBackupFile(file: Blob): Promise<OpenedFile> {
  const source = bytesOfFile(file);
  try {
    return await recognise(source);
  } catch (error) {
    // Only malformed content becomes an answer; a failure to read the file goes on to the caller.
    if (isMalformed(error)) return { valid: false, reason: NOT_JSON };
    throw error;
  }
}

async function recognise(source: ByteSource): Promise<OpenedFile> {
  const reader = new JsonReader(source);
  if (!(await reader.isAtObject())) {
    // Read to its end although it is thrown away: broken JSON then fails as such instead of being
    // reported as a foreign file.
    await reader.value();
    return { valid: false, reason: NOT_A_BACKUP };
  }
  let meta: unknown;
  let encrypted: ByteRange | undefined;
  const payload = await readPayload(reader, source, async (name) => {
    // Only the place of the encrypted text is noted, so that it isn't loaded before somebody
    // enters a password.
    if (name === 'payloadBase64' && (await reader.isAtText())) encrypted = await reader.textRange();
    else if (name === 'meta') meta = await reader.value();
    else await reader.value();
  });
  await reader.finish();
  if (!isBackupMeta(meta)) return { valid: false, reason: NOT_A_BACKUP };
  // Checked before `payload`, so a protected file counts as locked even if it also has readable
  // `stores`. An empty encrypted text doesn't count as locked.
  if (encrypted && encrypted.end > encrypted.start && isProtectedMeta(meta)) {
    // Constants, because TypeScript forgets inside the closure what the checks have shown about
    // variables declared with `let`.
    const [range, lockedMeta] = [encrypted, meta];
    const unlock = async (passphrase: string) => ({
      meta: lockedMeta,
      ...(await unlockPayload(source, range, lockedMeta.protection, passphrase, openPayload)),
    });
    return { valid: true, locked: { meta, unlock } };
  }
  return payload ? { valid: true, contents: { meta, ...payload } } : { valid: false, reason: NOT_A_BACKUP };
}

async function openPayload(source: ByteSource): Promise<Payload> {
  const reader = new JsonReader(source);
  // Members that a payload doesn't know are read and dropped, since the reader has to get past
  // their values.
  const payload = await readPayload(reader, source, () => reader.value());
  await reader.finish();
  if (!payload) throw new Error('Payload do backup criptografado está corrompido.');
  return payload;
}

/** Null without `stores`. What is no member of a payload is left to `readOther`. */
async function readPayload(
  reader: JsonReader,
  source: ByteSource,
  readOther: (name: string) => Promise<unknown>,
): Promise<Payload | null> {
  const payload: PlainObject = {};
  let stores: PlainObject | null = null;
  let files: BackupFileEntry[] = [];
  // Each branch has to consume the value of its member before the loop asks for the next name.
  // `stores` or `blobEntries` of the wrong kind fall through to `readOther`.
  for await (const name of reader.members()) {
    if (name === 'stores' && (await reader.isAtObject())) stores = await readStores(reader);
    else if (name === 'blobEntries' && (await reader.isAtList())) files = await readFiles(reader, source);
    else if (name === 'unsent' || name === 'tenantId') payload[name] = await reader.value();
    else await readOther(name);
  }
  return stores && { stores, files, unsent: payload['unsent'], tenantId: payload['tenantId'] };
}

async function readStores(reader: JsonReader): Promise<PlainObject> {
  // A map, because assigning a name such as `__proto__` to a plain object would change its
  // prototype instead of adding a member.
  const stores = new Map<string, unknown>();
  for await (const name of reader.members()) {
    if (await reader.isAtList()) {
      const records: unknown[] = [];
      for await (const _ of reader.elements()) records.push(await reader.value());
      stores.set(name, records);
    } else stores.set(name, await reader.value());
  }
  return Object.fromEntries(stores);
}

async function readFiles(reader: JsonReader, source: ByteSource): Promise<BackupFileEntry[]> {
  const files: BackupFileEntry[] = [];
  for await (const _ of reader.elements()) {
    if (!(await reader.isAtObject())) {
      await reader.value();
      continue;
    }
    const entry: PlainObject = {};
    let content: ByteRange | undefined;
    for await (const name of reader.members()) {
      if (name === 'contentBase64' && (await reader.isAtText())) {
        // Base64 takes 4 characters for every 3 bytes begun: a size of 5 gives ceil(5 / 3) * 4 =
        // 8. The size is known here only if it precedes the content in the entry; otherwise the
        // expected length is 0.
        content = await reader.textRange(Math.ceil(finiteNumberOr(entry['size'], 0) / 3) * 4);
      } else entry[name] = await reader.value();
    }
    // Without a key no record can name the file, and without content there is none.
    if (textOr(entry['key']) !== '' && content) files.push(fileAt(source, content, entry));
  }
  return files;
}

function fileAt(source: ByteSource, { start, end }: ByteRange, entry: PlainObject): BackupFileEntry {
  return {
    key: textOr(entry['key']),
    mimeType: textOr(entry['mimeType']),
    size: finiteNumberOr(entry['size'], 0),
    storedAt: textOr(entry['storedAt']),
    // Decoded anew at each call, so that listing the files doesn't hold their contents in memory.
    read: async () => decodeBase64(await source.read(start, end)),
  };
}

function bytesOfFile(file: Blob): ByteSource {
  return {
    size: file.size,
    read: async (start, end) => new Uint8Array(await file.slice(start, end).arrayBuffer()),
  };
}

/** Bytes that are no text make the decoder throw a `TypeError`. */
function isMalformed(error: unknown): boolean {
  // A browser reports a lost file as a `DOMException`, which is neither of these.
  return error instanceof SyntaxError || error instanceof TypeError;
}
