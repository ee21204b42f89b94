import { transactionOver } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import type { SyncedEntity } from '@/sync/model/synced-entity.ts';
import { AgendaAppointments } from './use-cases/agenda-appointments.ts';
import { Hospitalizations } from './use-cases/hospitalizations.ts';

export function buildClinicalUseCases({ stores, createOutboxService }: Foundation) {
  const values = stores.appStateKV;
  return {
    agenda: new AgendaAppointments({
      values,
      outbox: createOutboxService(),
      transaction: transactionOver('appState', 'outbox'),
    }),
    hospitalizations: new Hospitalizations({ values, transaction: transactionOver('appState') }),
  };
}

export type ClinicalUseCases = ReturnType<typeof buildClinicalUseCases>;

export function listClinicalSyncedEntities({ agenda, hospitalizations }: ClinicalUseCases): SyncedEntity[] {
  return [
    {
      ...takenInBy((record) => agenda.applyRemoteAgendaAppointmentRecord(record)),
      pulledAs: ['agendaAppointments'],
      onPulledDeletion: 'remove',
      async remove(id) {
        await agenda.deleteAgendaAppointment(id, { source: 'remote' });
      },
    },
    {
      ...takenInBy((record) => hospitalizations.applyRemoteHospitalization(record)),
      pulledAs: ['hospitalizations'],
      onPulledDeletion: 'ignore',
    },
  ];
}

/** For lists that compare the times themselves, in transactions of their own; the server refuses none of them. */
function takenInBy(store: SyncedEntity['storePulled']): Omit<SyncedEntity, 'pulledAs' | 'onPulledDeletion'> {
  return {
    settledAs: [],
    whileUnsent: 'skip',
    tables: [],
    storePulled: store,
    storeServerVersion: store,
    readUpdatedAt: async () => undefined,
  };
}
