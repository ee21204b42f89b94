/*
 * Recomputes a clinic's stock, bills, money and notes from its stored records and compares them
 * with the opening stock and with the log that the caller kept. The four checks run one after
 * another, read the repositories afresh and change nothing in them. Each gives back sentences, so
 * an empty array means that everything agrees. Money is compared in whole cents.
 */
import { sumQuantities } from '@/catalog/model/quantity.ts';
import { isRootEncounter } from '@/encounters/domain/model/animal-group.ts';
import { readEncounterItemStockState } from '@/encounters/domain/model/item-stock-state.ts';
import type { Charge } from '@/finance/model/charge.ts';
import { balanceOfCharge } from '@/finance/model/charge-balance.ts';
import { listEffectivePayments } from '@/finance/model/receivable-rules.ts';
import { isInForce } from '@/finance/model/supersession.ts';
import { sumCents, toCents } from '@/lib/money.ts';
import type { ClinicContainer } from '../support/clinic-container.ts';
import type { ClinicRecord } from './clinic-day.ts';

/** What must hold after every step, whoever did what; gives what doesn't. */
export async function findWrongAccounts(
  clinic: ClinicContainer,
  openingStock: number,
  { billed, written }: ClinicRecord,
): Promise<string[]> {
  return [
    ...(await checkStock(clinic, openingStock)),
    ...(await checkBills(clinic, billed)),
    ...(await checkMoney(clinic)),
    ...(await checkNotes(clinic, written)),
  ];
}

/** What lies on the shelf and what the lines hold is what there was in the beginning. */
async function checkStock(clinic: ClinicContainer, openingStock: number): Promise<string[]> {
  const lots = (await clinic.products.list()).flatMap(({ batches }) =>
    batches.map(({ quantity }) => quantity),
  );
  const held = (await clinic.encounterItems.list()).map((item) => readEncounterItemStockState(item).quantity);
  // Goods taken out count up and their reversals count down: OUT 3, REVERSAL 3 and OUT 2 leave 2,
  // which must be what the lines hold. Other kinds of movement add nothing here.
  const movements = (await clinic.inventoryMovements.list()).map(({ movementType, quantity }) =>
    movementType === 'OUT' ? quantity : movementType === 'REVERSAL' ? -quantity : 0,
  );
  const stock = sumQuantities([...lots, ...held]);
  return [
    ...(stock === openingStock ? [] : [`${stock} units of the ${openingStock} there were`]),
    ...(sumQuantities(movements) === sumQuantities(held) ? [] : ['the ledger tells other movements']),
  ];
}

/** Every closed visit is asked for once, by itself or with its batch, and nothing else is. */
async function checkBills(
  clinic: ClinicContainer,
  billedFor: ReadonlyMap<string, number>,
): Promise<string[]> {
  const charges = (await clinic.charges.list()).filter(isInForce);
  const wrong: string[] = [];
  // Holds the very objects of the charges array. Listing the charges again further down would give
  // other objects, and the last filter would then report every one of them.
  const expected = new Set<Charge>();
  for (const visit of (await clinic.encounters.list()).filter(isRootEncounter)) {
    const billed = charges.filter(({ encounterId }) => encounterId === visit.id);
    for (const charge of billed) expected.add(charge);
    // Only a completed visit may have a charge of its own. For any other status the sum must be 0,
    // so a charge still in force after a reopening is reported.
    const total = visit.status === 'completed' ? (billedFor.get(visit.id) ?? 0) : 0;
    if (sumCents(billed.map(({ totalAmount }) => totalAmount)) !== toCents(total)) {
      wrong.push(`${visit.id} is ${visit.status} and costs ${total}, but is billed ${billed.length} times`);
    }
  }
  for (const batch of (await clinic.batchCloses.list()).filter(({ status }) => status === 'completed')) {
    const billed = charges.filter(({ batchCloseId }) => batchCloseId === batch.id);
    for (const charge of billed) expected.add(charge);
    // No charge at all passes here. Whether that is wrong depends on the visits, which the loop
    // below looks at.
    if (billed.length > 1 || billed.some(({ totalAmount }) => totalAmount !== batch.totalAmount)) {
      wrong.push(`${batch.id} costs ${batch.totalAmount}, but is billed ${billed.length} times`);
    }
    for (const id of batch.encounterIds) {
      const visit = await clinic.encounters.getById(id);
      // A visit that was reopened, or that now belongs to another batch, no longer needs this
      // batch's charge, hence both conditions.
      if (
        visit?.status === 'batch_finalized' &&
        visit.batchCloseGroupId === batch.id &&
        billed.length === 0
      ) {
        wrong.push(`${id} was closed with ${batch.id}, which asks for nothing`);
      }
    }
  }
  return [
    ...wrong,
    ...charges.filter((charge) => !expected.has(charge)).map(({ id }) => `${id} bills nothing`),
  ];
}

/** Each payment counts once: on a charge, for a visit that was reopened, or as the client's credit. */
async function checkMoney(clinic: ClinicContainer): Promise<string[]> {
  const payments = listEffectivePayments(await clinic.payments.list());
  const credits = await clinic.clientCredits.list();
  const installments = await clinic.installments.list();
  const wrong: string[] = [];
  // Credits enter with their full amount, not with what is left of them.
  let counted = sumCents(credits.map(({ amount }) => amount));
  for (const charge of await clinic.charges.list()) {
    const records = {
      charge,
      payments: payments.filter(({ chargeId }) => chargeId === charge.id),
      credits: credits.filter(({ originChargeId }) => originChargeId === charge.id),
      installments: installments.filter(({ chargeId }) => chargeId === charge.id),
    };
    const { paidAmount, openAmount } = balanceOfCharge(records);
    // Has to stand before the next line: a charge that isn't superseded adds its money even if
    // isInForce turns it down.
    if (!charge.supersededAt) counted += toCents(paidAmount);
    if (!isInForce(charge)) continue;
    if (toCents(charge.paidAmount) !== toCents(paidAmount)) {
      wrong.push(`${charge.id} says that ${charge.paidAmount} were paid, not ${paidAmount}`);
    }
    // An overpaid charge asks for nothing: 100.00 with 120.00 paid must leave 0, not -20.00.
    if (toCents(openAmount) !== Math.max(0, toCents(charge.totalAmount) - toCents(paidAmount))) {
      wrong.push(
        `${charge.id} costs ${charge.totalAmount}, ${paidAmount} are paid, and it asks for ${openAmount}`,
      );
    }
  }
  const received = sumCents(payments.filter(isReceived).map(({ amount }) => amount));
  // A batch lets a cent too much go.
  const letGo = (await clinic.batchCloses.list()).length;
  // With 10000 cents received and two batches, anything from 9998 to 10000 passes. One cent more
  // than was received never does.
  if (counted > received || counted < received - letGo)
    wrong.push(`${received} cents came in, ${counted} count`);
  return wrong;
}

/** Whoever wrote in a visit finds it there. */
async function checkNotes(clinic: ClinicContainer, written: ClinicRecord['written']): Promise<string[]> {
  // The whole record is searched as JSON, so it doesn't matter in which field a word ended up. A
  // visit that is gone lacks all its words.
  const notes = new Map((await clinic.encounters.list()).map((visit) => [visit.id, visit.clinicalRecord]));
  return written
    .filter(({ visitId, word }) => !JSON.stringify(notes.get(visitId) ?? '').includes(word))
    .map(({ visitId, word }) => `${word} is missing in ${visitId}`);
}

/** Not those that a new batch took over from an earlier charge. */
function isReceived({ notes }: { notes: string }): boolean {
  // Goes by the wording of the note. If that were written differently, these payments would raise
  // the amount received.
  return !notes.includes('Reaproveitado da cobrança');
}
