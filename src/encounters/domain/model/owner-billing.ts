/*
 * Turns one bill into a charge for each owner, or into a single one when fewer than two valid
 * shares remain. Gross amount, discount and each installment are split separately, then put
 * together again by the owner's position in `shares`. One snapshot for the visit sums up the
 * charges.
 */
import type { EncounterFinancialSnapshot } from '@/finance/model/charge.ts';
import { sumMoney } from '@/lib/money.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { OwnerShare } from '@/patients/model/animal.ts';
import { splitAmountByOwners } from '@/patients/model/owner-split.ts';
import {
  buildFinalizeFinancials,
  type FinalizeFinancialGroup,
  type FinalizeFinancialsInput,
  receivedSoFar,
} from './finalize-financials.ts';
import { sumPlanned } from './planned-installments.ts';

export const OWNER_SPLIT_REFUSAL =
  'Este atendimento tem cobrança dividida por dono. Cancele/estorne as notas no módulo Financeiro antes de regravar.';

export interface OwnerSplitFinancials {
  /** One for each payer. */
  financialGroups: FinalizeFinancialGroup[];
  financialSnapshot: EncounterFinancialSnapshot;
  /** Absent when one client pays it all. */
  ownerSplitGroupId?: string;
}

/** What the charges of one bill's owners share. */
export function ownerSplitGroupOf(chargeId: string): string {
  // Follows from the charge id alone, so the same bill leads to the same group each time.
  return `split_${chargeId}`;
}

/** Bills a visit to the owners of its animal, each for their share of every installment. */
export function buildOwnerSplitFinancialGroups(
  bill: FinalizeFinancialsInput,
  ownerShares: readonly OwnerShare[] = [],
): OwnerSplitFinancials {
  // The order of this list matters from here on: its index picks the owner's part out of every
  // split amount.
  const shares = ownerShares.filter(({ clientId, percent }) => isNonBlankText(clientId) && percent > 0);
  const whole = buildFinalizeFinancials(bill);
  // The bill goes out undivided, to the payer it already names.
  if (shares.length < 2) return { financialGroups: [whole], financialSnapshot: whole.financialSnapshot };

  const ownerSplitGroupId = ownerSplitGroupOf(bill.chargeId);
  const partsOf = (amount: number) => splitAmountByOwners(amount, shares).map((share) => share.amount);
  const [gross, discounts] = [partsOf(bill.grossAmount), partsOf(bill.discountAmount)];
  // Indexed by installment first, then by owner.
  const amounts = bill.installments.map(({ amount }) => partsOf(amount));
  const financialGroups = shares.map(({ clientId, clientName }, owner) => {
    const installments = bill.installments.map((planned, index) => ({
      ...planned,
      amount: amounts[index]?.[owner] ?? 0,
    }));
    // The owner's net is the sum of their installments, not a split of its own, so that rounding
    // can't set the two apart. The client id in `chargeId` keeps the charges of one bill distinct.
    return buildFinalizeFinancials({
      ...bill,
      chargeId: `${bill.chargeId}_${clientId}`,
      ownerSplitGroupId,
      payer: { clientId, clientName },
      installments,
      grossAmount: gross[owner] ?? 0,
      discountAmount: discounts[owner] ?? 0,
      netAmount: sumPlanned(installments),
    });
  });
  const charges = financialGroups.map(({ charge }) => charge);
  const received = sumMoney(charges.map(({ paidAmount }) => paidAmount));
  const [first = whole] = financialGroups;
  // Starts from the first owner's snapshot; what `receivedSoFar` gives for the whole bill then
  // replaces that owner's figures, and `ownerSplit` keeps the amounts of each.
  return {
    financialGroups,
    ownerSplitGroupId,
    financialSnapshot: {
      ...first.financialSnapshot,
      ...receivedSoFar(bill.netAmount, received),
      ownerSplitGroupId,
      ownerSplit: charges.map(({ clientId, clientName, totalAmount, paidAmount }) => ({
        clientId,
        clientName,
        amount: totalAmount,
        paidAmount,
      })),
    },
  };
}
