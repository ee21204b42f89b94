/*
 * Sends one file of an encounter to the server as a multipart form and turns the answer into an
 * `AttachmentOutcome`. Any answer, even a refusal, comes back as an outcome; a request that fails
 * or is aborted rejects instead, and the caller has to deal with it.
 */
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import {
  type AttachmentOutcome,
  describeAttachmentUploadFailure,
  isPermanentUploadStatus,
} from '@/encounters/domain/model/attachment-upload.ts';
import { parseJson } from '@/lib/stored-values.ts';
import { asPlainObject, isNonBlankText, type PlainObject } from '@/lib/values.ts';
import { httpFetch } from '@/platform/http.ts';
import { buildSyncApiUrl } from '../server-api/base-address.ts';
import { buildSyncApiHeaders } from '../server-api/device-headers.ts';

/** Has no time limit: a large file on a slow connection would never arrive. */
export async function postEncounterAttachment(
  encounterId: string,
  { id, fileName, mimeType }: EncounterAttachment,
  content: Blob,
  signal: AbortSignal,
): Promise<AttachmentOutcome> {
  const body = new FormData();
  body.append('file', content, fileName);
  body.append('encounterId', encounterId);
  body.append('attachmentId', id);
  body.append('fileName', fileName);
  // `||` and not `??`: an attachment or a blob of unknown type has an empty string here, which
  // must fall through to the next one.
  body.append('mimeType', mimeType || content.type || 'application/octet-stream');
  const response = await httpFetch(buildSyncApiUrl('/upload/encounter-attachment'), {
    method: 'POST',
    headers: buildSyncApiHeaders({ body }),
    body,
    signal,
  });
  // Read as text first, since `response.json()` would reject on an HTML page and hide the status.
  const { storageKey, publicUrl, error } = readReply(await response.text());
  // A 200 that names only a `storageKey` is a failure too: without both values nobody could find
  // the file again.
  if (response.ok && isNonBlankText(storageKey) && isNonBlankText(publicUrl)) {
    return { uploadStatus: 'uploaded', storageKey, publicUrl };
  }
  // The status decides whether another attempt makes sense: 413 and 415 end it, 503 doesn't.
  return {
    uploadStatus: isPermanentUploadStatus(response.status) ? 'failed_permanent' : 'failed',
    uploadError: describeAttachmentUploadFailure(response.status, error),
  };
}

/** Servers in between answer with pages of their own; the status then says enough. */
function readReply(text: string): PlainObject {
  return asPlainObject(parseJson(text));
}
