import { isListedEncounter } from '@/encounters/domain/model/encounter.ts';
import type { RemoteRosterUser } from '@/identity/model/identity-api.ts';
import { changeUser } from '@/identity/model/managed-user.ts';
import { normalizeLogin, type User } from '@/identity/model/user.ts';
import { handOverForms } from '@/platform/kept-forms.ts';
import type { RecordWriters, Stores, TransactionOver } from '@/store/types.ts';

export interface AccountsMadeHereDependencies {
  stores: Pick<Stores, 'users' | 'encounters'>;
  records: Pick<RecordWriters, 'encounters'>;
  transactionOver: TransactionOver;
}

/**
 * Whoever worked on this device before the clinic had a server got another account there, under the same login. No other
 * device knows the first one: it named nobody as the veterinarian of those visits, and printed them as whoever pressed
 * the button.
 */
export class AccountsMadeHere {
  private readonly deps: AccountsMadeHereDependencies;

  constructor(deps: AccountsMadeHereDependencies) {
    this.deps = deps;
  }

  /** Gives whether an account that the clinic knows learned something new of its person. */
  async handOver(listed: readonly RemoteRosterUser[]): Promise<boolean> {
    const listedIds = new Set(listed.map(({ id }) => id));
    const idByLogin = new Map(listed.map(({ id, login }) => [normalizeLogin(login), id]));
    let hasNews = false;
    for (const { id, login } of await this.deps.stores.users.list()) {
      const presentId = listedIds.has(id) ? undefined : idByLogin.get(normalizeLogin(login));
      if (presentId === undefined) continue;
      await this.handOverVisits(id, presentId);
      await handOverForms(id, presentId);
      if (await this.replace(id, presentId)) hasNews = true;
    }
    return hasNews;
  }

  /** Listed beside the present account, the former one would be given the rights that were meant for the person. */
  private replace(formerId: string, presentId: string): Promise<boolean> {
    const { stores, transactionOver } = this.deps;
    return transactionOver('users').run(async () => {
      const former = await stores.users.getById(formerId);
      const present = await stores.users.getById(presentId);
      if (!former || !present) return false;
      const learned = learnFrom(former, present);
      if (learned) await stores.users.upsert(learned);
      await stores.users.remove(formerId);
      return learned !== undefined;
    });
  }

  private async handOverVisits(formerId: string, responsibleUserId: string): Promise<void> {
    const { stores, records, transactionOver } = this.deps;
    for (const { id } of await stores.encounters.listByResponsible(formerId)) {
      await transactionOver('encounters', 'outbox', 'syncRecords', 'auditEvents').run(async () => {
        const visit = await stores.encounters.getById(id);
        if (visit?.responsibleUserId !== formerId) return;
        // A draft stays on its device until it is saved.
        if (isListedEncounter(visit)) {
          await records.encounters.carryOver(id, (stored) => ({ ...stored, responsibleUserId }));
        } else await stores.encounters.upsert({ ...visit, responsibleUserId });
      });
    }
  }
}

function learnFrom(former: User, present: User): User | undefined {
  const { crmvUf, crmvNumber, signature } = former;
  const change = {
    ...(crmvNumber && !present.crmvNumber && { crmvUf, crmvNumber }),
    ...(signature && !present.signature && { signature }),
  };
  return Object.keys(change).length > 0 ? changeUser(present, { userId: present.id, ...change }) : undefined;
}
