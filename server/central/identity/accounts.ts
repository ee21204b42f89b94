import type { Central } from '../central.ts';
import { Refusal } from '../http.ts';
import type { Table } from '../journal/table.ts';
import type { AccountFields } from './account-fields.ts';
import type { TwoStep } from './two-step.ts';

export interface Account extends AccountFields {
  id: string;
  tenantId: string;
  passwordHash: string | null;
  twoStep: TwoStep | null;
  reset: { tokenHash: string; expiresAt: string } | null;
  lastLoginAt: string | null;
  updatedAt: string;
}

export class Accounts {
  readonly #central: Central;
  readonly #accounts: Table<Account>;

  constructor(central: Central) {
    this.#central = central;
    this.#accounts = central.journal.table('accounts');
  }

  get(id: string): Account | undefined {
    return this.#accounts.get(id);
  }

  find(matches: (account: Account) => boolean): Account | undefined {
    return [...this.#accounts.values()].find(matches);
  }

  /** One login opens one account among all clinics: the sign-in screen asks for no clinic. */
  findByLogin(login: string): Account | undefined {
    const wanted = normalizeLogin(login);
    return this.find((account) => normalizeLogin(account.login) === wanted);
  }

  listOfClinic(tenantId: string): Account[] {
    return [...this.#accounts.values()].filter((account) => account.tenantId === tenantId);
  }

  refuseTakenLogin(login: string, ownId?: string): void {
    const owner = this.findByLogin(login);
    if (owner && owner.id !== ownId) throw new Refusal('Já existe usuário com este login.');
  }

  /** What a sign-in leaves behind is no edit: with a new `updatedAt` every device would take it for one. */
  saveTraces(account: Account): void {
    this.#accounts.put(account.id, account);
  }

  /** Devices take over what is later than their copy, so no two edits share a time. */
  saveEdit(account: Omit<Account, 'updatedAt'>): Account {
    const previous = Date.parse(this.get(account.id)?.updatedAt ?? '') || 0;
    const updatedAt = new Date(Math.max(this.#central.now().getTime(), previous + 1)).toISOString();
    const edited = { ...account, updatedAt };
    this.#accounts.put(edited.id, edited);
    return edited;
  }
}

function normalizeLogin(login: string): string {
  return login.trim().toLocaleLowerCase('pt-BR');
}
