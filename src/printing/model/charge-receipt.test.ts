/*
 * Builds one receipt from a charge with three payment entries and checks the finished page as
 * text. The balance and the row come from the real finance functions, so the sums are followed
 * from the entries to the paper.
 */
import { aCharge, anInstallment, aPayment } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { createDefaultCompanyProfile } from '@/admin/model/company-profile.ts';
import { balanceOfCharge } from '@/finance/model/charge-balance.ts';
import { buildReceivableRow } from '@/finance/model/receivable-row.ts';
import { buildChargeReceiptHtml } from './charge-receipt.ts';

it('lists what was received, and neither a payment that was taken back nor its reversal', () => {
  const charge = aCharge({ id: 'ch1', clientName: 'Haras <b>Sol</b>' });
  const installments = [anInstallment({ chargeId: 'ch1' })];
  // The 60 and its reversal of -60 cancel out, which leaves the 40 paid by card as the money
  // received.
  const payments = [
    aPayment({ id: 'p1', chargeId: 'ch1', amount: 60, notes: 'Engano' }),
    aPayment({ chargeId: 'ch1', amount: -60, entryType: 'reversal', reversalOfPaymentId: 'p1' }),
    aPayment({
      ...{ id: 'p2', chargeId: 'ch1', amount: 40, method: 'credit_card', receivedAt: '2026-03-05' },
      notes:
        'Recebimento em dinheiro registrado.\nReaproveitado da cobrança charge_7 após reabertura do lote.',
    }),
  ];
  const balance = balanceOfCharge({ charge, installments, payments, credits: [] });
  const page = buildChargeReceiptHtml({
    detail: {
      row: buildReceivableRow(balance, undefined),
      charge: balance.charge,
      installments: balance.installments,
      payments,
      clientCredits: [],
      batch: null,
      visitedAt: '',
      paymentCondition: '',
    },
    isNumberConfirmed: true,
    company: createDefaultCompanyProfile(),
    issuerName: 'Ana Souza',
    veterinarian: { fullName: 'Marina Prado', crmv: 'CRMV-MG 4321', signature: null },
    creditAmount: 0,
  });
  expect(page).toContain('05/03/2026');
  expect(page).toContain('Cartão de Crédito');
  expect(page).not.toContain('Engano');
  // Notes are reworded for the client: the way of payment and the id of the other charge drop out,
  // while the line break stays.
  expect(page).toContain('Recebimento registrado.\nReaproveitado após');
  // A listed payment of 60 or its reversal would make this sum appear more often.
  expect(page.match(/60,00/g)).toHaveLength(1); // What is still owed.
  expect(page).toContain('CRMV-MG 4321 · Médico Veterinário');
  // The client's name holds a tag, which must reach the page as text and not as markup.
  expect(page).not.toContain('<b>Sol');
});
