import { logger } from '@/platform/log.ts';
import { writingTo } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { WrittenRows } from '@/store/written-rows.ts';
import { ChargeLedger } from './use-cases/charge-ledger.ts';
import { CreditSettlement } from './use-cases/settle-credits.ts';

/** What other devices did with the clients' credits. */
export function buildCreditSettlement({ stores, createRecordWriters }: Foundation) {
  const payments = new WrittenRows('payments');
  const records = createRecordWriters();
  const transaction = writingTo('charges', 'installments', 'payments', 'clientCredits');
  const ledger = new ChargeLedger(stores, records, transaction);
  const settlement = new CreditSettlement({ stores, records, ledger, transaction });
  return {
    /** Call it once everything that belongs to the bills has arrived. */
    async settleNoticed(): Promise<void> {
      try {
        const written = await stores.payments.getMany(payments.take());
        const charges = await stores.charges.getMany([...written.values()].map(({ chargeId }) => chargeId));
        for (const id of new Set([...charges.values()].map(({ clientId }) => clientId)))
          await settlement.settle(id);
      } catch (error) {
        logger.module('finance').error('Falha ao conferir haveres.', { error: String(error) });
      }
    },
  };
}
