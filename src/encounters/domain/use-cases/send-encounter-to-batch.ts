/*
 * Puts one visit in the queue for batch billing, with all its steps in one transaction. The
 * visit's status and then the caller's permission are checked before stock is reconciled. The
 * alerts from that go onto the visit as it is stored, and the audit entry comes last.
 */
import { refuse } from '@/lib/refusal.ts';
import {
  isReopenedForBatchEdit,
  markStockReapplied,
  tagInventoryInconsistency,
} from '../model/inventory-state.ts';
import { EncounterLifecycle } from '../model/lifecycle.ts';
import { isEncounterStatusTransitionAllowed, targetStockModeForStatus } from '../model/status.ts';
import { BATCHING_DENIED } from '../model/status-rights.ts';
import { describeBatchDeficit } from '../model/stock-alert-texts.ts';
import { summarizeAlerts } from '../model/stock-reconciliation.ts';
import { answerStored, type EncounterActor, requirePermission } from './encounter-records.ts';
import type { EncounterSurroundings } from './surroundings.ts';

export interface SendEncounterToBatchInput {
  encounterId: string;
  actor: EncounterActor;
  userPermissions: readonly string[];
}

/** Queues a visit to be billed together with its client's others. */
export class SendEncounterToBatchUseCase {
  private readonly deps: EncounterSurroundings;

  constructor(deps: EncounterSurroundings) {
    this.deps = deps;
  }

  execute(input: SendEncounterToBatchInput) {
    return answerStored('Erro ao enviar para lote', () => this.deps.transaction.run(() => this.send(input)));
  }

  private async send({ encounterId, actor, userPermissions }: SendEncounterToBatchInput) {
    const { stores, encounterRecords, inventory } = this.deps;
    const encounter = await encounterRecords.find(encounterId);
    const { status, encounterNumber } = encounter;
    const isEdited = isReopenedForBatchEdit(encounter);
    // From a closed batch a visit only comes back by being reopened, which asks for a reason and keeps its money.
    const isAllowed =
      status !== 'batch_finalized' && isEncounterStatusTransitionAllowed(status, 'batch_pending');
    // A visit reopened for a batch edit passes whatever its status. For the others
    // 'batch_finalized' is refused even if the transition table would allow it.
    if (!isEdited && !isAllowed) {
      const message = `Não é possível enviar para lote um atendimento com status "${status}".`;
      refuse(message, { code: 'INVALID_STATUS' });
    }
    requirePermission(userPermissions, 'atendimentos.batchclose.send', BATCHING_DENIED);

    // Stock, visit and audit entry share this one time.
    const now = new Date().toISOString();
    // The mode follows from the status the visit is going to, not the one it has. This runs before
    // the visit is stored, because the alerts are tagged onto it.
    const { alerts } = await inventory.reconcile(await stores.encounterItems.listByEncounter(encounterId), {
      mode: targetStockModeForStatus('batch_pending'),
      locationId: encounter.consumptionLocationId,
      now,
    });
    const queued = { updatedAt: now, isBatchClose: true };
    // An edited visit doesn't go through the lifecycle's transition, since the check above let it
    // pass without asking whether one is allowed.
    const sent = isEdited
      ? markStockReapplied({ ...encounter, ...queued }, now)
      : EncounterLifecycle.transitionStatus(encounter, 'batch_pending', queued);
    const stockAlerts = alerts.map(describeBatchDeficit);
    const stored = await encounterRecords.storeWithChildren(
      tagInventoryInconsistency(sent, stockAlerts, now),
    );
    // `status` was read before the change, so it still gives the previous one here.
    await encounterRecords.audit(actor, now, {
      entityName: 'encounter',
      entityId: encounterId,
      eventType: 'encounter_batch_pending',
      payload: { encounterNumber, previousStatus: status, stockAlerts: summarizeAlerts(alerts) },
    });
    // Alerts don't hold the visit back: it is queued, and the caller gets their texts.
    return { encounter: stored, stockAlerts };
  }
}
