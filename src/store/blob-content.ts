/** The text of a backup is built in slices: `fromCharCode` takes only so many arguments. */
const ENCODING_SLICE_BYTES = 32768;

export function isNonEmptyBlob(value: unknown): value is Blob {
  return value instanceof Blob && value.size > 0;
}

/** Keeps an empty file from taking the place of a real one. */
export function assertNonEmptyBlob(value: unknown, label = 'BlobStore'): asserts value is Blob {
  if (!(value instanceof Blob)) throw new Error(`${label}: arquivo binário inválido.`);
  if (value.size === 0) {
    throw new Error(`${label}: Arquivo binário vazio não pode ser persistido. Reanexe o arquivo original.`);
  }
}

/** Takes plain base64 or a data URL, whose own media type holds over the given one. */
export function base64ToBlob(text: string, mimeType = 'application/octet-stream'): Blob {
  const comma = text.startsWith('data:') ? text.indexOf(',') : -1;
  const ownType = /^data:([^;,]+);/.exec(text.slice(0, comma + 1))?.[1];
  const bytes = Uint8Array.from(atob(text.slice(comma + 1)), (character) => character.charCodeAt(0));
  return new Blob([bytes], { type: ownType ?? mimeType });
}

export async function blobToBase64(blob: Blob): Promise<string> {
  const bytes = new Uint8Array(await blob.arrayBuffer());
  let binary = '';
  for (let start = 0; start < bytes.length; start += ENCODING_SLICE_BYTES) {
    binary += String.fromCharCode(...bytes.subarray(start, start + ENCODING_SLICE_BYTES));
  }
  return btoa(binary);
}
