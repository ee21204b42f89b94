/*
 * Checks that `countPaidBefore` takes the discount from the charge: 10 let off explains 90 − 100 =
 * −10, so the installment, still at 100, isn't consulted.
 */
import { aCharge, anInstallment } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { countPaidBefore } from './paid-before.ts';

it('knows a discount that was given while another device took a payment, whose installments stand', () => {
  const charge = { ...aCharge({ id: 'ch', total: 90 }), netAmount: 100, paymentDifferences: { paid: -10 } };
  const installments = [anInstallment({ chargeId: 'ch', amount: 100 })];
  expect(countPaidBefore([{ charge, installments, payments: [], credits: [] }])).toMatchObject({
    settlementDiscount: 10,
  });
});
