import { numberOr, storedNumberOr } from './stored-values.ts';
import type { UpgradeTransaction } from './transaction.ts';

/** Version 18: a charge tells its discount apart from its total. */
export async function addChargeDiscounts(transaction: UpgradeTransaction): Promise<void> {
  await transaction.table('charges').rewrite((charge) => {
    const total = numberOr(charge.totalAmount, 0);
    return {
      ...charge,
      grossAmount: storedNumberOr(charge.grossAmount, total),
      netAmount: storedNumberOr(charge.netAmount, total),
      discountAmount: storedNumberOr(charge.discountAmount, 0),
      discountType: charge.discountType || 'value',
      discountReason: typeof charge.discountReason === 'string' ? charge.discountReason : '',
    };
  });
}
