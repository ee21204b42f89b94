/*
 * Tests the appointment list together with its outbox and the pull of changes, on a test clinic's
 * stores. Local edits go through AgendaAppointments, while records of other devices go through
 * PulledChanges, as receive does here. The tests then compare the listed appointments with what
 * waits to be sent, since a pulled record must change the list without being sent back.
 */
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { openTestClinic, TEST_NOW } from '@tests/support/test-clinic.ts';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { createFoundationContainer } from '@/container/foundation-container.ts';
import { setStoredTenantId } from '@/platform/device-values.ts';
import { UnsettledRows } from '@/store/pulled-rows.ts';
import { transactionOver } from '@/store/transactions.ts';
import { PulledChanges } from '@/sync/use-cases/pull/pulled-changes.ts';
import { buildAgendaAppointment, createEmptyAppointmentForm } from '../model/agenda.ts';
import type { AgendaAppointment } from '../model/appointment.ts';
import { listClinicalSyncedEntities } from '../synced.ts';
import type { AgendaAppointments } from './agenda-appointments.ts';

/**
 * The cases need TEST_NOW to fall between these two: a record of that time must beat EARLIER and
 * lose to LATER.
 */
const EARLIER = '2026-03-10T12:00:00.000Z';
const LATER = '2026-03-10T14:00:00.000Z';

afterEach(() => {
  vi.unstubAllGlobals();
});

async function openAgenda() {
  stubStringStorage();
  // Must be stored before anything is booked, as each change reads the tenant when it is built.
  // Without one, its metadata would carry a syncBlockedReason instead.
  setStoredTenantId('clinic');
  const clinic = await openTestClinic();
  const { agenda, outbox, appStateKV } = clinic;
  const changes = new PulledChanges({
    entities: listClinicalSyncedEntities(clinic.foundation),
    outbox,
    transactionOver,
    unsettled: new UnsettledRows(clinic),
  });
  return {
    agenda,
    outbox,
    appStateKV,
    receive: (record: object, operation = 'upsert') =>
      changes.apply([{ aggregateType: 'agendaAppointments', operation, record }]),
    listTitles: async () => (await agenda.loadAgendaAppointments()).map(({ title }) => title),
  };
}

/**
 * Ignores the stored version and hands over a whole appointment, so every field given here wins,
 * except the id and creation time of an earlier version.
 */
const book = (agenda: AgendaAppointments, appointment: AgendaAppointment) =>
  agenda.changeAgendaAppointment(appointment.id, () => appointment);

/** Its title is its id until the test says otherwise. */
function anAppointment(id: string, known: Partial<AgendaAppointment> = {}): AgendaAppointment {
  return { ...buildAgendaAppointment(createEmptyAppointmentForm(), null, id), title: id, ...known };
}

it('keeps every write of those made at once, in this window and in another', async () => {
  const { agenda, outbox, receive, listTitles } = await openAgenda();
  // A second container has its own agenda object, so nothing in memory can put its writes in line
  // with the first one's; only the database can.
  const otherWindow = createFoundationContainer().agenda;
  await book(agenda, anAppointment('old'));
  // All four start before any is awaited. If each read the list before the others had written, the
  // last to write would drop their changes.
  await Promise.all([
    book(agenda, anAppointment('b', { startAt: LATER })),
    book(otherWindow, anAppointment('a', { startAt: EARLIER })),
    agenda.deleteAgendaAppointment('old'),
    receive(anAppointment('c', { startAt: LATER })),
  ]);

  // The earlier start puts "a" first. Nothing is sent for "c", which came from another device, and
  // "old" keeps two entries because the dedupe key includes the operation.
  expect(await listTitles()).toEqual(['a', 'b', 'c']);
  const sent = (await outbox.listAll()).map(({ dedupeKey }) => dedupeKey).sort();
  expect(sent).toEqual(
    ['a:upsert', 'b:upsert', 'old:delete', 'old:upsert'].map((change) => `agendaAppointments:${change}`),
  );
});

it.each(['outbox', 'appStateKV'] as const)('leaves no trace of a write that fails in %s', async (store) => {
  const { agenda, outbox, appStateKV, listTitles } = await openAgenda();
  await book(agenda, anAppointment('kept'));
  const written: { put: (...row: never[]) => Promise<void> } = { outbox, appStateKV }[store];
  // Only the first put fails, and that belongs to the deletion, which starts first. The booking
  // after it must still succeed, so one failure doesn't block the writes that queue behind it.
  vi.spyOn(written, 'put').mockRejectedValueOnce(new Error('Disco cheio'));
  const [failed] = await Promise.allSettled([
    agenda.deleteAgendaAppointment('kept'),
    book(agenda, anAppointment('next')),
  ]);

  expect(failed).toMatchObject({ status: 'rejected', reason: { message: 'Disco cheio' } });
  expect(await listTitles()).toEqual(['kept', 'next']);
  // The two upserts are those of "kept" and "next". A delete among them would announce a deletion
  // that the list never made.
  expect((await outbox.listAll()).map(({ eventType }) => eventType)).toEqual(['upsert', 'upsert']);
});

it('tells the other devices the latest version and the deletion', async () => {
  const { agenda, outbox } = await openAgenda();
  const appointment = anAppointment('a');
  await book(agenda, appointment);
  await book(agenda, { ...appointment, status: 'done', updatedAt: LATER });
  await agenda.deleteAgendaAppointment('a');
  // The second deletion finds no such appointment in the list and writes nothing. The second
  // booking likewise adds no entry, as it replaces the waiting upsert with the same dedupe key, so
  // two entries remain.
  await agenda.deleteAgendaAppointment('a');

  // Dated before the version that it deletes, the deletion would be undone by the next sync.
  const deletedAt = new Date(Date.parse(LATER) + 1).toISOString();
  const deletion = { updatedAt: deletedAt, deletedAt };
  const sent = await outbox.listAll();
  expect(sent).toHaveLength(2);
  // Sorted by type in descending order, which puts upsert before delete.
  expect(sent.sort((a, b) => (a.type < b.type ? 1 : -1))).toMatchObject([
    {
      type: 'sync.agendaAppointments.upsert',
      idempotencyKey: `clinic:agendaAppointments:a:upsert:agendaAppointments:a:upsert:${LATER}`,
      payload: { record: { ...appointment, status: 'done', updatedAt: LATER } },
    },
    {
      type: 'sync.agendaAppointments.delete',
      payload: { record: { ...appointment, status: 'done', ...deletion }, deletedAt },
    },
  ]);
});

describe('the return visit of an encounter', () => {
  const first = anAppointment('first', {
    originEncounterId: 'enc_1',
    createdAt: EARLIER,
    updatedAt: TEST_NOW,
  });

  it('is moved when it is scheduled anew', async () => {
    const { agenda } = await openAgenda();
    await book(agenda, first);
    // Has a new id but the same encounter, so the stored visit is found as its earlier version.
    // The new time is taken over while the id "first" and its creation time stay.
    const anew = anAppointment('anew', { originEncounterId: 'enc_1', startAt: LATER });
    const listed = await book(agenda, anew);
    expect(listed).toMatchObject([{ ...anew, id: 'first', createdAt: EARLIER }]);
  });

  it('is the latest one when two devices scheduled it', async () => {
    const { agenda, receive, listTitles } = await openAgenda();
    await book(agenda, first);
    // Older than the stored visit, so it is dropped. The newer one below wins, yet is kept under
    // the id "first" rather than "b".
    await receive({ ...first, id: 'b', title: 'older', updatedAt: EARLIER });
    expect(await listTitles()).toEqual(['first']);
    await receive({ ...first, id: 'b', title: 'newer', updatedAt: LATER });
    expect(await agenda.loadAgendaAppointments()).toMatchObject([{ id: 'first', title: 'newer' }]);
  });

  it('does not double an appointment that was stored before it knew its encounter', async () => {
    const { agenda } = await openAgenda();
    // The stored copy names no encounter, so the second booking can only be matched by its id.
    await book(agenda, { ...first, originEncounterId: null });
    expect(await book(agenda, first)).toMatchObject([first]);
  });
});

describe('an appointment of another device', () => {
  // Each row gives the fields that differ from the own record and the titles left afterwards. An
  // equal time lets the pulled version win. Where updatedAt is missing, a deletion counts by
  // deletedAt: EARLIER loses to the own record, LATER removes it.
  it.each([
    ['an older version', { updatedAt: EARLIER }, ['own']],
    ['a version of the same time', { updatedAt: TEST_NOW }, ['pulled']],
    ['a newer version', { updatedAt: LATER }, ['pulled']],
    ['a version without a time', { updatedAt: undefined }, ['pulled']],
    ['a version deleted before', { updatedAt: undefined, deletedAt: EARLIER }, ['own']],
    ['a version deleted since', { updatedAt: undefined, deletedAt: LATER }, []],
  ])('that comes in %s leaves the list right', async (_version, known, titles) => {
    const { outbox, receive, listTitles } = await openAgenda();
    const own = anAppointment('a', { title: 'own' });
    // The own record is received rather than booked, so the outbox starts empty and anything found
    // there would come from the pull.
    await receive(own);
    await receive({ ...own, title: 'pulled', ...known });
    expect(await listTitles()).toEqual(titles);
    expect(await outbox.listAll()).toEqual([]);
  });

  it('goes when it was deleted there, though this device has a change of it to send', async () => {
    const { agenda, receive, listTitles } = await openAgenda();
    await book(agenda, anAppointment('a'));
    // Only the id comes with the deletion, and it still wins over the local upsert that is
    // waiting.
    await receive({ id: 'a' }, 'delete');
    expect(await listTitles()).toEqual([]);
  });

  it('is stored whole, whatever it lacks', async () => {
    const { agenda, receive } = await openAgenda();
    // An unknown type and a status that is no text fall back to the defaults. One wrong entry
    // empties animalIds altogether, so even "x" goes, and the missing start and creation times
    // take the value of updatedAt.
    await receive({ id: 'a', type: 'surgery', status: 7, animalIds: ['x', 1], updatedAt: LATER });
    expect(await agenda.loadAgendaAppointments()).toEqual([
      {
        id: 'a',
        type: 'consultation',
        status: 'scheduled',
        durationMinutes: 60,
        startAt: LATER,
        createdAt: LATER,
        updatedAt: LATER,
        ...{ title: '', clientId: '', clientName: '', location: '', responsibleName: '', notes: '' },
        ...{ animalIds: [], animalNames: [], originServiceIds: [] },
        ...{ endAt: null, encounterId: null, originEncounterId: null },
      },
    ]);
  });
});
