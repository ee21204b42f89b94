import { writingTo } from '@/store/transactions.ts';
import type { Foundation, PulledRows } from '@/store/types.ts';
import { ChargeLedger } from './use-cases/charge-ledger.ts';
import { CreditSettlement } from './use-cases/settle-credits.ts';

/** What other devices did with the clients' credits. */
export function buildCreditSettlement({ stores, createRecordWriters }: Foundation) {
  const transaction = writingTo('charges', 'installments', 'payments', 'clientCredits');
  const ledger = new ChargeLedger(stores, createRecordWriters(), transaction);
  const settlement = new CreditSettlement({ stores, ledger, transaction });

  /** Of the clients for whose bills a use has arrived. */
  async function findUsed(paymentIds: readonly string[]): Promise<string[]> {
    const payments = [...(await stores.payments.getMany(paymentIds)).values()];
    const uses = payments.filter(({ method }) => method === 'client_credit');
    const charges = await stores.charges.getMany(uses.map(({ chargeId }) => chargeId));
    const clients = new Set([...charges.values()].map(({ clientId }) => clientId));
    const found = await Promise.all([...clients].map((id) => stores.clientCredits.listByClient(id)));
    return found.flat().map(({ id }) => id);
  }

  return async (pulled: PulledRows): Promise<void> =>
    settlement.settle([...new Set([...pulled('clientCredits'), ...(await findUsed(pulled('payments')))])]);
}
