/*
 * Lays the typed discount and kilometres over the stored visit and computes the totals from that
 * copy, so unsaved text already counts.
 */
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { computeVisitTotals, type VisitTotals } from '@/encounters/domain/model/visit-totals.ts';
import { parseMoneyInput } from '@/lib/money-input.ts';
import type { EncounterForm } from './encounter-form.ts';

/** What the visit comes to with what is typed. */
export function computeEditorTotals(
  encounter: Encounter,
  items: readonly EncounterItem[],
  form: Pick<EncounterForm, 'discountAmount' | 'discountType' | 'kmRidden'>,
  companyKmRate: number,
): VisitTotals {
  const typed = {
    discountAmount: parseMoneyInput(form.discountAmount),
    discountType: form.discountType,
    kmRidden: parseMoneyInput(form.kmRidden),
  };
  // `typed` is spread last to win over the stored values; the visit's own rate stays in the copy,
  // beside the company's.
  return computeVisitTotals({ ...encounter, ...typed }, items, companyKmRate);
}
