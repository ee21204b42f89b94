/*
 * Wires up the follow-up work after records were pulled from other devices. Both settlements share
 * one ledger and one transaction over the four money stores, and the returned generator passes on
 * what they yield.
 */
import { writingTo } from '@/store/transactions.ts';
import type { Foundation, Settlement } from '@/store/types.ts';
import { ChargeLedger } from './use-cases/charge-ledger.ts';
import { CreditSettlement } from './use-cases/settle-credits.ts';
import { DeletedPaymentSettlement } from './use-cases/settle-deleted-payments.ts';

/** What other devices did with the clients' money and credits. */
export function buildMoneySettlement({ stores, createRecordWriters }: Foundation): Settlement {
  const transaction = writingTo('charges', 'installments', 'payments', 'clientCredits');
  const ledger = new ChargeLedger(stores, createRecordWriters(), transaction);
  const deletedPayments = new DeletedPaymentSettlement({ stores, ledger, transaction });
  const credits = new CreditSettlement({ stores, ledger, transaction });
  return async function* (pulled) {
    // Credits come second: their settlement starts only after that of the deleted payments has
    // finished.
    yield* deletedPayments.settle(pulled);
    yield* credits.settle(pulled);
  };
}
