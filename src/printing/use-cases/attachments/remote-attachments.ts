/*
 * Gets the content of an attachment from a remote server and returns failures as short text codes.
 * The addresses of a file are listed first, the stored one ahead of the published one; a request
 * to one of them runs under time limits and gives a blob or a code, and the code decides whether
 * the same address is asked again. The count that tells a dead line is kept in the instance, so
 * attachments that are to share it must go through the same one.
 */
import { isNonBlankText } from '@/lib/values.ts';
import { withTimeout } from '@/platform/time-limit.ts';
import type { AttachmentPrintSource, BlobResolution } from '../../model/prepared-attachment.ts';

/**
 * Holds for one step, not for a file: with two addresses that don't answer, a fetch waits 2 × 2 ×
 * 25 s = 100 s before it fails.
 */
const REMOTE_STEP_TIMEOUT_MS = 25_000;
const REMOTE_ATTACHMENT_ATTEMPTS = 2;
const FETCHES_UNTIL_LINE_IS_DEAD = 2;
/**
 * A code that isn't listed here, such as remote_not_found, ends the attempts at this address, and
 * the next address gets its turn.
 */
const WORTH_ANOTHER_ATTEMPT = /remote_fetch_failed|remote_fetch_timeout|remote_blob_timeout/;
const TIMED_OUT = /^remote_(fetch|blob)_timeout:/;

export interface RemoteFiles {
  /** Adds the device's headers for the clinic's own server only. */
  requestFile(address: string, signal: AbortSignal): Promise<Response>;
  /** Null for an address that must not be asked. */
  readFileAddress(text: string): URL | null;
  storedFileAddress(storageKey: string): string;
}

interface RemoteSource {
  kind: 'storage_key' | 'public_url';
  address: string;
}

/** The server's key of a file; records of early versions hold it in the address only. */
export function resolveAttachmentStorageKey(
  { storageKey, publicUrl }: AttachmentPrintSource,
  { readFileAddress }: Pick<RemoteFiles, 'readFileAddress'>,
): string {
  if (isNonBlankText(storageKey)) return storageKey.trim();
  // The key is what follows the first /files/ in the path: a%2Fb.pdf there becomes a/b.pdf below.
  // Without that part the key is empty.
  const [, key = ''] = /\/files\/(.*)$/.exec(readFileAddress(publicUrl ?? '')?.pathname ?? '') ?? [];
  try {
    return decodeURIComponent(key);
  } catch {
    // A stray percent sign makes the decoding throw; the key is then used as it stands.
    return key;
  }
}

/** Fetches files one after the other, until the line proves dead: each would hold up the document for minutes. */
export class RemoteAttachments {
  private readonly remote: RemoteFiles;
  private timedOutInARow = 0;

  constructor(remote: RemoteFiles) {
    this.remote = remote;
  }

  async fetch(attachment: AttachmentPrintSource): Promise<BlobResolution> {
    // Returns before the count could be reset, so later calls keep failing without a request.
    if (this.timedOutInARow >= FETCHES_UNTIL_LINE_IS_DEAD) return failed('remote_fetch_unavailable');
    const sources = this.listSources(attachment);
    const details: string[] = [];
    for (const source of sources) {
      for (let attempt = 1; attempt <= REMOTE_ATTACHMENT_ATTEMPTS; attempt += 1) {
        const { blob, errorDetail = '' } = await this.request(source);
        if (blob) {
          this.timedOutInARow = 0;
          return { blob };
        }
        details.push(errorDetail);
        if (!WORTH_ANOTHER_ATTEMPT.test(errorDetail)) break;
      }
    }
    if (details.length === 0) return failed('remote_no_source');
    // One detail that is no timeout sets the count back to 0, even if the others are timeouts.
    this.timedOutInARow = details.every((detail) => TIMED_OUT.test(detail)) ? this.timedOutInARow + 1 : 0;
    return failed(details.join('|'));
  }

  private listSources(attachment: AttachmentPrintSource): RemoteSource[] {
    const { remote } = this;
    const storageKey = resolveAttachmentStorageKey(attachment, remote);
    // Both addresses are compared in the form that URL gives them, so two spellings of one address
    // aren't asked separately.
    const stored = storageKey && remote.readFileAddress(remote.storedFileAddress(storageKey))?.href;
    const published = remote.readFileAddress(attachment.publicUrl ?? '')?.href;
    return [
      ...(stored ? [{ kind: 'storage_key', address: stored } as const] : []),
      ...(published && published !== stored ? [{ kind: 'public_url', address: published } as const] : []),
    ];
  }

  private async request({ kind, address }: RemoteSource): Promise<BlobResolution> {
    const cancelling = new AbortController();
    const within = <Result>(step: Promise<Result>, expiry: string) =>
      withTimeout(step, REMOTE_STEP_TIMEOUT_MS, `${expiry}:${kind}`, () => cancelling.abort());
    try {
      const response = await within(
        this.remote.requestFile(address, cancelling.signal),
        'remote_fetch_timeout',
      );
      if (!response.ok) return failed(`${describeRefusal(response.status)}:${kind}`);
      const type = response.headers.get('Content-Type') ?? '';
      // A network that wants a sign-in first, such as a hotel's, answers every address with its own page.
      if (/^text\/html\b/i.test(type)) return failed(`remote_fetch_invalid_blob:${kind}`);
      const pieces = await readPieces(response, (piece) => within(piece, 'remote_blob_timeout'));
      const blob = new Blob(pieces, { type });
      return blob.size > 0 ? { blob } : failed(`remote_blob_empty:${kind}`);
    } catch (error) {
      // Only an expired time limit can have aborted by now, as the abort in finally comes later.
      // Its message is already the code with the kind.
      const expired = cancelling.signal.aborted && error instanceof Error;
      return failed(expired ? error.message : `remote_fetch_failed:${kind}:network_error`);
    } finally {
      // Lets requestFile drop a body that was left unread, as after a refusal; after a full read
      // there is nothing left to end.
      cancelling.abort();
    }
  }
}

/** Each piece has the whole time limit for itself: a scan of 10 MB takes a phone in the country minutes. */
async function readPieces(
  { body }: Response,
  waitFor: <Result>(piece: Promise<Result>) => Promise<Result>,
): Promise<Uint8Array<ArrayBuffer>[]> {
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  // Without a body the list stays empty, and the caller reports remote_blob_empty.
  const reader = body?.getReader();
  while (reader) {
    const { done, value } = await waitFor(reader.read());
    if (done) break;
    pieces.push(value);
  }
  return pieces;
}

function describeRefusal(status: number): string {
  if (status === 401) return 'remote_authorization_failed:401';
  if (status === 403) return 'remote_permission_failed:403';
  if (status === 404) return 'remote_not_found:404';
  return status >= 500 ? `remote_server_failed:${status}` : `remote_http_failed:${status}`;
}

function failed(errorDetail: string): BlobResolution {
  return { blob: null, errorDetail };
}
