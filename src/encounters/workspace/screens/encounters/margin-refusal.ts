/*
 * Runs the margin check over the visit's lines and its typed discount, and turns a violation into
 * a message, or into undefined when there is none.
 */
import { encountersUseCases } from '@/container/encounters.ts';
import { parseMoneyInput } from '@/lib/money-input.ts';
import type { OpenEncounter } from './editor/open-encounter.ts';

/** Why the visit, as it is typed, would sell below cost. */
export async function findMarginRefusal({ items, form }: OpenEncounter): Promise<string | undefined> {
  const { discountAmount, discountType } = form.form;
  const violation = await encountersUseCases.checkMargin.execute({
    items,
    discountAmount: parseMoneyInput(discountAmount),
    discountType,
  });
  // No violation leaves here too, with undefined. Only the code compared here goes on to have its
  // lines named after the message.
  if (violation?.code !== 'ITEM_BELOW_REFERENCE_COST') return violation?.message;
  const names = items
    .filter(({ id }) => violation.violatingItemIds.includes(id))
    .map(({ catalogItemName }) => catalogItemName);
  return `${violation.message} Confira: ${names.join(', ')}.`;
}
