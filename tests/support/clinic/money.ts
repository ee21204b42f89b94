import type { FoundationContainer } from '@/container/foundation-container.ts';
import { balanceOfCharge, sumOpenParts } from '@/finance/model/charge-balance.ts';
import {
  isChargeActive,
  isInstallmentPayable,
  listEffectivePayments,
  sumAvailableClientCredit,
} from '@/finance/model/receivables.ts';
import { fromCents, sumCents, toCents } from '@/lib/money.ts';

type ClinicsMoney = Pick<FoundationContainer, 'charges' | 'installments' | 'payments' | 'clientCredits'>;

/**
 * Where money was counted twice or forgotten. Every real that came in either pays a charge or is the client's
 * credit, and installments ask for exactly what is owed. With `asShown`, charges count as the screens show them,
 * which join what several devices wrote.
 */
export async function findWrongMoney(clinic: ClinicsMoney, { asShown = false } = {}): Promise<string[]> {
  const payments = await clinic.payments.list();
  const credits = await clinic.clientCredits.list();
  const installments = await clinic.installments.list();
  const faults: string[] = [];
  const paid: number[] = [];
  for (const charge of await clinic.charges.list()) {
    const ofCharge = (record: { chargeId: string }) => record.chargeId === charge.id;
    const records = {
      charge,
      credits,
      installments: installments.filter(ofCharge),
      payments: payments.filter(ofCharge),
    };
    const balance = balanceOfCharge(records);
    const isStored = isChargeActive(charge) && !asShown;
    paid.push(isStored ? charge.paidAmount : balance.paidAmount);
    if (!isChargeActive(charge)) continue;
    const owed = fromCents(Math.max(0, toCents(charge.totalAmount) - toCents(balance.paidAmount)));
    const asking = isStored ? records.installments.filter(isInstallmentPayable) : balance.installments;
    if (sumOpenParts(asking) !== owed)
      faults.push(`${charge.id} owes ${owed}, but its installments ask for ${sumOpenParts(asking)}`);
  }
  const received = listEffectivePayments(payments).filter(({ method }) => method !== 'client_credit');
  const receivedCents = sumCents(received.map(({ amount }) => amount));
  const countedCents = sumCents(paid) + toCents(sumAvailableClientCredit(credits));
  if (receivedCents !== countedCents)
    faults.push(`${fromCents(receivedCents)} came in, ${fromCents(countedCents)} count as paid or as credit`);
  return faults;
}
