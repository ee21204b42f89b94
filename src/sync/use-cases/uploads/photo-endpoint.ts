/*
 * Posts one picture as a multipart form and turns whatever happens into a result, so callers get a
 * refusal, a broken connection or an unreadable reply as a value to branch on. Their `retryable`
 * flag separates failures that may pass from those that the same request would meet again.
 */
import { failureText } from '@/lib/failures.ts';
import { asPlainObject, isNonBlankText } from '@/lib/values.ts';
import { httpFetch } from '@/platform/http.ts';
import { buildSyncApiUrl } from '../server-api/base-address.ts';
import { buildUploadDeviceHeaders } from './file-requests.ts';

export interface FileToUpload {
  fileName: string;
  mimeType: string;
  content: Blob;
}

export type PhotoUploadResult =
  { ok: true; storageKey: string; publicUrl: string } | { ok: false; error: string; retryable: boolean };

/** Sends the picture of an animal, a product or the clinic itself. */
export async function uploadPhoto(
  entityType: 'animals' | 'products' | 'company',
  entityId: string,
  { fileName, mimeType, content }: FileToUpload,
  signal: AbortSignal,
): Promise<PhotoUploadResult> {
  const body = new FormData();
  // Without the third argument the form would name the file "blob".
  body.append('file', asUploadBlob(content, mimeType), fileName);
  body.append('entityType', entityType);
  body.append('entityId', entityId);
  try {
    const headers = buildUploadDeviceHeaders();
    const response = await httpFetch(photoUploadEndpoint(), { method: 'POST', headers, body, signal });
    // The body is read inside the `try` too, so a connection that breaks halfway counts as a
    // network failure.
    return readUploadReply(response.status, await response.text());
  } catch (error) {
    const message = failureText(error);
    // An aborted request ends here as well, marked retryable, so callers must look at their signal
    // before they record a failure.
    return { ok: false, error: `Falha de rede ao enviar foto: ${message}`, retryable: true };
  }
}

function photoUploadEndpoint(): string {
  return buildSyncApiUrl('/upload/photo');
}

/** Files of older data lie here without their type, which the server goes by. */
function asUploadBlob(content: Blob, mimeType: string): Blob {
  if (/^image\//i.test(content.type)) return content;
  return new Blob([content], { type: mimeType.trim() || 'application/octet-stream' });
}

function readUploadReply(status: number, text: string): PhotoUploadResult {
  if (status < 200 || status > 299) {
    // A 503 may be tried again; a 413, like a redirect, may not.
    return { ok: false, error: `Upload falhou com status ${status}: ${text}`, retryable: status >= 500 };
  }
  try {
    const { storageKey, publicUrl } = asPlainObject(JSON.parse(text));
    if (isNonBlankText(storageKey) && isNonBlankText(publicUrl)) return { ok: true, storageKey, publicUrl };
  } catch {
    return { ok: false, error: 'Resposta do Worker não é JSON válido.', retryable: false };
  }
  return { ok: false, error: 'Resposta do Worker não contém storageKey ou publicUrl.', retryable: false };
}
