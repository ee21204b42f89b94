import type { PlainObject } from '@/lib/values.ts';
import type {
  RemoteLoginRequest,
  RemoteMasterRegistration,
  RemotePasswordReset,
  RemoteRosterUser,
  RemoteSignIn,
  RemoteTotpDisabling,
  RemoteTotpEnrollment,
  RemoteUserUpsert,
} from './identity-api.ts';

export interface RemoteFailure {
  ok: false;
  /** The server's own words, else what this device knows. */
  message: string;
  /** The account has a second factor, and its code is missing or wrong. */
  requiresTotp?: true;
  /** Of a reply with an error status; the server may also refuse without one, or never have answered. */
  status?: number;
  /** Nothing came back, so nobody knows whether the request arrived. */
  isUnanswered?: true;
}

export type RemoteAnswer<Accepted = object> = ({ ok: true } & Accepted) | RemoteFailure;

/**
 * The accounts on the clinic's server. Nothing here throws, and nothing is stored: whether a new device key
 * replaces the old one is decided after the reply, when it is known which clinic it belongs to.
 */
export interface RemoteIdentity {
  login(request: RemoteLoginRequest): Promise<RemoteAnswer<RemoteSignIn>>;
  registerMaster(registration: RemoteMasterRegistration): Promise<RemoteAnswer<RemoteSignIn>>;
  requestPasswordReset(request: { login: string }): Promise<RemoteAnswer<{ message: string }>>;
  confirmPasswordReset(reset: RemotePasswordReset): Promise<RemoteAnswer<RemoteSignIn>>;
  updateProfile(profile: PlainObject): Promise<RemoteAnswer>;
  pushUser(user: RemoteUserUpsert): Promise<RemoteAnswer<{ user: RemoteRosterUser | null }>>;
  /** The whole list, inactive users too, or what changed since a time. */
  listUsers(since?: string): Promise<RemoteAnswer<{ users: RemoteRosterUser[] }>>;
  enrollTotp(enrollment: RemoteTotpEnrollment): Promise<RemoteAnswer>;
  disableTotp(request: RemoteTotpDisabling): Promise<RemoteAnswer>;
}
