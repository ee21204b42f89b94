import { writingTo } from '@/store/transactions.ts';
import type { Foundation, PulledRows } from '@/store/types.ts';
import { ChargeLedger } from './use-cases/charge-ledger.ts';
import { CreditSettlement } from './use-cases/settle-credits.ts';

/** What other devices did with the clients' credits. */
export function buildCreditSettlement({ stores, createRecordWriters }: Foundation) {
  const records = createRecordWriters();
  const transaction = writingTo('charges', 'installments', 'payments', 'clientCredits');
  const ledger = new ChargeLedger(stores, records, transaction);
  const settlement = new CreditSettlement({ stores, records, ledger, transaction });
  return async (pulled: PulledRows): Promise<void> => {
    const payments = await stores.payments.getMany(pulled('payments'));
    const charges = await stores.charges.getMany([...payments.values()].map(({ chargeId }) => chargeId));
    for (const id of new Set([...charges.values()].map(({ clientId }) => clientId)))
      await settlement.settle(id);
  };
}
