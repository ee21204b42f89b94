import type { AgendaAppointment } from '@/clinical/model/appointment.ts';
import { isRootEncounter } from '@/encounters/domain/model/animal-group.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { ChargeBalance } from '@/finance/model/charge-balance.ts';
import { formatVisitNumber } from '@/finance/model/receivable-row.ts';
import type { Payment } from '@/finance/model/receivables.ts';
import { receivedAmountOf } from '@/finance/model/received-amounts.ts';
import { toLocalDateString } from '@/lib/dates.ts';
import { MISSING_VALUE } from '@/lib/formats.ts';
import { sumMoney } from '@/lib/money.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { Client } from '@/patients/model/client.ts';
import { dayKeyOf, monthOfDate } from './day-keys.ts';
import type { OpenInstallment, PeriodActivity } from './operational-report.ts';
import {
  listOpenCharges,
  listOpenInstallments,
  listOverdueDebts,
  type OverdueDebt,
} from './overdue-debts.ts';

export const LISTED_ROWS = 10;
/** Appointments are shown a week ahead. */
const APPOINTMENT_DAYS_MS = 7 * 24 * 60 * 60 * 1000;

export interface DashboardSources {
  /** The charges of which something may be open, those that the receivables list. */
  balances: readonly ChargeBalance[];
  /** At least this month's, of charges that the receivables list. */
  payments: readonly Payment[];
  /** At least today's visits. */
  encounters: readonly Encounter[];
  appointments: readonly AgendaAppointment[];
}

export interface DashboardSnapshot {
  revenueThisMonth: number;
  pendingChargesTotal: number;
  overdueChargesTotal: number;
  /** All of them, the longest overdue first. */
  overdueDebts: OverdueDebt[];
  installments: OpenInstallment[];
  todayEncounters: Encounter[];
  upcomingAppointments: AgendaAppointment[];
  computedAt: string;
}

/** What the clinic has to do today. */
export function buildDashboardSnapshot(sources: DashboardSources, now = new Date()): DashboardSnapshot {
  const today = toLocalDateString(now);
  const openCharges = listOpenCharges(sources.balances, now);
  const overdueDebts = listOverdueDebts(openCharges, today);
  return {
    revenueThisMonth: sumMoney(
      sources.payments
        .filter(({ receivedAt }) => monthOfDate(dayKeyOf(receivedAt)) === monthOfDate(today))
        .map(receivedAmountOf),
    ),
    pendingChargesTotal: sumMoney(openCharges.map(({ projection }) => projection.remainingAmount)),
    overdueChargesTotal: sumMoney(overdueDebts.map(({ remaining }) => remaining)),
    overdueDebts,
    installments: listOpenInstallments(openCharges),
    todayEncounters: sources.encounters
      .filter((encounter) => isVisit(encounter) && dayKeyOf(timeOfVisit(encounter)) === today)
      .sort((a, b) => Date.parse(timeOfVisit(a)) - Date.parse(timeOfVisit(b))),
    upcomingAppointments: sources.appointments
      .filter((appointment) => isUpcoming(appointment, now))
      .sort((a, b) => compareCodeUnits(a.startAt, b.startAt))
      .slice(0, LISTED_ROWS),
    computedAt: now.toISOString(),
  };
}

export function describeActivity(
  payments: readonly Payment[],
  encounters: readonly Encounter[],
): PeriodActivity {
  return {
    payments: payments.map((payment) => ({
      day: dayKeyOf(payment.receivedAt),
      amount: receivedAmountOf(payment),
    })),
    encounters: encounters.filter(isVisit).map((encounter) => ({
      day: dayKeyOf(timeOfVisit(encounter)),
      billedAmount: encounter.financialSnapshot?.totalAmount ?? null,
    })),
  };
}

/** Each animal's part of a visit is stored beside it: counted too, a closed visit of two animals was three, two of them open. */
function isVisit(encounter: Encounter): boolean {
  return encounter.status !== 'cancelled' && isRootEncounter(encounter);
}

export function timeOfVisit({ encounterDate, openedAt }: Pick<Encounter, 'encounterDate' | 'openedAt'>) {
  return encounterDate || openedAt || '';
}

/** An overdue charge as the clinic speaks of it to its client. */
export interface OverdueChargeRow extends OverdueDebt {
  /** "ATD-2026-00021", a date, or "Lote financeiro". */
  documentLabel: string;
  clientPhone: string;
}

export function nameOverdueCharge(
  debt: OverdueDebt,
  visits: ReadonlyMap<string, Encounter>,
  clients: ReadonlyMap<string, Pick<Client, 'phone'>>,
): OverdueChargeRow {
  const visit = visits.get(debt.encounterId ?? '');
  const visitNumber = visit ? formatVisitNumber(visit) : MISSING_VALUE;
  return {
    ...debt,
    documentLabel: debt.isBatch ? 'Lote financeiro' : visitNumber,
    clientPhone: clients.get(debt.clientId)?.phone ?? '',
  };
}

function isUpcoming({ status, startAt }: AgendaAppointment, now: Date): boolean {
  if (status === 'cancelled' || status === 'done') return false;
  const start = Date.parse(startAt);
  return start >= new Date(now).setHours(0, 0, 0, 0) && start <= now.getTime() + APPOINTMENT_DAYS_MS;
}
