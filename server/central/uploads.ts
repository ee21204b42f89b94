/*
 * Turns the file field of a form into its name, type, bytes and SHA-256 hash, or refuses it.
 */
import { createHash } from 'node:crypto';
import { Refusal } from './http.ts';

export const MAX_FILE_BYTES = 10_485_760;

export interface Upload {
  name: string;
  mimeType: string;
  content: Uint8Array;
  /** The file's name in the data folder: equal contents are stored once. */
  contentHash: string;
}

export async function readUpload(form: FormData): Promise<Upload> {
  const file = form.get('file');
  // A missing field is null and a text field is a string; both are refused like an empty file.
  if (!(file instanceof File) || file.size === 0) throw new Refusal('Arquivo vazio.', 400);
  // Checked before the content is copied into memory. A file of exactly 10,485,760 bytes still
  // passes.
  if (file.size > MAX_FILE_BYTES) throw new Refusal('Arquivo maior que 10 MB.', 413);
  const content = new Uint8Array(await file.arrayBuffer());
  return {
    name: file.name,
    mimeType: file.type || 'application/octet-stream',
    content,
    contentHash: createHash('sha256').update(content).digest('hex'),
  };
}
