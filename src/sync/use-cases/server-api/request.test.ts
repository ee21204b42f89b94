/*
 * Checks how requests are built and replies are read, through a stubbed `fetch` that records what
 * would have left the device. The `requests` list is shared by the tests and emptied before each
 * one, when the storage also gets a device key and id. A test that sends something sets its own
 * `fetch` first.
 */
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { DEVICE_ID_STORAGE_KEY, DEVICE_KEY_STORAGE_KEY } from '@/platform/device-values.ts';
import { lookupCep } from './lookups.ts';
import { postToSyncApi, requestSyncApi } from './request.ts';
import { clampPullLimit, pullSyncEvents, pushSyncEvents } from './sync-endpoints.ts';

const requests: { url: string; headers: Headers; body: unknown }[] = [];

function stubServer(status: number, body: unknown) {
  // A string goes out as it is, so that a case can send a body that is no JSON, such as `<html>`.
  const text = typeof body === 'string' ? body : JSON.stringify(body);
  vi.stubGlobal('fetch', async (url: string, { headers, body: sent }: RequestInit) => {
    requests.push({ url, headers: new Headers(headers), body: sent });
    return new Response(text, { status });
  });
}

beforeEach(() => {
  requests.length = 0;
  const texts = stubStringStorage();
  // The spaces are there on purpose: the header is later expected to hold the trimmed `key-1`.
  texts.set(DEVICE_KEY_STORAGE_KEY, ' key-1 ');
  texts.set(DEVICE_ID_STORAGE_KEY, 'device-1');
});

// A blank `error` gives way to `message`, as in the 502 case. Text that is no JSON spoils just a
// success; with an error status the message still names status and path, without a detail.
it.each([
  [500, { error: '  Banco indisponível ' }, 'HTTP 500 em /sync/status: Banco indisponível'],
  [502, { error: ' ', message: 'Sem resposta' }, 'HTTP 502 em /sync/status: Sem resposta'],
  [500, '<html>', 'HTTP 500 em /sync/status'],
  [200, 'ok', 'Resposta inválida de /sync/status: esperado JSON.'],
])('tells the user what a reply of %i means', async (status, body, message) => {
  stubServer(status, body);
  await expect(requestSyncApi('/sync/status')).rejects.toMatchObject({ message });
});

it('reads an empty success, and an error status that is an answer, as replies', async () => {
  // A blank body is read as null and becomes `{}`, not an invalid reply.
  stubServer(200, ' ');
  expect(await requestSyncApi('/health')).toEqual({});
  stubServer(409, { success: false });
  const options = { allowStatuses: [409] };
  expect(await postToSyncApi('/sync/push', {}, undefined, options)).toEqual({ success: false });
});

it('calls any cancellation without a reason a time-out', async () => {
  // `throwIfAborted` throws the signal's reason. `abort()` without one supplies a `DOMException`
  // named `AbortError`, which is reported as a time-out although the 15 seconds never ran; an
  // `Error` given as the reason comes through unchanged.
  vi.stubGlobal('fetch', async (_url: string, { signal }: RequestInit) => signal?.throwIfAborted());
  const signal = AbortSignal.abort();
  await expect(requestSyncApi('/health', { signal })).rejects.toThrow('Timeout ao acessar /health');
  const reasoned = { signal: AbortSignal.abort(new Error('A janela foi fechada.')) };
  await expect(requestSyncApi('/health', reasoned)).rejects.toThrow('A janela foi fechada.');
});

it('shows the device key to the clinic’s server and to nobody else', async () => {
  stubServer(200, {});
  // Without a base the call goes to the sync server and carries the device's headers; the lookup
  // names the public origin and must not.
  await postToSyncApi('/sync/pull', {});
  await lookupCep('01310-100');

  const [own, foreign] = requests;
  expect(own?.headers.get('X-Device-Key')).toBe('key-1');
  expect(own?.headers.get('X-Device-Id')).toBe('device-1');
  expect(own?.headers.get('Content-Type')).toBe('application/json');
  expect(foreign?.url).toMatch(/\/api\/cep\/v1\/01310100$/);
  expect(foreign?.headers.has('X-Device-Key') || foreign?.headers.has('X-Device-Id')).toBe(false);
  await expect(lookupCep('0131')).rejects.toThrow('CEP inválido. Informe 8 dígitos.');
});

it('sends no batch with a faulty event', async () => {
  stubServer(200, {});
  // With no events `prepare` is never called, and the check refuses the empty list before anything
  // is posted.
  const push = pushSyncEvents({ events: [] }, async (envelope) => envelope);
  await expect(push).rejects.toThrow('Envelope de sincronização inválido: events não pode ser vazio');
  expect(requests).toEqual([]);
});

it('asks for pages that the server accepts', () => {
  // `'10'` is converted and 3.7 cut to 3. What can't be used as a limit asks for the full page of
  // 25, not for the smallest one.
  const asked = [200, '10', 3.7, 0, -1, Number.NaN, null, 'muitos'].map(clampPullLimit);
  expect(asked).toEqual([25, 10, 3, 25, 25, 25, 25, 25]);
});

it('reads the single list of an older server as the only page', async () => {
  stubServer(200, { success: true, results: ['a', 'b'], cursor: 'c9', hasMore: true });
  const page = await pullSyncEvents({ cursor: null, limit: 200, tenantId: 'clinic' });
  // The reply's own `hasMore: true` is overruled when the items come from `results`, while its
  // cursor is kept.
  expect(page).toEqual({ success: true, items: ['a', 'b'], cursor: 'c9', hasMore: false });
  // The comparison covers the order of the keys too: replacing `limit` after the spread changes
  // its value from 200 to 25 but not its place.
  expect(requests[0]?.body).toBe('{"cursor":null,"limit":25,"tenantId":"clinic"}');
});
