import { presentFields } from '@/lib/stored-values.ts';
import { httpFetch } from '@/platform/http.ts';
import { readPageLocation } from '@/platform/page.ts';
import { buildSyncApiUrl, DEFAULT_SYNC_SERVER_ORIGIN } from '../server-api/base-address.ts';
import { getDeviceId, getDeviceKey, hasDeviceKey } from '../server-api/device-headers.ts';

export function buildUploadDeviceHeaders(): Record<string, string> {
  return { ...presentFields({ 'X-Device-Key': getDeviceKey(), 'X-Device-Id': getDeviceId() }) };
}

function buildDeviceAuthHeaders(): Record<string, string> {
  return hasDeviceKey() ? buildUploadDeviceHeaders() : {};
}

/** The address of a file as it stands in a record; null for one that must not be asked. */
export function readFileAddress(text: string): URL | null {
  const address = text.trim();
  if (address === '') return null;
  try {
    const url = new URL(address, readPageLocation()?.origin ?? 'http://localhost');
    const isWeb = url.protocol === 'https:' || url.protocol === 'http:';
    return isWeb && !url.username && !url.password ? url : null;
  } catch {
    return null;
  }
}

/** Only these may see the device key: whoever has it can read and change the clinic's data. */
function isClinicServer({ origin }: URL): boolean {
  return [buildSyncApiUrl('/'), DEFAULT_SYNC_SERVER_ORIGIN].some(
    (address) => readFileAddress(address)?.origin === origin,
  );
}

/** Every file that a record names is fetched through here; the address may lead anywhere. */
export async function requestFile(address: string, signal: AbortSignal | null = null): Promise<Response> {
  const url = readFileAddress(address);
  if (url === null) throw new Error('Endereço de arquivo inválido.');
  const headers = isClinicServer(url) ? buildDeviceAuthHeaders() : {};
  return httpFetch(url.href, { headers, credentials: 'same-origin', signal });
}

/** Null without a usable answer. */
export async function fetchBlobWithDeviceHeaders(address: string): Promise<Blob | null> {
  try {
    return await readFile(await requestFile(address));
  } catch {
    return null;
  }
}

export async function readFile(response: Response): Promise<Blob | null> {
  const content = response.ok ? await response.blob() : null;
  return content && content.size > 0 ? content : null;
}
