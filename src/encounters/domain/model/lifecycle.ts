/*
 * Builds the changed copies of an encounter as it is completed, cancelled, finalized in a batch or
 * closed again; the encounter passed in is not altered. Completing, cancelling and batch
 * finalizing each hand a patch to `transitionStatus`, which checks the step first and merges
 * afterwards. Closing again takes its values from a bill and skips that check.
 */
import {
  type Charge,
  createEncounterFinancialSnapshot,
  type EncounterFinancialSnapshot,
} from '@/finance/model/charge.ts';
import type { Encounter } from './encounter.ts';
import { receivedSoFar } from './finalize-financials.ts';
import { endBatchEdit } from './inventory-state.ts';
import { assertEncounterStatusTransition, type EncounterStatus } from './status.ts';

interface Completion {
  now: string;
  financialSnapshot: EncounterFinancialSnapshot;
}

/**
 * The only way an encounter changes its status. A refused step throws before anything is built; permissions,
 * reasons, money and stock are the use cases' business.
 */
export const EncounterLifecycle = {
  transitionStatus(encounter: Encounter, status: EncounterStatus, patch: Partial<Encounter> = {}): Encounter {
    // Must stay ahead of the merge, since it judges the step from the status the encounter still
    // has.
    assertEncounterStatusTransition(encounter.status, status);
    // `status` is spread last, so a status inside `patch` can't replace the one that was checked.
    return endBatchEdit({ ...encounter, ...patch, status });
  },

  markCompleted(encounter: Encounter, { now, financialSnapshot }: Completion): Encounter {
    return EncounterLifecycle.transitionStatus(encounter, 'completed', {
      completedAt: now,
      updatedAt: now,
      isBatchClose: false,
      batchCloseGroupId: null,
      cancelledAt: null,
      financialSnapshot,
    });
  },

  cancel(encounter: Encounter, now: string): Encounter {
    // Leaves `financialSnapshot` as it was; `closeAgain` may find it there and keep it.
    return EncounterLifecycle.transitionStatus(encounter, 'cancelled', {
      cancelledAt: now,
      completedAt: null,
      updatedAt: now,
      isBatchClose: false,
      batchCloseGroupId: null,
    });
  },

  /** For a visit that was cancelled here while somebody elsewhere was paid for it. */
  closeAgain(encounter: Encounter, bill: Charge): Encounter {
    const { clientId, clientName, financialSnapshot } = encounter;
    const { id: chargeId, batchCloseId, totalAmount, paidAmount, billingType, createdAt } = bill;
    // Later spreads win: the amounts received and the bill's own id, type and creation time
    // replace what the fresh snapshot holds. A bill without a due date gives an empty
    // `firstDueAt`.
    const snapshot = {
      ...createEncounterFinancialSnapshot(clientId, clientName, bill.source),
      ...receivedSoFar(totalAmount, paidAmount),
      ...{ chargeId, billingType, createdAt },
      installmentsCount: bill.installmentCount,
      firstDueAt: bill.dueAt ?? '',
    };
    // A snapshot that already belongs to this bill is kept whole; one of another bill, or none,
    // gives way to the rebuilt one. `updatedAt` stays untouched.
    return {
      ...encounter,
      status: batchCloseId ? 'batch_finalized' : 'completed',
      isBatchClose: Boolean(batchCloseId),
      batchCloseGroupId: batchCloseId,
      completedAt: createdAt,
      cancelledAt: null,
      financialSnapshot: financialSnapshot?.chargeId === chargeId ? financialSnapshot : snapshot,
    };
  },

  markBatchFinalized(
    encounter: Encounter,
    { now, batchCloseId, financialSnapshot }: Completion & { batchCloseId: string },
  ): Encounter {
    return EncounterLifecycle.transitionStatus(encounter, 'batch_finalized', {
      isBatchClose: true,
      batchCloseGroupId: batchCloseId,
      completedAt: now,
      financialSnapshot,
      updatedAt: now,
    });
  },
};
