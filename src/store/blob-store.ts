import { isNonBlankText } from '@/lib/values.ts';
import { base64ToBytes } from '@/platform/web-crypto.ts';
import { runBlobRequest } from './blob-database.ts';

/** The content of a file. The record that owns it holds only the key; nothing else ties the two together. */
export interface StoredBlob {
  key: string;
  blob: Blob;
  mimeType: string;
  size: number;
  storedAt: string;
}

export interface StorageEstimateSummary {
  usageBytes: number;
  quotaBytes: number;
  isPersisted: boolean;
}

export function photoBlobKey(entityType: string, id: string): string {
  return `${entityType}:${id}:photo`;
}

export function encounterAttachmentBlobKey(encounterId: string, attachmentId: string): string {
  return `encounters:${encounterId}:attachment:${attachmentId}`;
}

export async function putBlob(key: string, blob: unknown): Promise<void> {
  assertNonEmptyBlob(blob);
  await putStoredBlob({
    key,
    blob,
    mimeType: blob.type,
    size: blob.size,
    storedAt: new Date().toISOString(),
  });
}

/** For a file that comes from elsewhere with the time at which it was stored there. */
export async function putStoredBlob(row: StoredBlob): Promise<void> {
  assertNonEmptyBlob(row.blob);
  await runBlobRequest('readwrite', (store) => store.put(row));
}

export async function getBlob(key: string): Promise<Blob | null> {
  return (await getStoredBlob(key))?.blob ?? null;
}

export async function getStoredBlob(key: string): Promise<StoredBlob | null> {
  const row = await runBlobRequest<StoredBlob | undefined>('readonly', (store) => store.get(key));
  return row ?? null;
}

export async function deleteBlob(key: string): Promise<void> {
  await runBlobRequest('readwrite', (store) => store.delete(key));
}

export async function hasBlob(key: string): Promise<boolean> {
  return (await runBlobRequest('readonly', (store) => store.count(key))) > 0;
}

export async function listBlobKeys(prefix = ''): Promise<string[]> {
  const keys = await runBlobRequest('readonly', (store) => store.getAllKeys());
  return keys.map(String).filter((key) => key.startsWith(prefix));
}

/** Which of the keys name no stored file; each once, blank ones left out. */
export async function listMissingBlobKeys(keys: readonly unknown[]): Promise<string[]> {
  const stored = new Set(await listBlobKeys());
  return [...new Set(keys.filter(isNonBlankText))].filter((key) => !stored.has(key));
}

/** What the whole installation takes up on this device. */
export async function getStorageEstimate(): Promise<StorageEstimateSummary | null> {
  try {
    const { usage = 0, quota = 0 } = await navigator.storage.estimate();
    const isPersisted = (await navigator.storage.persisted?.()) ?? false;
    return { usageBytes: usage, quotaBytes: quota, isPersisted };
  } catch {
    return null;
  }
}

/** Takes plain base64 or a data URL, whose own media type holds over the given one. */
export function base64ToBlob(text: string, mimeType = 'application/octet-stream'): Blob {
  const comma = text.startsWith('data:') ? text.indexOf(',') : -1;
  const ownType = /^data:([^;,]+);/.exec(text.slice(0, comma + 1))?.[1];
  return new Blob([base64ToBytes(text.slice(comma + 1))], { type: ownType ?? mimeType });
}

/** Keeps an empty file from taking the place of a real one. */
function assertNonEmptyBlob(value: unknown): asserts value is Blob {
  if (!(value instanceof Blob)) throw new Error('BlobStore: arquivo binário inválido.');
  if (value.size === 0) {
    throw new Error('BlobStore: Arquivo binário vazio não pode ser persistido. Reanexe o arquivo original.');
  }
}
