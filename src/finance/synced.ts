import { writingTo } from '@/store/transactions.ts';
import type { Foundation, Settlement } from '@/store/types.ts';
import { ChargeLedger } from './use-cases/charge-ledger.ts';
import { CreditSettlement } from './use-cases/settle-credits.ts';

/** What other devices did with the clients' credits. */
export function buildCreditSettlement({ stores, createRecordWriters }: Foundation): Settlement {
  const transaction = writingTo('charges', 'installments', 'payments', 'clientCredits');
  const ledger = new ChargeLedger(stores, createRecordWriters(), transaction);
  const settlement = new CreditSettlement({ stores, ledger, transaction });
  return (pulled) => settlement.settle(pulled);
}
