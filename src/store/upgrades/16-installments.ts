/*
 * Reads all charges and writes a plan of installments for those that have none yet. The plans are
 * built in memory by planInstallments and stored in a single bulkPut; the charges themselves are
 * not changed.
 */
import { isNonBlankText } from '@/lib/values.ts';
import { localeNumberOr, textOr } from './stored-values.ts';
import type { StoredRow, UpgradeTransaction } from './transaction.ts';

/** A number beyond this was typed into the wrong field: written out, it would keep the database from ever opening. */
const MOST_INSTALLMENTS = 999;

/** Version 16: every charge gets its plan of installments. What was paid of several is allocated in version 22. */
export async function addInstallments(transaction: UpgradeTransaction): Promise<void> {
  const now = new Date().toISOString();
  const installments = transaction.table('installments');
  // Charges that already have installments are passed over, so a plan that exists is neither
  // overwritten nor doubled.
  const planned = new Set(await installments.uniqueKeys('chargeId'));
  const charges = await transaction.table('charges').toArray();
  await installments.bulkPut(
    charges.flatMap((charge) => {
      const chargeId = textOr(charge.id);
      return chargeId === '' || planned.has(chargeId) ? [] : planInstallments(chargeId, charge, now);
    }),
  );
}

function planInstallments(
  chargeId: string,
  charge: StoredRow<'charges'>,
  now: string,
): StoredRow<'installments'>[] {
  const stated = Math.floor(localeNumberOr(charge.installmentCount, 1));
  // A count outside 1 to 999 falls back to a single installment: 3.7 was floored to 3 before and
  // is accepted, 0 and 1000 give 1.
  const count = stated >= 1 && stated <= MOST_INSTALLMENTS ? stated : 1;
  const total = localeNumberOr(charge.totalAmount, 0);
  // Each share is rounded down to the cent and the last installment takes what is left over. For
  // 100 in 3 parts the share is 33.33 and the remainder 0.01, so the last one is 33.34 and the sum
  // is still 100.
  const share = Math.floor((total / count) * 100) / 100;
  const remainder = Math.round((total - share * count) * 100) / 100;
  const paidAmount = localeNumberOr(charge.paidAmount, 0);
  const isPaid = charge.status === 'paid';
  return Array.from({ length: count }, (_, index) => {
    const amount = index === count - 1 ? share + remainder : share;
    return {
      id: `${chargeId}:inst:${index + 1}`,
      schemaVersion: 1,
      chargeId,
      clientId: textOr(charge.clientId),
      clientName: textOr(charge.clientName),
      installmentNumber: index + 1,
      totalInstallments: count,
      amount,
      feeAmount: 0,
      totalDue: amount,
      paidAmount: count === 1 ? paidAmount : 0,
      dueAt: isNonBlankText(charge.dueAt) ? charge.dueAt : now.slice(0, 10),
      paidAt: isPaid ? textOr(charge.updatedAt, now) : null,
      status: statusOf(isPaid, paidAmount),
      notes: textOr(charge.notes),
      createdAt: textOr(charge.createdAt, now),
      updatedAt: textOr(charge.updatedAt, now),
    };
  });
}

/**
 * Both arguments describe the charge as a whole, so all installments of one plan start with the
 * same status.
 */
function statusOf(isPaid: boolean, paidAmount: number) {
  if (isPaid) return 'paid';
  return paidAmount > 0 ? 'partial' : 'open';
}
