/*
 * Crosses what two people may do with one client's money: spend a credit, pay too much, take a
 * payment back, or merge the client into its twin. `open` leaves three bills and an overpayment, a
 * work changes them through the use cases, and `findWrong` adds the money up again once both
 * devices have met. Works hand nothing to each other: they find their records by rebuilding ids
 * from the pair's id.
 */
import { balanceOfCharge } from '@/finance/model/charge-balance.ts';
import { sumAvailableClientCredit } from '@/finance/model/client-credit-rules.ts';
import { listEffectivePayments } from '@/finance/model/receivable-rules.ts';
import { sumMoney } from '@/lib/money.ts';
import {
  addClient,
  BY,
  billVisit,
  type Crossing,
  done,
  inTurn,
  type Program,
  pay,
  USER,
  type Work,
} from './crossing.ts';

const BILLS = ['origin', 'first', 'second'] as const;
/**
 * The origin gets 160 for 100, so 60 are left over: too little for the first bill of 90, exactly
 * enough for the second.
 */
const COSTS = { origin: 100, first: 90, second: 60 };

/**
 * Has to match the id that `billVisit` returns for the visit `${bill} ${id}`, since that return
 * value isn't kept.
 */
const chargeOf = (bill: (typeof BILLS)[number], id: string) => `charge_${bill} ${id}`;

/**
 * Without an amount the key is left out, and the use case settles how much is taken; 0 would be
 * left out as well.
 */
const use =
  (bill: 'first' | 'second', amount?: number): Work =>
  ({ container }, id) =>
    done(
      container.financeiroUseCases.applyClientCredit.execute({
        ...{ chargeId: chargeOf(bill, id), user: USER, ...(amount && { amount }) },
      }),
    );

/** Takes back what was paid last on the bill, or first. */
const giveBack =
  (bill: (typeof BILLS)[number], place = -1): Work =>
  async ({ container }, id) => {
    const chargeId = chargeOf(bill, id);
    const payment = listEffectivePayments(await container.payments.listByCharge(chargeId)).at(place);
    const { removeChargePayment } = container.financeiroUseCases;
    await done(removeChargePayment.execute({ chargeId, paymentId: payment?.id ?? '', user: USER }));
  };

/** Two bills, of 90 and 60, are open; twice 80 were paid for a third one of 100. */
const open: Work = async (program, id) => {
  await addClient(program, id, 'Ana Souza');
  await addClient(program, `twin ${id}`, 'Ana Souza Lima');
  for (const bill of BILLS) await billVisit(program, { id: `${bill} ${id}`, clientId: id }, COSTS[bill]);
  // The first 80 leave 20 open, so it is the second payment that makes the credit; `giveBack` and
  // `giveBackFirst` differ in which of them they withdraw.
  for (const amount of [80, 80]) await pay(program, chargeOf('origin', id), amount);
};

const merge: Work = ({ container }, id) =>
  done(
    container.clientsUseCases.mergeClients.execute({
      ...{ ...BY, sourceClientId: id, targetClientId: `twin ${id}` },
    }),
  );

const payMore: Work = (program, id) => pay(program, chargeOf('second', id), 90);

/**
 * `payMore` puts 90 on a bill of 60. In `useBoth` its surplus of 30 joins the credit of 60, which
 * then covers the first bill's 90.
 */
const works = {
  ...{ useFirst: use('first'), useSecond: use('second') },
  ...{ useSome: use('first', 20), useOther: use('second', 30) },
  payFirst: (program: Program, id: string) => pay(program, chargeOf('first', id), 60),
  ...{ payMore, useBoth: inTurn(payMore, use('first')), merge },
};

/** All that came in is the clinic's or the client's, once. */
const findWrong: Crossing['findWrong'] = async ({ container }, { id }) => {
  const found: string[] = [];
  // A merge may have moved bills and credits to the twin, so both clients are read.
  const clients = [id, `twin ${id}`];
  const charges = (await Promise.all(clients.map((each) => container.charges.listByClient(each)))).flat();
  const credits = (
    await Promise.all(clients.map((each) => container.clientCredits.listByClient(each)))
  ).flat();
  const payments = await container.payments.listOfCharges(charges.map((charge) => charge.id));
  const standing = listEffectivePayments(payments);
  // Paying with credit moves money that was counted when it arrived. After 20 of the 60 are used,
  // 160 came in, 120 are paid and 40 are left.
  const cameIn = sumMoney(
    standing.filter(({ method }) => method !== 'client_credit').map(({ amount }) => amount),
  );
  const balances = charges.map(async (charge) => {
    const installments = await container.installments.listByCharge(charge.id);
    const ofCharge = payments.filter(({ chargeId }) => chargeId === charge.id);
    return balanceOfCharge({ charge, installments, credits, payments: ofCharge });
  });
  const bills = await Promise.all(balances);
  const paid = sumMoney(bills.map(({ paidAmount }) => paidAmount));
  const available = sumAvailableClientCredit(credits);
  if (cameIn !== sumMoney([paid, available]))
    found.push(`${cameIn} came in, ${paid} count as paid and ${available} as credit`);
  for (const { paidAmount, charge } of bills)
    if (paidAmount > charge.totalAmount) found.push(`${paidAmount} are paid on ${charge.id}`);
  for (const { amount, usedAmount, availableAmount } of credits)
    if (amount !== sumMoney([usedAmount, availableAmount]))
      found.push(`of a credit of ${amount}, ${usedAmount} are used and ${availableAmount} left`);
  return found;
};

/** A client has a credit of 60. */
export const CREDITS: Crossing = {
  begin: open,
  works: { ...works, giveBack: giveBack('origin'), giveBackFirst: giveBack('origin', 0) },
  findWrong,
};

/** Twenty of it were used. */
export const USED_CREDITS: Crossing = {
  begin: inTurn(open, use('first', 20)),
  works: { ...works, reverse: giveBack('first') },
  findWrong,
};
