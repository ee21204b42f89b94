import { balanceOfCharge, type ChargeRecords, sumOpenParts } from '@/finance/model/charge-balance.ts';
import { sumAvailableClientCredit } from '@/finance/model/client-credit-rules.ts';
import { isInstallmentPayable, listEffectivePayments } from '@/finance/model/receivable-rules.ts';
import { isInForce } from '@/finance/model/supersession.ts';
import { fromCents, sumCents, toCents } from '@/lib/money.ts';
import type { ClinicContainer } from '../clinic-container.ts';

type ClinicsMoney = Pick<ClinicContainer, 'charges' | 'installments' | 'payments' | 'clientCredits'>;

/** Money that came in and neither pays a charge nor is a client's credit, or does both. */
export async function findUncountedMoney(clinic: ClinicsMoney): Promise<string[]> {
  const received = listEffectivePayments(await clinic.payments.list()).filter(
    ({ method }) => method !== 'client_credit',
  );
  const paid = (await listChargeRecords(clinic)).map((records) =>
    isInForce(records.charge) ? records.charge.paidAmount : balanceOfCharge(records).paidAmount,
  );
  const creditCents = toCents(sumAvailableClientCredit(await clinic.clientCredits.list()));
  const [cameIn, counts] = [sumCents(received.map(({ amount }) => amount)), sumCents(paid) + creditCents];
  return cameIn === counts ? [] : [`${fromCents(cameIn)} came in, ${fromCents(counts)} count`];
}

/** What the dashboard says came in this month, where it all did, against the payments that stand. */
export async function findWrongReceipts(clinic: Pick<ClinicContainer, 'payments' | 'dashboardReader'>) {
  const { revenueThisMonth } = await clinic.dashboardReader.readDay();
  const received = listEffectivePayments(await clinic.payments.list()).filter(
    ({ method }) => method !== 'client_credit',
  );
  const cents = sumCents(received.map(({ amount }) => amount));
  return toCents(revenueThisMonth) === cents ? [] : [`${fromCents(cents)} came in, not ${revenueThisMonth}`];
}

/**
 * Charges whose installments ask for something else than is owed: the stored ones, or `asShown` by the screens,
 * which join what several devices wrote.
 */
export async function findWrongDebts(clinic: ClinicsMoney, { asShown = false } = {}): Promise<string[]> {
  return (await listChargeRecords(clinic)).flatMap((records) => {
    const { charge, installments } = records;
    if (!isInForce(charge)) return [];
    const balance = balanceOfCharge(records);
    const owed = fromCents(Math.max(0, toCents(balance.charge.totalAmount) - toCents(balance.paidAmount)));
    const asked = sumOpenParts(asShown ? balance.installments : installments.filter(isInstallmentPayable));
    return asked === owed ? [] : [`${charge.id} owes ${owed}, but is asked for ${asked}`];
  });
}

async function listChargeRecords(clinic: ClinicsMoney): Promise<ChargeRecords[]> {
  const installments = await clinic.installments.list();
  const payments = await clinic.payments.list();
  const credits = await clinic.clientCredits.list();
  return (await clinic.charges.list()).map((charge) => ({
    charge,
    installments: installments.filter(({ chargeId }) => chargeId === charge.id),
    payments: payments.filter(({ chargeId }) => chargeId === charge.id),
    credits,
  }));
}
