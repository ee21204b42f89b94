/*
 * Ties the appointments, which are stored together as one list, to the sync code that handles
 * single records. Local writes and pulled records both pass through shareAppointments, so they are
 * read, compared and announced by the same rules. A pulled record is first matched to the
 * appointment this device already has, then stored under that one's id.
 */
import type { PlainObject } from '@/lib/values.ts';
import { transactionOver, writingTo } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { hasSeenAny, keepStamps } from '@/sync/model/version-stamps.ts';
import type { RecordStore } from '@/sync/use-cases/records/kind.ts';
import { SharedKind } from '@/sync/use-cases/records/shared-kind.ts';
import type { SyncedEntity } from '@/sync/use-cases/records/synced-entity.ts';
import { type AgendaAppointment, findEarlierVersion } from './model/appointment.ts';
import { APPOINTMENT_PARTS, completeAppointment } from './model/appointment-parts.ts';
import { AgendaAppointments } from './use-cases/agenda-appointments.ts';
import { buildAppointmentChange } from './use-cases/appointment-change.ts';
import {
  changeListed,
  type ListedAppointments,
  listAppointments,
  readDeletionTime,
} from './use-cases/listed-appointments.ts';
import { readPulledAppointment } from './use-cases/pulled-appointment.ts';

export function buildAgenda(foundation: Foundation): AgendaAppointments {
  return new AgendaAppointments({
    values: foundation.stores.appStateKV,
    writerTo: (store) => shareAppointments(foundation, store),
    transaction: writingTo('appState'),
  });
}

/**
 * The store decides where a write lands: callers inside changeListed pass the list that is open
 * there, so several writes share it.
 */
function shareAppointments(
  { stores, createOutboxService }: Foundation,
  store: RecordStore<AgendaAppointment>,
) {
  return new SharedKind(
    {
      table: 'appState',
      store,
      name: 'agendaAppointments',
      label: 'Agendamento',
      read: readPulledAppointment,
      versions: {
        ...APPOINTMENT_PARTS,
        complete: completeAppointment,
        // A client who was moved before the appointment was deleted isn't expected either.
        takesLaterDeletion: true,
      },
      buildChange: buildAppointmentChange,
    },
    { stores, outbox: createOutboxService(), transactionOver },
  );
}

export function listClinicalSyncedEntities(foundation: Foundation): SyncedEntity[] {
  const values = foundation.stores.appStateKV;
  const joinedIn = (store: RecordStore<AgendaAppointment>) => shareAppointments(foundation, store).receive();

  async function join(listed: ListedAppointments, record: PlainObject, wasRefused: boolean): Promise<void> {
    const pulled = keepStamps(readPulledAppointment)(record);
    // A return visit may have been scheduled on two devices under different ids, so it is matched
    // through its encounter; others are matched by id alone.
    const own = pulled.originEncounterId
      ? findEarlierVersion(listed.list(), pulled)
      : await listed.getById(pulled.id);
    // Earlier versions of the program know the later one alone.
    if (own && own.updatedAt > pulled.updatedAt && !hasSeenAny(pulled) && !wasRefused) return;
    // An appointment missing from the list may have been deleted here. Its deletion time then
    // stands in as the stored version, so that an older pulled copy can't bring it back.
    const deletedAt = own ? '' : await readDeletionTime(values, pulled.id);
    const deleted = deletedAt ? { ...pulled, updatedAt: deletedAt, deletedAt } : undefined;
    // The match is already made, so the lookup answers with it whatever id is asked for.
    const joined = joinedIn({ ...listed, getById: async () => own ?? deleted });
    // If the own visit is "first" and the pulled one is "b", the version is stored as "first" and
    // no second visit appears.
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
      // Replaces the method spread in above: the whole batch shares one opened list, and each
      // record is joined before the next one looks for its match.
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
