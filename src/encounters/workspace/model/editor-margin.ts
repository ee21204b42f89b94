/*
 * Parses the discount from its typed text and hands it, with the lines, to the margin check; the
 * caller gets that check's message, or undefined when the check returns nothing.
 */
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { checkMarginProtection } from '@/encounters/domain/model/margin-protection.ts';
import { parseMoneyInput } from '@/lib/money-input.ts';
import type { EncounterForm } from './encounter-form.ts';

/** Why the visit, as it is typed, would sell below cost. */
export function findMarginRefusal(
  items: readonly EncounterItem[],
  { discountAmount, discountType }: Pick<EncounterForm, 'discountAmount' | 'discountType'>,
): string | undefined {
  const discount = { discountAmount: parseMoneyInput(discountAmount), discountType };
  return checkMarginProtection({ items, ...discount })?.message;
}
