/*
 * Turns account operations into requests to the server that holds the accounts and gives back the
 * reply's JSON. The base address is worked out at each call, so the stored override is consulted
 * every time, unlike the sync base, which is fixed when its module loads. An error status rejects
 * unless the operation allows it; an allowed one resolves just like a success, so the caller must
 * look at the reply's `success` field.
 */
import type {
  RemoteLoginRequest,
  RemoteMasterRegistration,
  RemotePasswordReset,
  RemoteTotpDisabling,
  RemoteTotpEnrollment,
  RemoteUserUpsert,
} from '@/identity/model/identity-api.ts';
import type { PlainObject } from '@/lib/values.ts';
import { computeAuthApiBaseUrl } from './base-address.ts';
import { postToSyncApi, requestSyncApi, type SyncApiOptions } from './request.ts';

/** With these the server says what is wrong with the password or the code, or that it has no second factor. */
const TOTP_ALLOWED_STATUSES = [400, 401, 403, 404, 503];

/**
 * The 401 is let through so that the whole body reaches the caller: a thrown `ErrorReply` would
 * keep the status and a text but lose `requiresTotp`.
 */
export function remoteLogin(request: RemoteLoginRequest): Promise<PlainObject> {
  return postToIdentity('/auth/login', request, { allowStatuses: [401] });
}

export function remoteRegisterMaster(registration: RemoteMasterRegistration): Promise<PlainObject> {
  return postToIdentity('/auth/register-master', registration);
}

export function remoteRequestPasswordReset(request: { login: string }): Promise<PlainObject> {
  return postToIdentity('/auth/password-reset/request', request);
}

export function remoteConfirmPasswordReset(reset: RemotePasswordReset): Promise<PlainObject> {
  return postToIdentity('/auth/password-reset/confirm', reset);
}

export function remoteUpdateProfile(profile: PlainObject): Promise<PlainObject> {
  return postToIdentity('/auth/profile', profile);
}

export function remotePushUser(user: RemoteUserUpsert): Promise<PlainObject> {
  return postToIdentity('/auth/users', user);
}

/**
 * A blank `since` leaves the query out altogether. Otherwise ` a+b ` becomes `?since=a%2Bb`;
 * unencoded, the plus could be read as a space.
 */
export function remoteListUsers(since = ''): Promise<PlainObject> {
  const query = since.trim() && `?since=${encodeURIComponent(since.trim())}`;
  return requestSyncApi(`/auth/users${query}`, {}, computeAuthApiBaseUrl());
}

export function remoteEnrollTotp(enrollment: RemoteTotpEnrollment): Promise<PlainObject> {
  return postToIdentity('/auth/totp/enroll', enrollment, { allowStatuses: TOTP_ALLOWED_STATUSES });
}

export function remoteDisableTotp(request: RemoteTotpDisabling): Promise<PlainObject> {
  return postToIdentity('/auth/totp/disable', request, { allowStatuses: TOTP_ALLOWED_STATUSES });
}

function postToIdentity(path: string, body: object, options?: SyncApiOptions): Promise<PlainObject> {
  return postToSyncApi(path, body, computeAuthApiBaseUrl(), options);
}
