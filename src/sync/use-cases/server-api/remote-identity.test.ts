/*
 * Runs the identity service and the health check against a stubbed `fetch`, with the request layer
 * and the reply readers in between at work. The last test relies on shared state: the health
 * module remembers its first good reply, so a test that got one earlier would keep the later ones
 * from asking.
 */
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { expect, it, vi } from 'vitest';
import { readDeviceCredential } from '@/identity/model/identity-replies.ts';
import { DEVICE_KEY_STORAGE_KEY } from '@/platform/device-values.ts';
import { getAttachmentBackendLimits } from './health.ts';
import { RemoteIdentityService } from './remote-identity.ts';

const identity = new RemoteIdentityService();
const request = { login: 'ana', password: 'segredo', deviceId: 'device-1' };

function stubServer(status: number, body: unknown) {
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify(body), { status }));
}

it('leaves the device key alone: the new one may belong to another clinic', async () => {
  const texts = stubStringStorage().set(DEVICE_KEY_STORAGE_KEY, 'old-key');
  stubServer(200, {
    success: true,
    session: { tenantId: 'other-clinic', bootstrapToken: 'token-1', user: { id: 'user-1', login: 'ana' } },
    deviceAuth: { deviceKey: ' ' },
  });

  const answer = await identity.login(request);

  // The reply names neither `role` nor `roleCodes`; reading it fills in the least, `user` and an
  // empty list.
  expect(answer).toMatchObject({
    ok: true,
    session: { user: { id: 'user-1', role: 'user', roleCodes: [] } },
  });
  // The blank `deviceKey` counts as none, so the credential is the session's `bootstrapToken`. It
  // is handed over in the answer, while the stored key stays as it was.
  expect(answer.ok && readDeviceCredential(answer)).toBe('token-1');
  expect(texts.get(DEVICE_KEY_STORAGE_KEY)).toBe('old-key');
});

it('answers a refusal and a lost connection with a text for the user', async () => {
  stubStringStorage();
  stubServer(401, { success: false, error: 'Código inválido.', requiresTotp: true });
  expect(await identity.login(request)).toEqual({
    ok: false,
    message: 'Código inválido.',
    requiresTotp: true,
  });
  // A success without a session can't be read as a sign-in. It becomes a refusal, with the
  // fallback text because the reply has no `error`.
  stubServer(200, { success: true });
  expect(await identity.login(request)).toEqual({
    ok: false,
    message: 'Não foi possível autenticar a conta existente no servidor.',
  });
  // The browser's English words are dropped for the service's own text, and `isUnanswered` marks
  // that no status came back.
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
  expect(await identity.listUsers()).toEqual({
    ok: false,
    message: 'Falha de rede ao obter a lista de usuários do servidor.',
    isUnanswered: true,
  });
});

it('asks for the attachment limits again after a lost health check', async () => {
  stubStringStorage();
  // The 503 leaves nothing remembered, which is why the second call sends a request again instead
  // of repeating null.
  stubServer(503, {});
  expect(await getAttachmentBackendLimits()).toBeNull();
  stubServer(200, { status: 'ok', attachmentBackend: 'r2', maxAttachmentBytes: 0 });
  // The limit of 0 isn't taken literally: it comes out as 10 × 1024 × 1024 bytes.
  const limits = { attachmentBackend: 'r2', maxAttachmentBytes: 10_485_760 };
  expect(await getAttachmentBackendLimits()).toEqual(limits);
});
