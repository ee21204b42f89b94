/*
 * Collects from the stores what the dashboard shows of today, of a chosen period and of a clinic's
 * first steps. A day is read in two rounds: balances, payments, visits and appointments are
 * condensed into a snapshot, and the snapshot then decides which visits, clients and animals are
 * fetched by id. Open balances start from the status of charges and of installments, and payments
 * pass through a filter of the receivables. The reader keeps no results between calls.
 */
import { withAnimalNames } from '@/clinical/model/agenda.ts';
import type { AgendaAppointment } from '@/clinical/model/appointment.ts';
import type { Charge } from '@/finance/model/charge.ts';
import { balanceOfCharge, type ChargeBalance, type ChargeRecords } from '@/finance/model/charge-balance.ts';
import type { Payment } from '@/finance/model/receivables.ts';
import { toLocalDateString } from '@/lib/dates.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { nameAnimals, nameFrom } from '@/patients/model/animal-names.ts';
import type { Client } from '@/patients/model/client.ts';
import type { Stores } from '@/store/types.ts';
import {
  buildDashboardSnapshot,
  type DashboardSnapshot,
  describeActivity,
  LISTED_ROWS,
  nameOverdueCharge,
  type OverdueChargeRow,
} from '../model/dashboard-snapshot.ts';
import { currentMonth, type DayRange, indexRangeOf } from '../model/day-keys.ts';
import type { FirstStepsTaken } from '../model/first-steps.ts';
import type { PeriodActivity } from '../model/operational-report.ts';

export interface DashboardReaderDependencies {
  stores: Pick<Stores, 'charges' | 'installments' | 'payments' | 'encounters' | 'clients' | 'animals'>;
  /**
   * Which charges and payments count is decided behind these functions, not in the reader. A
   * change to them moves the dashboard's totals as well.
   */
  receivables: {
    keepListed: (charges: readonly Charge[]) => Promise<Charge[]>;
    keepCounted: (payments: readonly Payment[]) => Promise<Payment[]>;
    readRecords: (charges: readonly Charge[]) => Promise<ChargeRecords[]>;
  };
  agenda: { loadAgendaAppointments: () => Promise<AgendaAppointment[]> };
}

/**
 * The snapshot's full list of overdue debts stays beside the short list of rows, so totals and
 * counts needn't be taken from the rows.
 */
export interface DashboardDay extends DashboardSnapshot {
  /** The ten that wait longest. */
  overdueCharges: OverdueChargeRow[];
  /** Of the clients of the overdue charges and the next appointments. */
  clients: ReadonlyMap<string, Client>;
  /** Of today's visits and the next appointments. */
  animals: ReadonlyMap<string, Animal>;
}

/** Reads only what is open and what the days in question brought, so that a tenth year opens like the first. */
export class DashboardReader {
  private readonly deps: DashboardReaderDependencies;

  constructor(deps: DashboardReaderDependencies) {
    this.deps = deps;
  }

  async readDay(): Promise<DashboardDay> {
    // One instant serves the month, the day and the snapshot. With several, a reading around
    // midnight could mix two days.
    const now = new Date();
    const { stores, agenda } = this.deps;
    const [balances, payments, encounters, appointments] = await Promise.all([
      this.readOpenBalances(),
      this.listPayments(currentMonth(now)),
      stores.encounters.listByDate(...indexRangeOf(dayOf(now))),
      agenda.loadAgendaAppointments(),
    ]);
    const snapshot = buildDashboardSnapshot({ balances, payments, encounters, appointments }, now);

    // Takes the first rows as they come, so the snapshot has to hand over its debts with the
    // longest wait in front.
    const longestOverdue = snapshot.overdueDebts.slice(0, LISTED_ROWS);
    // The second round can't join the first, as these ids are known only from the snapshot.
    // Cutting the debts beforehand keeps the lookups small, however many are overdue.
    const [visits, clients, animals] = await Promise.all([
      stores.encounters.getMany(distinctIds(longestOverdue.map(({ encounterId }) => encounterId))),
      stores.clients.getMany(
        distinctIds([...longestOverdue, ...snapshot.upcomingAppointments].map(({ clientId }) => clientId)),
      ),
      stores.animals.getMany(
        distinctIds(
          [...snapshot.todayEncounters, ...snapshot.upcomingAppointments].flatMap(
            ({ animalIds }) => animalIds,
          ),
        ),
      ),
    ]);
    const overdueCharges = longestOverdue.map((debt) => nameOverdueCharge(debt, visits, clients));
    const nameAnimal = nameFrom(animals.values());
    return {
      ...snapshot,
      todayEncounters: snapshot.todayEncounters.map((visit) => nameAnimals(visit, nameAnimal)),
      upcomingAppointments: snapshot.upcomingAppointments.map((each) => withAnimalNames(each, nameAnimal)),
      overdueCharges,
      clients,
      animals,
    };
  }

  /**
   * Leaves out balances and appointments, so what is open today has no influence on a period's
   * activity.
   */
  async readPeriod(range: DayRange): Promise<PeriodActivity> {
    const [payments, encounters] = await Promise.all([
      this.listPayments(range),
      this.deps.stores.encounters.listByDate(...indexRangeOf(range)),
    ]);
    return describeActivity(payments, encounters);
  }

  /**
   * A clinic whose visits are all cancelled still counts as having none.
   */
  async readFirstSteps(): Promise<FirstStepsTaken> {
    const { clients, animals, encounters } = this.deps.stores;
    const [hasClients, hasAnimals, hasEncounters] = await Promise.all([
      clients.has(),
      animals.has(),
      encounters.has(({ status }) => status !== 'cancelled'),
    ]);
    return { hasClients, hasAnimals, hasEncounters };
  }

  /**
   * Both calls get the same open charges, and records of charges that keepListed dropped are
   * thrown away afterwards. With 50 open and one dropped, 50 are read and 49 balances are made.
   */
  private async readOpenBalances(): Promise<ChargeBalance[]> {
    const { receivables } = this.deps;
    const open = await this.findOpenCharges();
    // Side by side: hardly any charge is a duplicate.
    const [listed, records] = await Promise.all([
      receivables.keepListed(open),
      receivables.readRecords(open),
    ]);
    const ids = new Set(listed.map(({ id }) => id));
    return records.filter(({ charge }) => ids.has(charge.id)).map((each) => balanceOfCharge(each));
  }

  /** Also those that are stored as paid while an installment still waits: another device took a payment back. */
  private async findOpenCharges(): Promise<Charge[]> {
    const { charges, installments } = this.deps.stores;
    // The names follow the order of the calls: two lists of charges first, then the three lists of
    // installments, which the rest element gathers. A new call has to be put on the right side of
    // that border.
    const [pending, partial, ...waiting] = await Promise.all([
      charges.listByStatus('pending'),
      charges.listByStatus('partial'),
      installments.listByStatus('open'),
      installments.listByStatus('overdue'),
      installments.listByStatus('partial'),
    ]);
    const open = new Map([...pending, ...partial].map((charge) => [charge.id, charge]));
    // A charge with three waiting installments is looked up once, and one that is already among
    // the open ones not at all. That keeps a charge from being counted twice.
    const others = distinctIds(waiting.flat().map(({ chargeId }) => chargeId)).filter((id) => !open.has(id));
    const found = await charges.getMany(others);
    return [...open.values(), ...found.values()];
  }

  /**
   * The range narrows the reading in the store first, so the filter sees just the payments of
   * these days.
   */
  private async listPayments(range: DayRange): Promise<Payment[]> {
    const { stores, receivables } = this.deps;
    return receivables.keepCounted(await stores.payments.listReceivedBetween(...indexRangeOf(range)));
  }
}

/**
 * The day is the local one: at UTC-3, 01:30 UTC on 11 March still belongs to the 10th.
 */
function dayOf(now: Date): DayRange {
  const today = toLocalDateString(now);
  return { startDate: today, endDate: today };
}

/**
 * Drops null and blank ids and keeps the first place of each other one: a, null, a, b becomes a,
 * b.
 */
function distinctIds(ids: readonly (string | null)[]): string[] {
  return [...new Set(ids.filter(isNonBlankText))];
}
