import { isListedEncounter } from '@/encounters/domain/model/encounter.ts';
import type { RemoteRosterUser } from '@/identity/model/identity-api.ts';
import { changeUser } from '@/identity/model/managed-user.ts';
import { normalizeLogin, type User } from '@/identity/model/user.ts';
import { findsWords, foldSearchText } from '@/lib/search-text.ts';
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
    const byLogin = new Map(listed.map((account) => [normalizeLogin(account.login), account]));
    let hasNews = false;
    for (const former of await this.deps.stores.users.list()) {
      const present = listedIds.has(former.id) ? undefined : byLogin.get(normalizeLogin(former.login));
      if (!present || !isSamePerson(former, present)) continue;
      await this.handOverVisits(former.id, present.id);
      await handOverForms(former.id, present.id);
      if (await this.replace(former.id, present.id)) hasNews = true;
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

/** A locum's login goes to the next one, who would sign as the one before. A master has proved it with the password. */
function isSamePerson(former: User, present: RemoteRosterUser): boolean {
  const isNamedIn = (a: string, b: string) => findsWords(a)(foldSearchText(b));
  const [name, presentName] = [former.fullName, present.fullName];
  return former.role === 'master' || isNamedIn(name, presentName) || isNamedIn(presentName, name);
}

function learnFrom(former: User, present: User): User | undefined {
  const { crmvUf, crmvNumber, signature } = former;
  const change = {
    ...(crmvNumber && !present.crmvNumber && { crmvUf, crmvNumber }),
    ...(signature && !present.signature && { signature }),
  };
  return Object.keys(change).length > 0 ? changeUser(present, { userId: present.id, ...change }) : undefined;
}
