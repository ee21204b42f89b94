/*
 * Cancels a charge together with its installments and leaves an entry in the audit trail. The
 * permission is checked first; the ledger then reads the charge with its records and hands them to
 * a callback, where both refusals, the write and the trail entry share one transaction. Refusals
 * and failures of the store come back through answerStored.
 */
import { requirePermission } from '@/identity/model/require-permission.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { hasReceivedMoney } from '../model/charge-balance.ts';
import type { ChargeLedger } from './charge-ledger.ts';
import { answerStored, refuseWith } from './finance-answers.ts';
import type { FinanceTrail } from './finance-trail.ts';

export interface CancelChargeInput {
  chargeId: string;
  reason?: string;
  user: UserSnapshot | null;
}

export class CancelChargeUseCase {
  private readonly ledger: ChargeLedger;
  private readonly trail: FinanceTrail;

  constructor(ledger: ChargeLedger, trail: FinanceTrail) {
    this.ledger = ledger;
    this.trail = trail;
  }

  execute({ chargeId, reason, user }: CancelChargeInput) {
    return answerStored('Erro ao cancelar cobrança.', 'PERSISTENCE_ERROR', async () => {
      requirePermission(user, 'financeiro.titulo.cancel');
      return this.ledger.change(chargeId, async (records) => {
        // The values from before the change, kept for the trail. A cancellation moves no money, so
        // paidAmount appears unchanged on both sides of the event.
        const { status, paidAmount } = records.charge;
        if (status === 'cancelled') refuseWith('INVALID_OPERATION', 'A cobrança já está cancelada.');
        if (hasReceivedMoney(records)) {
          refuseWith(
            'INVALID_OPERATION',
            // A visit of several owners asks for the cancellation itself, and sent people back and forth.
            'Não é possível cancelar cobrança com pagamentos registrados. Use o fluxo de reversão pelo atendimento para preservar o histórico financeiro, ou estorne antes os pagamentos.',
          );
        }
        // One object for the charge and its installments, so that they carry the same status and
        // the very same timestamp.
        const cancelled = { status: 'cancelled', updatedAt: new Date().toISOString() } as const;
        const installments = records.installments.map((each) => ({ ...each, ...cancelled }));
        const charge = await this.ledger.write({ charge: { ...records.charge, ...cancelled }, installments });
        // Comes after the write, because it reports the status of the written charge, and within
        // the transaction, as FinanceTrail.record asks.
        await this.trail.record(user, chargeId, [
          {
            entityName: 'charges',
            entityId: chargeId,
            eventType: 'financeiro.charge.cancelled',
            before: { status, paidAmount },
            after: { status: charge.status, paidAmount },
            payload: { reason: reason ?? 'cancelled_from_finance_module' },
          },
        ]);
        return { charge, installments };
      });
    });
  }
}
