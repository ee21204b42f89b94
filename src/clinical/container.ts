import { transactionOver } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { eachOf, type SyncedEntity, takenInBy } from '@/sync/use-cases/synced-entity.ts';
import { AgendaAppointments } from './use-cases/agenda-appointments.ts';
import { ChangeAppointmentStatusUseCase } from './use-cases/change-appointment-status.ts';
import { Hospitalizations } from './use-cases/hospitalizations.ts';
import { RemoveVaccineRecordUseCase } from './use-cases/remove-vaccine-record.ts';
import { ReproductionFichas } from './use-cases/reproduction-fichas.ts';
import { SaveAppointmentUseCase } from './use-cases/save-appointment.ts';
import { SaveVaccineRecordUseCase } from './use-cases/save-vaccine-record.ts';

export function buildClinicalUseCases(foundation: Foundation) {
  const { stores, createOutboxService } = foundation;
  const values = stores.appStateKV;
  const records = foundation.createRecordWriters(foundation.createAuditService());
  const agenda = new AgendaAppointments({
    values,
    outbox: createOutboxService(),
    transaction: transactionOver('appState', 'outbox'),
  });
  return {
    agenda,
    agendaUseCases: {
      saveAppointment: new SaveAppointmentUseCase(agenda),
      changeAppointmentStatus: new ChangeAppointmentStatusUseCase(agenda),
    },
    vacinasUseCases: {
      saveVaccineRecord: new SaveVaccineRecordUseCase(records),
      removeVaccineRecord: new RemoveVaccineRecordUseCase(records),
    },
    reproductionFichas: new ReproductionFichas(records),
    hospitalizations: new Hospitalizations({ values, transaction: transactionOver('appState') }),
  };
}

export type ClinicalUseCases = ReturnType<typeof buildClinicalUseCases>;

export function listClinicalSyncedEntities({ agenda, hospitalizations }: ClinicalUseCases): SyncedEntity[] {
  const kind = { tables: ['appState'], whileUnsent: 'skip' } as const;
  return [
    takenInBy((records) => agenda.applyRemoteAgendaAppointmentRecords(records), {
      ...kind,
      pulledAs: ['agendaAppointments'],
      onPulledDeletion: 'remove',
      async remove(id) {
        await agenda.deleteAgendaAppointment(id, { source: 'remote' });
      },
    }),
    takenInBy(
      eachOf((record) => hospitalizations.applyRemoteHospitalization(record)),
      {
        ...kind,
        pulledAs: ['hospitalizations'],
      },
    ),
  ];
}
