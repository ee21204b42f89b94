/*
 * Rewrites the stored charges with gross, net and discount fields, leaving totalAmount as it is.
 */
import { localeNumberOr, numberOr } from './stored-values.ts';
import type { UpgradeTransaction } from './transaction.ts';

/** Version 18: a charge tells its discount apart from its total. */
export async function addChargeDiscounts(transaction: UpgradeTransaction): Promise<void> {
  await transaction.table('charges').rewrite((charge) => {
    // Without stored amounts, gross and net both take this total, which agrees with a discount of
    // 0.
    const total = localeNumberOr(charge.totalAmount, 0);
    return {
      ...charge,
      grossAmount: numberOr(charge.grossAmount, total),
      netAmount: numberOr(charge.netAmount, total),
      discountAmount: numberOr(charge.discountAmount, 0),
      discountType: charge.discountType || 'value',
      discountReason: typeof charge.discountReason === 'string' ? charge.discountReason : '',
    };
  });
}
