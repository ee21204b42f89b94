/*
 * Checks how payables are entered, settled, cancelled and listed, through the use cases of a test
 * clinic that each test needing one opens for itself. Bills in an older or incomplete shape are
 * put straight into the `payableTitles` table, past the use case that enters them, and then go
 * through the same listing or settling as the others. The amount parser is checked alone, without
 * a clinic.
 */
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it } from 'vitest';
import { getDatabase } from '@/store/database.ts';
import { namePayable, summarizePayables, withShownStatus } from '../model/payable-list.ts';
import { parsePayableAmount } from '../model/payable-settlement.ts';

/**
 * The spaces around the supplier and the empty `issuedAt` matter: the first test expects the name
 * trimmed and the due date taken as the date of issue.
 */
const RENT = {
  supplierName: ' Imobiliária Central ',
  description: 'Aluguel 03/2026',
  issuedAt: '',
  dueAt: '2026-03-10',
  amount: 100,
  notes: '',
};

it('enters an expense and settles it in parts, each against what is still open', async () => {
  const { contasPagarUseCases } = await openTestClinic();
  const entered = await contasPagarUseCases.createPayableTitle.execute({ payable: RENT });
  // Throwing narrows the type to the successful result, and shows the refusal's own message if the
  // set-up fails.
  if (!entered.success) throw new Error(entered.message);
  const { title } = entered;
  expect(title).toMatchObject({
    supplierName: 'Imobiliária Central',
    invoiceNumber: 'Aluguel 03/2026',
    issuedAt: '2026-03-10',
    sourceKey: `manual:${title.id}`,
    status: 'approved',
  });

  const settle = (amount: string, receivedAt = '2026-03-09') =>
    contasPagarUseCases.settlePayableTitle.execute({
      titleId: title.id,
      form: { amount, method: 'boleto', receivedAt, notes: '' },
    });
  // A payment dated a year before the bill is refused and must leave no trace: the next call
  // expects 40 paid, not 80.
  expect(await settle('40,00', '2025-03-09')).toMatchObject({
    errors: { receivedAt: 'Confira o ano do pagamento.' },
  });
  expect(await settle('40,00')).toMatchObject({ title: { paidAmount: 40, status: 'partial' } });
  // As a second window would, that still shows 100.00 as open.
  expect(await settle('100')).toMatchObject({
    code: 'VALIDATION_ERROR',
    errors: { amount: 'O valor informado excede o saldo em aberto do título.' },
  });
  // 60 is exactly what 100 less 40 leaves, so this also shows that the refused 100 changed
  // nothing. The bare day comes back as a moment within it, 15:00 UTC.
  expect(await settle('60')).toMatchObject({
    title: {
      paidAmount: 100,
      status: 'paid',
      lastPaymentMethod: 'boleto',
      lastPaymentAt: '2026-03-09T15:00:00.000Z',
    },
  });
});

it('refuses an expense that names nobody, a payment of a cancelled one, and to cancel what was paid', async () => {
  const { contasPagarUseCases } = await openTestClinic();
  const { createPayableTitle, settlePayableTitle, cancelPayableTitle } = contasPagarUseCases;
  // Two things are wrong at once, a blank name and an amount that is no number; the message is the
  // one about the name.
  expect(
    await createPayableTitle.execute({ payable: { ...RENT, supplierName: ' ', amount: Number.NaN } }),
  ).toMatchObject({
    code: 'VALIDATION_ERROR',
    message: 'Informe o fornecedor ou favorecido.',
  });
  const entered = await createPayableTitle.execute({ payable: RENT });
  if (!entered.success) throw new Error(entered.message);
  const titleId = entered.title.id;
  expect(await cancelPayableTitle.execute({ titleId })).toMatchObject({ title: { status: 'cancelled' } });
  const form = { amount: '10', method: 'pix', receivedAt: '2026-03-09', notes: '' };
  expect(await settlePayableTitle.execute({ titleId, form })).toMatchObject({
    message: 'O título foi cancelado e não aceita baixa.',
  });

  // The first title is cancelled by now, so the opposite order needs a second one. A part payment,
  // 10 of 100, is enough to make cancelling fail.
  const paid = await createPayableTitle.execute({ payable: RENT });
  if (!paid.success) throw new Error(paid.message);
  await settlePayableTitle.execute({ titleId: paid.title.id, form });
  expect(await cancelPayableTitle.execute({ titleId: paid.title.id })).toMatchObject({ success: false });
});

// Comma and point both work as the decimal sign, but "1.500" could mean 1.5 or 1500 and is read as
// neither. `toBe` can check this because it compares with `Object.is`, for which NaN equals
// itself.
it.each([
  ['1234,50', 1234.5],
  [' 1234.5 ', 1234.5],
  ['1.234,50', Number.NaN],
  ['1.500', Number.NaN],
  ['-5', Number.NaN],
])('reads the amount "%s" of a payable as %s', (typed, amount) => {
  expect(parsePayableAmount(typed)).toBe(amount);
});

it('lists and settles a bill that lacks most of its fields, beside the others', async () => {
  const { contasPagarUseCases, payableTitles } = await openTestClinic();
  // No supplier, status or due date, and the amount is text. The bill must still get a name from
  // its number, count as pending with a numeric 80, and be payable in full.
  await getDatabase().table('payableTitles').put({ id: 'old', invoiceNumber: '41', netAmount: '80' });
  const titles = await payableTitles.list();
  const now = new Date();
  expect(titles.map((title) => withShownStatus(title, now)).map(namePayable)).toEqual(['NF 41']);
  expect(summarizePayables(titles, now)).toMatchObject({ countPending: 1, totalPending: 80 });
  const form = { amount: '80', method: 'pix', receivedAt: '2026-03-09', notes: '' };
  expect(await contasPagarUseCases.settlePayableTitle.execute({ titleId: 'old', form })).toMatchObject({
    title: { status: 'paid' },
  });
});

it('keeps what an earlier program noted of the last payment when the rest is paid', async () => {
  const { contasPagarUseCases } = await openTestClinic();
  // The 30 already paid has no entry in `settlements`; the two `last…` fields are all that tells
  // of it.
  const last = { lastPaymentAt: '2026-02-09T12:00:00.000Z', lastPaymentNotes: 'Cheque 1001' };
  const part = { id: 'part', netAmount: 80, paidAmount: 30, notes: 'Vacinas', ...last };
  await getDatabase().table('payableTitles').put(part);
  const pay = (amount: string, notes: string) => {
    const form = { amount, method: 'pix', receivedAt: '2026-03-09', notes };
    return contasPagarUseCases.settlePayableTitle.execute({ titleId: 'part', form });
  };
  // 80 less 30 leaves 50, paid here as 20 and then 30. The new payments stand in `settlements`,
  // while the cheque's note has to move into `notes`, as the `last…` fields hold a single payment.
  // The empty object asks only that the second entry exists.
  await pay('20', 'Pix da Ana');
  expect(await pay('30', '')).toMatchObject({
    title: { notes: 'Vacinas\nBaixa de 09/02/2026: Cheque 1001', settlements: [{ notes: 'Pix da Ana' }, {}] },
  });
});
