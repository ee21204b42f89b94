/*
 * Drives a whole central server through TestDevice calls and checks what devices get back and what
 * the feed then holds. Most cases open a clinic with two devices, office and stable, push changes
 * from one or both and read the result with pullAll. They cover the verdict on competing changes,
 * repeated events, merging, paging, separation of clinics, encounter numbers and recovery after a
 * broken write.
 */
import { describe, expect, it, vi } from 'vitest';
import { MemoryFolder } from '../journal/memory-folder.ts';
import { createCentralServer } from '../server.ts';
import { TestDevice } from '../test-device.ts';

/**
 * The three times lie an hour apart. Cases store at STORED and then send a change from before or
 * after it, so the comparison of updatedAt has a known result.
 */
const EARLIER = '2026-03-05T10:00:00.000Z';
const STORED = '2026-03-05T11:00:00.000Z';
const LATER = '2026-03-05T12:00:00.000Z';

/**
 * The office must register the clinic first, since that creates the account ana@haras with which
 * the stable signs in. Both devices then belong to one clinic but have different device ids, which
 * matters for changes without a base.
 */
async function openClinic(server = createCentralServer()) {
  const office = new TestDevice(server, 'office');
  await office.registerClinic('haras');
  const stable = new TestDevice(server, 'stable');
  await stable.signIn('ana@haras');
  return { server, office, stable };
}

describe('a change of a record that the office stored at 11 o’clock', () => {
  // One clinic serves all rows of the table. They don't disturb each other because a row's title
  // is also the id of its record.
  const clinic = openClinic();

  // The columns are title and id, writer, type, updatedAt, base revision and expected outcome. The
  // office's first push makes revision 1, so base 1 matches and is stored even with an older time,
  // while 7 and 0 conflict even with a newer one. With a null base the times decide, and an equal
  // time still counts as new enough. For xmlImports the base is ignored: 7 with a later time is
  // stored, 1 with an earlier time conflicts.
  it.each([
    ['on the stored revision, though older', 'stable', 'clients', EARLIER, '1', 'stored'],
    ['on another revision, though newer', 'stable', 'clients', LATER, '7', 'conflict'],
    ['as a new one, of an appointment too', 'stable', 'agendaAppointments', LATER, '0', 'conflict'],
    ['without a base, as new', 'stable', 'clients', STORED, null, 'stored'],
    ['without a base, older', 'stable', 'clients', EARLIER, null, 'conflict'],
    ['without a base, older, by the same device', 'office', 'clients', EARLIER, null, 'kept'],
    ['older, of a type that nobody settles', 'stable', 'hospitalizations', EARLIER, null, 'kept'],
    ['newer purchase document', 'stable', 'xmlImports', LATER, '7', 'stored'],
    ['older purchase document', 'stable', 'xmlImports', EARLIER, '1', 'conflict'],
  ] as const)('%s', async (id, writer, type, updatedAt, baseRevision, outcome) => {
    // The writer's name picks the device by a computed key. In the row written by the office,
    // device and office are the same object.
    const { [writer]: device, office } = await clinic;
    await office.push(type, { id, name: 'old', updatedAt: STORED });
    const answer = await device.push(type, { id, name: 'new', updatedAt }, { baseRevision });
    // Only a stored change raises the count from 1 to 2. A kept or conflicting one is answered
    // with the revision that still stands, 1.
    const revision = outcome === 'stored' ? '2' : '1';
    // A conflict carries the revision inside its conflict entry, an accepted event directly in its
    // answer.
    expect(answer.conflict?.remoteRevision ?? answer.remoteRevision).toBe(revision);
    expect('conflict' in answer).toBe(outcome === 'conflict');
    const { record } = (await office.pullAll()).find((item) => item.record['id'] === id) ?? {};
    expect(record?.['name']).toBe(outcome === 'stored' ? 'new' : 'old');
  });
});

it('sends both sides of a conflict, and feeds a kept record again', async () => {
  const { office, stable } = await openClinic();
  const stored = { id: 'c1', name: 'Haras Sul', phone: '11', updatedAt: STORED };
  await office.push('clients', stored);
  await office.push('agendaAppointments', { ...stored, id: 'a1' });
  await office.push('clients', { ...stored, id: 'c2' });
  // Sent without a base, older and from another device than the writer, so it is a conflict. The
  // answer includes the full stored record, with the name and phone that the refused change
  // lacked.
  expect(await stable.push('clients', { id: 'c1', updatedAt: EARLIER })).toMatchObject({
    error: expect.any(String),
    conflict: { remoteRecord: stored, remoteRevision: '1' },
  });
  // Also older and without a base, but appointments are kept instead of refused. Being fed again
  // moves a1 behind c2, which was pushed after it. Without that, the last item of the feed would
  // be c2.
  await stable.push('agendaAppointments', { id: 'a1', updatedAt: EARLIER });
  expect((await office.pullAll()).at(-1)?.record).toEqual({ ...stored, id: 'a1' });
});

describe('an event that arrives again', () => {
  it('gets the same answer and changes nothing, also after later changes', async () => {
    const { office } = await openClinic();
    const event = office.event('clients', { id: 'c1', name: 'first', updatedAt: STORED });
    // Both calls start before either is answered, so the repetition may arrive while the first is
    // still being handled.
    const [first, again] = await Promise.all(
      [1, 2].map(() => office.call('/sync/push', { events: [event] })),
    );
    expect(again).toEqual(first);
    // Has the same updatedAt as the first event, which is enough to be stored. Judged afresh, the
    // repeated event would pass in the same way and bring the name "first" back; its receipt
    // prevents that.
    await office.push('clients', { id: 'c1', name: 'second', updatedAt: STORED });
    expect(await office.call('/sync/push', { events: [event] })).toEqual(first);
    expect(await office.pullAll()).toMatchObject([{ record: { name: 'second' } }]);
  });

  it('is another one from another device, at another time, or after a refusal', async () => {
    const { office, stable } = await openClinic();
    const sameKey = { idempotencyKey: 'upsert:h1:1' };
    await office.push('clients', { id: 'c1', updatedAt: STORED }, sameKey);
    const change = { id: 'c1', updatedAt: LATER };
    // Base 9 does not match revision 1, so this is refused although the office already used the
    // key. An answer taken from the office's receipt would have been an acceptance.
    expect(await stable.push('clients', change, { ...sameKey, baseRevision: '9' })).toHaveProperty(
      'conflict',
    );
    // The refusal left no receipt to repeat: the same key is judged again, now without a base, and
    // the later time makes it revision 2.
    expect(await stable.push('clients', change, sameKey)).toMatchObject({ remoteRevision: '2' });
    // The office used this key before, but with the time STORED. At LATER it counts as another
    // event and becomes revision 3.
    expect(await office.push('clients', change, sameKey)).toMatchObject({ remoteRevision: '3' });
  });
});

it('answers every event of a request, the invalid ones too', async () => {
  const { office } = await openClinic();
  // The clinic id tenant-default is accepted from a device of any clinic here, whereas
  // another-clinic is refused.
  const valid = office.event('clients', { id: 'c1', updatedAt: STORED }, { tenantId: 'tenant-default' });
  const invalid = office.event('clients', { id: 'c2', updatedAt: 'ontem' });
  const foreign = office.event('clients', { id: 'c3', updatedAt: STORED }, { tenantId: 'another-clinic' });
  // The valid event comes last, so the test would notice if a refusal ended the request early.
  const reply = await office.call('/sync/push', { events: [invalid, foreign, valid] });
  expect(reply.accepted).toEqual([{ idempotencyKey: valid.idempotencyKey, remoteRevision: '1' }]);
  expect(reply.rejected).toEqual([
    { idempotencyKey: invalid.idempotencyKey, error: expect.stringContaining('updatedAt') },
    { idempotencyKey: foreign.idempotencyKey, error: expect.stringContaining('outra clínica') },
  ]);
  const { recentRuns, canonicalCounts } = await office.call('/sync/status');
  // Neither refusal has a conflict entry, so both count as failed: 3 events give 1 accepted, 0
  // conflicts and 2 failures.
  expect(recentRuns).toMatchObject([{ trigger: 'test', acceptedItems: 1, conflictItems: 0, failedItems: 2 }]);
  expect(canonicalCounts).toMatchObject({ clients: 1, payments: 0 });
});

it('keeps what a change leaves out on purpose', async () => {
  const { office } = await openClinic();
  // The id and time are the same in every push, and an equal time is enough to be stored. Products
  // and company don't mix despite the shared id x, because they differ in type.
  const push = (type: string, record: object, operation: 'upsert' | 'delete' = 'upsert') =>
    office.push(type, { id: 'x', updatedAt: STORED, ...record }, { operation });
  await push('products', { name: 'Flunixin', syncStatus: 'pending_update' });
  // The deletion sends no name, yet the feed must still show Flunixin. The record stays in the
  // feed as a delete operation, and its syncStatus reads synced whatever the device sent.
  await push('products', { deletedAt: LATER }, 'delete');
  await push('company', { logoA: { content: 'a' }, logoB: { content: 'b' } });
  // A field left out and a field set to null differ: logoA is absent here and survives, logoB is
  // null and gets cleared.
  await push('company', { tradeName: 'Haras', logoB: null });
  expect(await office.pullAll()).toMatchObject([
    { operation: 'delete', record: { name: 'Flunixin', syncStatus: 'synced', deletedAt: LATER } },
    { operation: 'upsert', record: { tradeName: 'Haras', logoA: { content: 'a' }, logoB: null } },
  ]);
});

describe('the feed', () => {
  it('holds each record once, at its latest change, in pages with a cursor', async () => {
    const { office, stable } = await openClinic();
    for (let number = 0; number < 30; number++) {
      await office.push('clients', { id: `c${number}`, updatedAt: STORED });
    }
    // Changing c0 moves it from the front of the feed to its end. The 30 records then come as c1
    // to c25 on the first page and c26 to c29 plus c0 on the second.
    await stable.push('clients', { id: 'c0', updatedAt: LATER });
    // Asks for 200 items, but the server cuts the page to 25.
    const pull = (cursor: string | null) =>
      office.call('/sync/pull', { cursor, limit: 200, tenantId: office.tenantId });
    const first = await pull(null);
    const second = await pull(first.cursor);
    const ids = [...first.items, ...second.items].map((item) => item.record.id);
    expect(first).toMatchObject({ hasMore: true, items: { length: 25 } });
    expect(ids).toEqual([...Array.from({ length: 29 }, (_, index) => `c${index + 1}`), 'c0']);
    // At the end of the feed the cursor comes back unchanged, so the device can ask again from the
    // same place.
    expect(await pull(second.cursor)).toEqual({
      success: true,
      items: [],
      cursor: second.cursor,
      hasMore: false,
    });
  });

  it('belongs to one clinic', async () => {
    const { server, office } = await openClinic();
    // Has the same device id as the first clinic's office, so the separation cannot rest on that
    // id alone.
    const stranger = new TestDevice(server, 'office');
    await stranger.registerClinic('outra');
    await office.push('clients', { id: 'c1', updatedAt: STORED });
    expect(await stranger.pullAll()).toEqual([]);
    const request = { cursor: null, limit: 25, tenantId: office.tenantId };
    // The stranger's own key is valid, but it names the other clinic: 403. With a key the server
    // does not know, identification already fails: 401.
    expect((await stranger.request('/sync/pull', request)).status).toBe(403);
    stranger.deviceKey = 'guessed';
    expect((await stranger.request('/sync/pull', request)).status).toBe(401);
  });
});

it('gives an encounter number only once, and to the children of its encounter', async () => {
  const { office, stable } = await openClinic();
  const push = (device: TestDevice, id: string, encounterNumber: string) =>
    device.push('encounters', { id, encounterNumber, updatedAt: STORED });
  // Numbers 1 and 2 are taken when e3 arrives with 1, so it gets the next one, 3.
  const renumbered = { canonicalEncounterNumber: 'ATD-2026-00003' };
  expect(await push(office, 'e1', 'ATD-2026-00001')).not.toHaveProperty('canonicalEncounterNumber');
  await push(office, 'e2', 'ATD-2026-00002');
  expect(await push(stable, 'e3', 'ATD-2026-00001')).toMatchObject(renumbered);
  // The id begins with that of e3, so this child takes the number 3 of its encounter and not a
  // fresh 4.
  expect(await push(stable, 'e3::animal::a1', 'ATD-2026-00001')).toMatchObject(renumbered);
  // Sending the old number again must lead to the same 3. Once the device sends 3 itself, the
  // answer has no correction in it.
  expect(await push(stable, 'e3', 'ATD-2026-00001')).toMatchObject(renumbered);
  expect(await push(stable, 'e3', 'ATD-2026-00003')).not.toHaveProperty('canonicalEncounterNumber');
  // Empty numbers are exempt from the rule, so e4 and e5 may both keep theirs.
  await push(stable, 'e4', '');
  await push(stable, 'e5', '');
  const numbers = (await office.pullAll()).map(({ record }) => [record['id'], record['encounterNumber']]);
  expect(Object.fromEntries(numbers)).toEqual({
    e1: 'ATD-2026-00001',
    e2: 'ATD-2026-00002',
    e3: 'ATD-2026-00003',
    'e3::animal::a1': 'ATD-2026-00003',
    e4: '',
    e5: '',
  });
});

// Neither number can simply be counted up: the first lacks the usual three parts, and the second
// is beyond the integers that a JavaScript number holds exactly, where adding 1 can change
// nothing. Three encounters must still end up with three different numbers.
it.each(['ATD2026', 'ATD-2026-99999999999999999999'])('gives "%s" only once', async (encounterNumber) => {
  const { office } = await openClinic();
  for (const id of ['e1', 'e2', 'e3']) {
    await office.push('encounters', { id, encounterNumber, updatedAt: STORED });
  }
  const numbers = (await office.pullAll()).map(({ record }) => record['encounterNumber']);
  expect(new Set(numbers)).toHaveLength(3);
});

it('loses nothing acknowledged and keeps no half change, wherever a write breaks off', async () => {
  const folder = new MemoryFolder();
  const { office } = await openClinic(createCentralServer({ dataFolder: folder }));
  await office.push('clients', { id: 'c1', name: 'Haras Sul', updatedAt: STORED });
  // What the journal holds beyond this size belongs to the change that is never acknowledged.
  const acknowledgedSize = folder.journalSize;

  // The promise never settles, which freezes the server between writing the change and knowing
  // that it is on disk.
  const neverSynced = vi.spyOn(folder, 'syncJournal').mockReturnValue(new Promise(() => {}));
  const reply = vi.fn();
  const change = { id: 'c1', name: 'Haras Norte', updatedAt: LATER };
  // Not awaited, since the answer cannot come while the sync hangs. The spy named reply would
  // record it if it came too early.
  office.push('clients', change, { baseRevision: '1' }).then(reply);
  await vi.waitFor(() => expect(neverSynced).toHaveBeenCalled());
  expect(reply).not.toHaveBeenCalled();

  const names = new Set();
  // Tries every length of the unacknowledged part that may survive a crash, from nothing to all of
  // it. At each one the acknowledged record must be there, with either its old or its new name and
  // no second item beside it.
  for (let torn = 0; torn <= folder.journalSize - acknowledgedSize; torn++) {
    const dataFolder = folder.afterCrash(torn);
    const restarted = office.facing(createCentralServer({ dataFolder }));
    const [item, ...others] = await restarted.pullAll();
    names.add(item?.record['name']);
    expect(others).toEqual([]);
    // Writing after a torn end must work too. The second restart proves that the new record was
    // not lost behind the remains of the broken one.
    await restarted.push('clients', { ...change, id: 'c2' });
    expect(await office.facing(createCentralServer({ dataFolder })).pullAll()).toHaveLength(2);
  }
  // A set keeps the order of insertion: short remains give the old name, the complete change gives
  // the new one. Both must occur, or the loop would not have covered the whole change.
  expect([...names]).toEqual(['Haras Sul', 'Haras Norte']);
});
