import { compareCodeUnits } from '@/lib/sorting.ts';
import type { Stores } from '@/store/types.ts';
import { enteredIdOf } from '../model/moved-payments.ts';
import { listEffectivePayments } from '../model/receivable-rules.ts';
import type { ClientCredit, Payment } from '../model/receivables.ts';
import type { ChargeLedger } from './charge-ledger.ts';

/** What was paid with a credit, on the bill on which it counts by now. */
export interface CreditUse {
  /** The name under which the credit knows it. */
  id: string;
  payment: Payment;
}

interface CreditUseSources {
  stores: Pick<Stores, 'charges' | 'payments'>;
  ledger: ChargeLedger;
}

/** The latest first; none while some are still on their way here, and any may be the latest. */
export async function listCreditUses(
  { clientId, uses = {} }: ClientCredit,
  { stores, ledger }: CreditUseSources,
): Promise<CreditUse[]> {
  const ids = Object.keys(uses);
  const made = await stores.payments.getMany(ids);
  if (made.size < ids.length) return [];
  const bills = await ledger.completeMany(await stores.charges.listByClient(clientId));
  const counted = bills.filter(({ charge }) => !charge.supersededAt).flatMap(({ payments }) => payments);
  return listEffectivePayments(counted)
    .map((payment) => ({ id: enteredIdOf(payment), payment }))
    .filter(({ id }) => made.has(id))
    .sort(
      (a, b) => compareCodeUnits(b.payment.receivedAt, a.payment.receivedAt) || compareCodeUnits(b.id, a.id),
    );
}
