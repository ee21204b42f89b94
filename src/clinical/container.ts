import { transactionOver } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { eachOf, type SyncedEntity, takenInBy } from '@/sync/use-cases/synced-entity.ts';
import { AgendaAppointments } from './use-cases/agenda-appointments.ts';
import { ChangeAppointmentStatusUseCase } from './use-cases/change-appointment-status.ts';
import { Hospitalizations } from './use-cases/hospitalizations.ts';
import { SaveAppointmentUseCase } from './use-cases/save-appointment.ts';

export function buildClinicalUseCases({ stores, createOutboxService }: Foundation) {
  const values = stores.appStateKV;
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
