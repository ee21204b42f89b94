/*
 * Closes visits in tests by the same path as the app's dialogs, singly or as a batch. Both ways
 * load the stored visit and items, compute the total, ask what was paid before, fill the proposed
 * form with what the test typed and hand the resulting plan to the use case. Everything is done as
 * one user who holds all permissions of the catalog, so that a refusal comes from the closing
 * itself and not from missing rights.
 */
import { computeBillableTotal } from '@/encounters/domain/model/batch-amounts.ts';
import {
  type BatchCloseFinancialForm,
  buildBatchInstallmentPlan,
  changeBatchCloseForm,
  computeBatchCloseReview,
  createBatchCloseForm,
  toBatchTerms,
} from '@/encounters/domain/model/batch-review.ts';
import { computeVisitTotals } from '@/encounters/domain/model/visit-totals.ts';
import {
  buildFinalizePlan,
  changeFinalizeForm,
  createFinalizeForm,
  type FinalizeForm,
  splitIntoLines,
} from '@/encounters/workspace/model/finalize-plan.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import { sumMoney } from '@/lib/money.ts';
import { orRefuse } from '@/lib/refusal.ts';
import type { ClinicContainer } from './clinic-container.ts';
import { aUserWho } from './records.ts';

const user = aUserWho(...PERMISSION_CATALOG.map(({ code }) => code));
const by = { actor: { id: user.id, login: user.login }, userPermissions: user.permissionSnapshot };

/**
 * Throws on an unknown id, so a test with a wrong id stops here and not in some later calculation.
 */
async function find({ encounters }: ClinicContainer, id: string) {
  const visit = await encounters.getById(id);
  if (!visit) throw new Error(`Nobody entered ${id}.`);
  return visit;
}

/** As its dialog does: what isn't typed is what the dialog proposes. */
export async function closeVisit(
  clinic: ClinicContainer,
  encounterId: string,
  typed: Partial<FinalizeForm>,
  kmRate = 0,
): Promise<void> {
  const { encountersUseCases, encounterWorkspace, encounterItems } = clinic;
  const items = await encounterItems.listByEncounter(encounterId);
  const { total } = computeVisitTotals(await find(clinic, encounterId), items, kmRate);
  // `agreed` only shapes the proposed form. The rest joins the total in `reviewed`, which the
  // plan, its lines and the use case all share.
  const { agreed, ...before } = await encountersUseCases.loadAlreadyPaid.execute(encounterId, total);
  const reviewed = { total, ...before };
  // Typed values are applied after the proposal exists, so they win over it.
  const form = changeFinalizeForm(createFinalizeForm(agreed), typed);
  const plan = buildFinalizePlan(form, reviewed, splitIntoLines(form, reviewed), new Date().toISOString());
  const terms = { encounterId, reviewed, plan, form, kmRate };
  orRefuse(await encounterWorkspace.finalizeVisit.execute({ ...by, ...terms }));
}

/** Sends them to the batch first, where nobody did. */
export async function closeBatch(
  clinic: ClinicContainer,
  encounterIds: readonly string[],
  typed: Partial<BatchCloseFinancialForm>,
  kmRate = 0,
): Promise<void> {
  const { batchClose, loadAlreadyPaid, sendEncounterToBatch } = clinic.encountersUseCases;
  const totals: number[] = [];
  // One visit after another, so each is sent before the next is looked at. The total uses the
  // visit as read before sending.
  for (const encounterId of encounterIds) {
    const visit = await find(clinic, encounterId);
    if (visit.status === 'in_progress') orRefuse(await sendEncounterToBatch.execute({ ...by, encounterId }));
    const items = await clinic.encounterItems.listByEncounter(encounterId);
    totals.push(computeBillableTotal(visit, items, kmRate));
  }
  const proposed = createBatchCloseForm(await loadAlreadyPaid.findBatchBefore(encounterIds));
  // `overpaymentAction` comes after the typed values, so a test can't choose another one here.
  const form = changeBatchCloseForm(proposed, { ...typed, overpaymentAction: 'create_credit' });
  // Lines and review have to start from the same sum and form. The `kmRate` passed on at the end
  // is also the one used for the totals.
  const lines = buildBatchInstallmentPlan(sumMoney(totals), form);
  const paidBefore = await loadAlreadyPaid.ofBatch(encounterIds);
  const review = computeBatchCloseReview(sumMoney(totals), form, lines, paidBefore);
  const terms = toBatchTerms(form, lines, review);
  orRefuse(await batchClose.execute({ ...by, ...terms, encounterIds, kmRate }));
}
