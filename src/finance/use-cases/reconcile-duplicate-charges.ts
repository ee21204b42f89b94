import type { Stores } from '@/store/types.ts';
import { balanceOfCharge, type ChargeRecords, hasReceivedMoney } from '../model/charge-balance.ts';
import { findRedundantEncounterCharges } from '../model/receivable-rules.ts';
import { isInForce } from '../model/supersession.ts';
import type { ChargeLedger } from './charge-ledger.ts';
import type { FinanceTrail } from './finance-trail.ts';

export interface DuplicateChargesResult {
  chargesEvaluated: number;
  redundantChargesCancelled: number;
  installmentsCancelled: number;
  affectedEncounterIds: string[];
}

/** Two devices that finalise one visit bill it twice; only one of the charges may ask for money. */
export class ReconcileDuplicateEncounterChargesUseCase {
  private readonly charges: Pick<Stores['charges'], 'pages' | 'listByEncounter'>;
  private readonly ledger: ChargeLedger;
  private readonly trail: FinanceTrail;

  constructor(
    charges: Pick<Stores['charges'], 'pages' | 'listByEncounter'>,
    ledger: ChargeLedger,
    trail: FinanceTrail,
  ) {
    this.charges = charges;
    this.ledger = ledger;
    this.trail = trail;
  }

  async execute({ now = () => new Date().toISOString() } = {}): Promise<DuplicateChargesResult> {
    const time = now();
    const billed = new Set<string>();
    const billedTwice = new Set<string>();
    let chargesEvaluated = 0;
    for await (const charges of this.charges.pages()) {
      chargesEvaluated += charges.length;
      for (const charge of charges) {
        const { encounterId } = charge;
        if (!encounterId || charge.ownerSplitGroupId || !isInForce(charge)) continue;
        if (billed.has(encounterId)) billedTwice.add(encounterId);
        billed.add(encounterId);
      }
    }
    const result = { redundantChargesCancelled: 0, installmentsCancelled: 0 };
    const affectedEncounterIds: string[] = [];
    for (const encounterId of billedTwice) {
      const cancelled = await this.cancelRedundant(encounterId, time);
      if (cancelled.length === 0) continue;
      affectedEncounterIds.push(encounterId);
      result.redundantChargesCancelled += cancelled.length;
      for (const installments of cancelled) result.installmentsCancelled += installments;
    }
    if (affectedEncounterIds.length > 0) {
      await this.trail.recordRun({
        entityId: 'system-duplicate-charge-reconcile',
        eventType: 'financeiro.charge.duplicate_reconciled',
        login: 'system-charge-reconcile',
        occurredAt: time,
        payload: { affectedEncounterIds, ...result },
        counts: { redundantChargesCancelled: result.redundantChargesCancelled },
      });
    }
    return { chargesEvaluated, ...result, affectedEncounterIds };
  }

  /** Gives for each charge that it cancelled how many installments went with it. */
  private cancelRedundant(encounterId: string, now: string): Promise<number[]> {
    return this.ledger.run(async () => {
      const charges = await this.charges.listByEncounter(encounterId);
      const billed = await Promise.all(charges.map((charge) => this.ledger.complete(charge)));
      // By what was really received: the stored amount may be that of a device that knew of no payment.
      const asTheyStand = billed.map((records) => balanceOfCharge(records, now).charge);
      const redundantIds = new Set(findRedundantEncounterCharges(asTheyStand).map(({ id }) => id));
      const redundant = billed.filter(({ charge }) => redundantIds.has(charge.id));
      const cancelled: number[] = [];
      for (const records of redundant) {
        if (!hasReceivedMoney(records)) cancelled.push(await this.cancel(records, now));
      }
      return cancelled;
    });
  }

  private async cancel({ charge, installments }: ChargeRecords, now: string): Promise<number> {
    const unpaid = installments.filter(({ status }) => status === 'open' || status === 'overdue');
    await this.ledger.write({
      charge: {
        ...charge,
        status: 'cancelled',
        cancelledAt: now,
        cancellationReason:
          'Título duplicado do atendimento — reconciliado (no máximo 1 título ativo por atendimento).',
        updatedAt: now,
      },
      installments: unpaid.map((each) => ({ ...each, status: 'cancelled', updatedAt: now })),
    });
    return unpaid.length;
  }
}
