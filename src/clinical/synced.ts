import { transactionOver } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { type SyncedEntity, takenInBy } from '@/sync/use-cases/synced-entity.ts';
import { AgendaAppointments } from './use-cases/agenda-appointments.ts';

export function buildAgenda({ stores, createOutboxService }: Foundation): AgendaAppointments {
  return new AgendaAppointments({
    values: stores.appStateKV,
    outbox: createOutboxService(),
    transaction: transactionOver('appState', 'outbox'),
  });
}

export function listClinicalSyncedEntities(agenda: AgendaAppointments): SyncedEntity[] {
  return [
    takenInBy((records) => agenda.applyRemoteAgendaAppointmentRecords(records), {
      tables: ['appState'],
      whileUnsent: 'skip',
      pulledAs: ['agendaAppointments'],
      onPulledDeletion: 'remove',
      async remove(id) {
        await agenda.deleteAgendaAppointment(id, { source: 'remote' });
      },
    }),
  ];
}
