/*
 * Offers the account operations as calls that resolve to a value even when they fail: `ok: true`
 * with the data read, or `ok: false` with a message for the user. Methods differ in what they hand
 * to `ask`: the request to send, the reader for its reply and two fallback texts. `ask` then tells
 * success, refusal and failure apart, so the methods need no error handling of their own. The
 * class holds no state, and keeping a session or credential is up to the caller.
 */
import type {
  RemoteIdentitySession,
  RemoteLoginRequest,
  RemoteMasterRegistration,
  RemotePasswordReset,
  RemoteRosterUser,
  RemoteSignIn,
  RemoteTotpDisabling,
  RemoteTotpEnrollment,
  RemoteUserUpsert,
} from '@/identity/model/identity-api.ts';
import { readRemoteSignIn, readRoster, readRosterUser } from '@/identity/model/identity-replies.ts';
import type { RemoteAnswer, RemoteFailure, RemoteIdentity } from '@/identity/model/remote-identity.ts';
import { firstNonBlankText, type PlainObject, storedFields } from '@/lib/values.ts';
import {
  remoteConfirmPasswordReset,
  remoteDisableTotp,
  remoteEnrollTotp,
  remoteListUsers,
  remoteLogin,
  remotePushUser,
  remoteRegisterMaster,
  remoteRequestPasswordReset,
  remoteUpdateProfile,
} from './identity-endpoints.ts';
import { ErrorReply } from './request.ts';

/**
 * Fallbacks for when a failure brings no words fit to show. `refused` goes with a reply that came
 * back without success, `unreachable` with a thrown error that is a `TypeError`, has a blank
 * message or is no `Error`.
 */
interface FailureTexts {
  refused: string;
  unreachable: string;
}

export class RemoteIdentityService implements RemoteIdentity {
  login(request: RemoteLoginRequest): Promise<RemoteAnswer<RemoteSignIn>> {
    return ask(() => remoteLogin(request), readRemoteSignIn, {
      refused: 'Não foi possível autenticar a conta existente no servidor.',
      unreachable:
        'Falha de rede ao autenticar no servidor canônico. Verifique a conectividade do serviço de identidade.',
    });
  }

  registerMaster(registration: RemoteMasterRegistration): Promise<RemoteAnswer<RemoteSignIn>> {
    return ask(() => remoteRegisterMaster(registration), readRemoteSignIn, {
      refused: 'Não foi possível criar a conta no servidor.',
      unreachable: 'Falha de rede ao criar a conta no servidor.',
    });
  }

  requestPasswordReset(request: { login: string }): Promise<RemoteAnswer<{ message: string }>> {
    return ask(() => remoteRequestPasswordReset(request), readResetMessage, {
      refused: 'Não foi possível iniciar a recuperação de senha.',
      unreachable: 'Falha de rede ao iniciar a recuperação de senha.',
    });
  }

  /**
   * The reply is read like that of a login, so a bare `success: true` without a sign-in comes out
   * as a refusal.
   */
  confirmPasswordReset(reset: RemotePasswordReset): Promise<RemoteAnswer<RemoteSignIn>> {
    return ask(() => remoteConfirmPasswordReset(reset), readRemoteSignIn, {
      refused: 'Não foi possível redefinir a senha.',
      unreachable: 'Falha de rede ao redefinir a senha.',
    });
  }

  updateProfile(profile: PlainObject): Promise<RemoteAnswer> {
    return ask(() => remoteUpdateProfile(profile), nothingMore, {
      refused: 'Não foi possível atualizar o perfil no servidor.',
      unreachable: 'Falha de rede ao atualizar o perfil no servidor.',
    });
  }

  /**
   * A `user` that can't be read gives `{ user: null }` within an accepted answer, not a refusal,
   * because the object around it is still truthy.
   */
  pushUser(user: RemoteUserUpsert): Promise<RemoteAnswer<{ user: RemoteRosterUser | null }>> {
    return ask(
      () => remotePushUser(user),
      (reply) => ({ user: readRosterUser(reply['user']) }),
      {
        refused: 'Não foi possível enviar o usuário ao servidor.',
        unreachable: 'Falha de rede ao enviar o usuário ao servidor.',
      },
    );
  }

  listUsers(since?: string): Promise<RemoteAnswer<{ users: RemoteRosterUser[] }>> {
    return ask(
      () => remoteListUsers(since),
      (reply) => ({ users: readRoster(reply['users']) }),
      {
        refused: 'Não foi possível obter a lista de usuários.',
        unreachable: 'Falha de rede ao obter a lista de usuários do servidor.',
      },
    );
  }

  /**
   * A refused code arrives with an allowed status and shows the server's own text. A status
   * outside that list, such as 500, is thrown and shown as `HTTP 500 em /auth/totp/enroll`, with
   * `status` set.
   */
  enrollTotp(enrollment: RemoteTotpEnrollment): Promise<RemoteAnswer> {
    return ask(() => remoteEnrollTotp(enrollment), nothingMore, {
      refused: 'Não foi possível ativar a verificação em duas etapas.',
      unreachable:
        'Sem conexão com o servidor. A verificação em duas etapas precisa ser ativada online — é o servidor que passa a exigir o código nos outros aparelhos.',
    });
  }

  disableTotp(request: RemoteTotpDisabling): Promise<RemoteAnswer> {
    return ask(() => remoteDisableTotp(request), nothingMore, {
      refused: 'Não foi possível desativar a verificação em duas etapas.',
      unreachable:
        'Sem conexão com o servidor. Desativar a verificação em duas etapas precisa ser feito online.',
    });
  }
}

/**
 * `send` and `accept` both run inside the try, so an exception from either becomes a failure value
 * and callers need no catch.
 */
async function ask<Accepted extends object>(
  send: () => Promise<PlainObject>,
  accept: (reply: PlainObject) => Accepted | null,
  texts: FailureTexts,
): Promise<RemoteAnswer<Accepted>> {
  try {
    const reply = await send();
    // Nothing but a literal `true` counts as success: an empty body, read as `{}`, is refused.
    // `accept` can still turn a successful reply down by giving null.
    const accepted = reply['success'] === true ? accept(reply) : null;
    return accepted ? { ok: true, ...accepted } : refusal(reply, texts.refused);
  } catch (error) {
    // For a lost connection browsers throw a TypeError with English words of their own.
    const words = error instanceof Error && !(error instanceof TypeError) ? error.message : '';
    // A time-out is a plain `Error`, so its text `Timeout ao acessar …` is kept and `unreachable`
    // isn't used.
    const message = firstNonBlankText(words, texts.unreachable);
    // An error status proves that the server answered, and callers get it as `status`. After a
    // time-out or a lost connection the operation may still have taken effect on the server, which
    // `isUnanswered` lets them take into account.
    if (error instanceof ErrorReply) return { ok: false, message, status: error.status };
    return { ok: false, message, isUnanswered: true };
  }
}

/**
 * Replies that were let through despite an error status end here too, so a login's 401 gives a
 * failure without `status`. `requiresTotp` is present just when the server sent exactly `true`;
 * otherwise the key is left out.
 */
function refusal(reply: PlainObject, fallback: string): RemoteFailure {
  const { error, requiresTotp } = storedFields<RemoteIdentitySession>(reply);
  const message = firstNonBlankText(error, fallback);
  return requiresTotp === true ? { ok: false, message, requiresTotp } : { ok: false, message };
}

/**
 * The standard text leaves open whether the account exists, so it fits a successful reply that
 * brings no message.
 */
function readResetMessage(reply: PlainObject): { message: string } {
  const standard = 'Se a conta existir, enviaremos instruções de recuperação.';
  return { message: firstNonBlankText(reply['message'], standard) };
}

/**
 * For operations whose success carries no data. It must give an object, since `ask` takes null for
 * a refusal.
 */
function nothingMore(): object {
  return {};
}
