import type { PayableTitle } from '@/finance/model/payable-title.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { fromCents, sumMoney, toCents } from '@/lib/money.ts';
import { createPurchaseInstallment, type PurchaseDocument, type PurchaseInstallment } from './document.ts';
import { pairTitles } from './invoice-titles.ts';

/**
 * Why the instalments can't stand as they were corrected: more was paid of one than it asks for by now, while another
 * is open. The clinic would pay that money twice.
 */
export function describeOverpaidTitle(
  document: PurchaseDocument,
  titles: readonly PayableTitle[],
): string | null {
  const pairs = pairTitles(document, titles);
  const isOpen = document.installments.some(
    (installment) => toCents(installment.amount) > toCents(pairs.get(installment)?.paidAmount),
  );
  if (!isOpen) return null;
  const asked = new Map([...pairs].map(([installment, title]) => [title, installment.amount]));
  const overpaid = titles.find((title) => toCents(title.paidAmount) > toCents(asked.get(title)));
  if (!overpaid) return null;
  const paid = formatCurrencyBRL(overpaid.paidAmount);
  return `Já foram pagos ${paid} da parcela ${overpaid.installmentLabel}. Mantenha nela ao menos esse valor: o que falta do total vai nas outras.`;
}

/**
 * A reversed invoice, entered anew with other instalments than those that were paid of it: they stay as they are, and the
 * new ones ask for the rest, on its days: what was paid covers those that are due first.
 */
export function keepPaidInstallments(
  document: PurchaseDocument,
  paidBefore: readonly PayableTitle[],
): PurchaseDocument {
  if (!describeOverpaidTitle(document, paidBefore)) return document;
  const paid = paidBefore.map(({ installmentLabel: number, dueAt, paidAmount: amount }) =>
    createPurchaseInstallment({ number, dueAt, amount }),
  );
  let left = toCents(document.totals.totalAmount);
  const askForRest = (installment: PurchaseInstallment) => {
    const cents = Math.min(toCents(installment.amount), left);
    left -= cents;
    return { ...installment, amount: fromCents(cents) };
  };
  const kept = paid.map(askForRest);
  const open = document.installments.toReversed().map(askForRest).toReversed();
  return { ...document, installments: [...kept, ...open].filter(({ amount }) => amount > 0) };
}

/** For whoever enters a reversed invoice anew: what was paid of it need not be paid again. */
export function describePaidBefore(titles: readonly PayableTitle[]): string[] {
  const paid = sumMoney(titles.map(({ paidAmount }) => paidAmount));
  if (paid === 0) return [];
  return [
    `Desta nota já foram pagos ${formatCurrencyBRL(paid)} antes do estorno. O valor consta em Contas a Pagar.`,
  ];
}
