/*
 * Creates a master account where the database has no users, and signs it in at once. The form is
 * checked before the slow hashing; a transaction then looks again for users and adds the account
 * together with its security event. Releasing the device and starting the session follow only once
 * that has succeeded. The number of business records found decides both which event is written and
 * whether an earlier clinic's key is dropped.
 */
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { createUser, type FirstMasterForm, type NewUser } from '../model/new-user.ts';
import { refused } from '../model/outcome.ts';
import { passwordProblem } from '../model/password-fields.ts';
import { actorOf, type SecurityEvent, userAuditImage } from '../model/security-event.ts';
import type { SignInOutcome } from '../model/sign-in.ts';
import { normalizeLogin, type User } from '../model/user.ts';
import type { AccountRecords } from './account-records.ts';
import type { AuthService } from './auth-service.ts';
import { releaseDevice } from './device-release.ts';
import { newPasswordFields } from './passwords.ts';

export interface FirstMasterDependencies {
  users: Stores['users'];
  authService: AuthService;
  accounts: AccountRecords;
  countBusinessRecords: () => Promise<number>;
  transaction: TransactionRunner;
}

const ALREADY_DONE = refused('Bootstrap já concluído.');

/** The first account of an installation, or of a database that lost its users. */
export class FirstMaster {
  private readonly deps: FirstMasterDependencies;

  constructor(deps: FirstMasterDependencies) {
    this.deps = deps;
  }

  async createBootstrapMaster({ password, ...form }: FirstMasterForm): Promise<SignInOutcome> {
    const { users, authService, accounts, countBusinessRecords, transaction } = this.deps;
    if ((await users.count()) > 0) return ALREADY_DONE;
    if (!normalizeLogin(form.login)) return refused('Login obrigatório.');
    const problem = passwordProblem(password);
    if (problem) return refused(problem);
    // The role fields come after the spread, so nothing in the form can replace them.
    const account: NewUser = { ...form, role: 'master', roleCodes: ['system_master'] };
    const master = createUser(account, await newPasswordFields(password));
    // Creating the account is also its first sign-in, hence the same time for both.
    const user = { ...master, lastLoginAt: master.createdAt };
    const foundRecords = await countBusinessRecords();
    const isFirst = await transaction.run(async () => {
      // While the password was being hashed, another tab may have brought a clinic's users here.
      if ((await users.count()) > 0) return false;
      await accounts.add(user, describe(user, foundRecords));
      return true;
    });
    if (!isFirst) return ALREADY_DONE;
    // Records without users still belong to a clinic, so its key and tenant id stay. With 12
    // records found, the event reports 12 and nothing is released; with 0, both values go.
    if (foundRecords === 0) releaseDevice();
    return authService.rotateSession(user);
  }
}

/**
 * The new master is its own actor, as nobody else exists who could have created it.
 */
function describe(user: User, foundRecords: number): SecurityEvent {
  const event = { entityId: user.id, actor: actorOf(user), after: userAuditImage(user) };
  const { roleCodes } = user;
  if (foundRecords === 0) {
    return { ...event, eventType: 'security.bootstrap_master.created', payload: { roleCodes } };
  }
  return {
    ...event,
    eventType: 'security.bootstrap_master.recovered_orphaned_database',
    payload: { roleCodes, recoveredBusinessRecordCount: foundRecords },
  };
}
