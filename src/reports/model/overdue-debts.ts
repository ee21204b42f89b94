import type { Charge } from '@/finance/model/charge.ts';
import { type ChargeBalance, openPartOf } from '@/finance/model/charge-balance.ts';
import {
  buildReceivableProjection,
  type ReceivableProjection,
} from '@/finance/model/receivable-projection.ts';
import { daysBetweenIsoDates } from '@/lib/dates.ts';
import type { OpenInstallment } from './operational-report.ts';

/** A charge of which something is still to be received. */
export interface OpenCharge {
  charge: Charge;
  projection: ReceivableProjection;
}

/** What a client is late with on one charge. */
export interface OverdueDebt extends Pick<Charge, 'id' | 'clientId' | 'clientName'> {
  /** Only the late part. */
  remaining: number;
  /** The first day on which something of it fell due. */
  dueDay: string;
  daysOverdue: number;
  /** "Parcela 2/3"; empty where the charge is one payment. */
  installmentLabel: string;
  encounterId: string | null;
  isBatch: boolean;
}

export function listOpenCharges(balances: readonly ChargeBalance[], now: Date): OpenCharge[] {
  return balances
    .map(({ charge, installments }) => ({
      charge,
      projection: buildReceivableProjection(charge, installments, now),
    }))
    .filter(({ projection }) => projection.remainingAmount > 0);
}

/** The longest overdue first. */
export function listOverdueDebts(charges: readonly OpenCharge[], today: string): OverdueDebt[] {
  return charges
    .filter(({ projection }) => projection.isOverdue)
    .map(({ charge, projection }) => {
      const dueDay = dayOf(projection.firstOverdueDueAt ?? '');
      return {
        id: charge.id,
        clientId: charge.clientId,
        clientName: charge.clientName,
        remaining: projection.overdueAmount,
        dueDay,
        daysOverdue: Math.abs(daysBetweenIsoDates(today, dueDay) ?? 0),
        installmentLabel: nameOverdueInstallments(projection),
        encounterId: charge.encounterId,
        isBatch: Boolean(charge.batchCloseId),
      };
    })
    .sort((a, b) => b.daysOverdue - a.daysOverdue);
}

export function listOpenInstallments(charges: readonly OpenCharge[]): OpenInstallment[] {
  return charges.flatMap(({ projection }) =>
    projection.outstandingInstallments.map((installment) => ({
      remaining: openPartOf(installment),
      dueDay: dayOf(installment.dueAt),
      isOverdue: projection.overdueInstallments.includes(installment),
    })),
  );
}

function nameOverdueInstallments({ overdueInstallments }: ReceivableProjection): string {
  const total = overdueInstallments[0]?.totalInstallments ?? 0;
  if (total <= 1) return '';
  const numbers = overdueInstallments.map(({ installmentNumber }) => installmentNumber);
  return `${numbers.length > 1 ? 'Parcelas' : 'Parcela'} ${numbers.join(', ')}/${total}`;
}

/** As the receivables read it: a debt due today would else be late in the evening. */
function dayOf(dueAt: string): string {
  return dueAt.trim().slice(0, 10);
}
