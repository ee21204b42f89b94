import type { PlainObject } from '@/lib/values.ts';
import { transactionOver, writingTo } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { hasSeenAny, keepStamps } from '@/sync/model/version-stamps.ts';
import { joinedRecords } from '@/sync/use-cases/joined-records.ts';
import { KindWriter } from '@/sync/use-cases/kind-writer.ts';
import type { SyncedEntity } from '@/sync/use-cases/synced-entity.ts';
import type { RecordStore } from '@/sync/use-cases/table-records.ts';
import { type AgendaAppointment, findEarlierVersion } from './model/appointment.ts';
import { completeAppointment } from './model/appointment-parts.ts';
import { AgendaAppointments } from './use-cases/agenda-appointments.ts';
import { buildAppointmentChange } from './use-cases/appointment-change.ts';
import {
  changeListed,
  type ListedAppointments,
  listAppointments,
  readDeletionTime,
} from './use-cases/listed-appointments.ts';
import { readPulledAppointment } from './use-cases/pulled-appointment.ts';

const APPOINTMENTS = { table: 'appState', name: 'agendaAppointments' } as const;

export function buildAgenda({ stores, createOutboxService }: Foundation): AgendaAppointments {
  const surroundings = { stores, outbox: createOutboxService(), transactionOver };
  return new AgendaAppointments({
    values: stores.appStateKV,
    writerTo: (store) =>
      new KindWriter(
        {
          ...APPOINTMENTS,
          store,
          buildChange: (appointment, _stored, baseRevision) =>
            buildAppointmentChange(appointment, baseRevision),
        },
        surroundings,
      ),
    transaction: writingTo('appState'),
  });
}

export function listClinicalSyncedEntities({ stores, createOutboxService }: Foundation): SyncedEntity[] {
  const values = stores.appStateKV;
  const surroundings = { stores, outbox: createOutboxService() };
  const joinedIn = (store: RecordStore<AgendaAppointment>) =>
    joinedRecords(
      {
        ...APPOINTMENTS,
        store,
        read: readPulledAppointment,
        complete: completeAppointment,
        buildChange: buildAppointmentChange,
        // A client who was moved before the appointment was deleted isn't expected either.
        takesLaterDeletion: true,
      },
      surroundings,
    );

  async function join(listed: ListedAppointments, record: PlainObject, wasRefused: boolean): Promise<void> {
    const pulled = keepStamps(readPulledAppointment)(record);
    const own = pulled.originEncounterId
      ? findEarlierVersion(listed.list(), pulled)
      : await listed.getById(pulled.id);
    // Earlier versions of the program know the later one alone.
    if (own && own.updatedAt > pulled.updatedAt && !hasSeenAny(pulled) && !wasRefused) return;
    const deletedAt = own ? '' : await readDeletionTime(values, pulled.id);
    const deleted = deletedAt ? { ...pulled, updatedAt: deletedAt, deletedAt } : undefined;
    const joined = joinedIn({ ...listed, getById: async () => own ?? deleted });
    const version = { ...record, id: own?.id ?? pulled.id };
    await (wasRefused ? joined.join?.(version) : joined.storePulled([version]));
  }

  return [
    {
      ...joinedIn({
        getById: async (id) => (await listAppointments(values)).find((appointment) => appointment.id === id),
        upsert: async (appointment) =>
          void (await changeListed(values, (listed) => listed.upsert(appointment))),
      }),
      async storePulled(records) {
        await changeListed(values, async (listed) => {
          for (const record of records) await join(listed, record, false);
        });
      },
      async join(record) {
        await changeListed(values, (listed) => join(listed, record, true));
      },
    },
  ];
}
