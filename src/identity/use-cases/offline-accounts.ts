import type { Stores, TransactionRunner } from '@/store/types.ts';
import type { RemoteSignIn } from '../model/identity-api.ts';
import { toOfflineUser, toTotpFields } from '../model/server-account.ts';
import { CLEARED_TOTP_FIELDS, type User } from '../model/user.ts';
import type { AccountRecords } from './account-records.ts';
import { newPasswordFields } from './passwords.ts';

export interface OfflineAccountsDependencies {
  users: Stores['users'];
  accounts: AccountRecords;
  transaction: TransactionRunner;
}

/** Accounts that the server has let in, kept so that the same password opens this device without a network. */
export class OfflineAccounts {
  private readonly deps: OfflineAccountsDependencies;

  constructor(deps: OfflineAccountsDependencies) {
    this.deps = deps;
  }

  async seedRemoteUserForOfflineLogin(
    { session, totp }: RemoteSignIn,
    password: string,
    isFirstClinic: boolean,
  ): Promise<User> {
    const { users, accounts, transaction } = this.deps;
    const passwordFields = await newPasswordFields(password);
    return transaction.run(async () => {
      const earlier = await users.getById(session.user.id);
      const twoStep = totp ? toTotpFields(totp, earlier) : CLEARED_TOTP_FIELDS;
      const user = toOfflineUser(session.user, earlier, { ...passwordFields, ...twoStep });
      if (isFirstClinic && !earlier) await this.closeAccountsMadeHere();
      await this.retireNamesakes(user);
      await accounts.save(user, earlier);
      return user;
    });
  }

  /**
   * The server has taken the password and wants a code that this device can't check. From the next sign-in on it is
   * asked first: let in by the password alone, the person would go on without a key of their own.
   */
  async noteTwoStepElsewhere(userId: string): Promise<void> {
    await this.deps.accounts.change(userId, ({ totpSecret }) =>
      totpSecret ? {} : { totpEnabledAt: new Date().toISOString() },
    );
  }

  /**
   * The clinic never heard of whoever made an account here before it came, a master as a rule. From now on its
   * server decides whom it lets in.
   */
  private async closeAccountsMadeHere(): Promise<void> {
    const { users } = this.deps;
    const accounts = await users.list();
    await users.saveMany(accounts.map((account) => ({ ...account, passwordHash: '', passwordSalt: '' })));
  }

  /**
   * An account made here earlier gives up its login: the sign-in would pick either of the two. Its `updatedAt`
   * stays, or the next sync would deactivate that person on every device of the clinic.
   */
  private async retireNamesakes(user: User): Promise<void> {
    const { users } = this.deps;
    const namesakes = await users.listByLoginNormalized(user.loginNormalized);
    const deactivatedAt = new Date().toISOString();
    await users.saveMany(
      namesakes
        .filter(({ id }) => id !== user.id)
        .map((namesake) => ({ ...namesake, isActive: false, deactivatedAt, loginNormalized: namesake.id })),
    );
  }
}
