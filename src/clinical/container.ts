/*
 * Builds the use cases for appointments, vaccines, reproduction records, hospital stays, their
 * billing, and wards and beds. Stores, record writers and audit come from the foundation; the
 * agenda, the encounter operations and the current user are handed in by the caller. Stays and
 * wards share the key-value store and run in transactions that cover it.
 */
import type { UserSnapshot } from '@/identity/model/user.ts';
import { transactionOver, writingTo } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { moveStaysIntoRows } from '@/sync/use-cases/records/keyed-records.ts';
import type { EncounterOperations } from './model/stay-billing.ts';
import type { AgendaAppointments } from './use-cases/agenda-appointments.ts';
import { ChangeAppointmentStatusUseCase } from './use-cases/change-appointment-status.ts';
import { Hospitalizations } from './use-cases/hospitalizations.ts';
import { RemoveVaccineRecordUseCase } from './use-cases/remove-vaccine-record.ts';
import { ReproductionFichas } from './use-cases/reproduction-fichas.ts';
import { SaveAppointmentUseCase } from './use-cases/save-appointment.ts';
import { SaveVaccineRecordUseCase } from './use-cases/save-vaccine-record.ts';
import { StayBilling } from './use-cases/stay-billing.ts';
import { WardsAndBeds } from './use-cases/wards-and-beds.ts';

/** What the hospital and the registries need of the other modules. */
interface ClinicalSurroundings {
  agenda: AgendaAppointments;
  /**
   * Spread into the argument of StayBilling, which copies own properties only: methods that sit on
   * a class prototype would not arrive.
   */
  encountersUseCases: EncounterOperations;
  /**
   * A function, so that the user is asked for when needed; a value would stay the one from the
   * time of building.
   */
  getCurrentUser: () => UserSnapshot | null;
}

export function buildClinicalUseCases(foundation: Foundation, surroundings: ClinicalSurroundings) {
  const { stores } = foundation;
  const { agenda, getCurrentUser } = surroundings;
  const values = stores.appStateKV;
  // These writers get an audit service, unlike those made for the hospitalizations below. Sharing
  // this one with them would add a second source of audit events.
  const records = foundation.createRecordWriters(foundation.createAuditService());
  return {
    agendaUseCases: {
      saveAppointment: new SaveAppointmentUseCase(agenda),
      changeAppointmentStatus: new ChangeAppointmentStatusUseCase(agenda),
    },
    vacinasUseCases: {
      saveVaccineRecord: new SaveVaccineRecordUseCase(records),
      removeVaccineRecord: new RemoveVaccineRecordUseCase(records),
    },
    reproductionFichas: new ReproductionFichas(records),
    hospitalizations: new Hospitalizations({
      values,
      animals: stores.animals,
      // They write audit events of their own.
      records: foundation.createRecordWriters(),
      audit: foundation.createAuditService(),
      transaction: writingTo('appState', 'animals'),
      // Wrapped to bind the store, so that Hospitalizations can start the move without an
      // argument.
      moveStaysIntoRows: () => moveStaysIntoRows(values),
      getCurrentUser,
    }),
    stayBilling: new StayBilling({ stores, ...surroundings.encountersUseCases }),
    wardsAndBeds: new WardsAndBeds({ values, transaction: transactionOver('appState'), getCurrentUser }),
  };
}
