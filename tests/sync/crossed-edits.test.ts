/*
 * Lets devices change the same stored records without having heard of each other, syncs them, and
 * checks what each then holds. The usual course is a record synced to both as a common start, then
 * separate writes inside `device.run`, then a `syncAll` whose arguments give the order of sending.
 * If that start weren't synced first, the devices would have no common version to differ from.
 * Writes go through `records`, except where a record of an earlier form is put into the store or
 * the outbox by hand. `EDITS` feeds the first test, and the last one measures the merged kinds
 * against it.
 */
import { expect, it } from 'vitest';
import { readRecords } from '@/lib/stored-values.ts';
import { asPlainObject, type PlainObject } from '@/lib/values.ts';
import type { Client } from '@/patients/model/client.ts';
import { createHlcState, formatHlcStamp } from '@/platform/clock.ts';
import type { RecordWriters } from '@/store/types.ts';
import { buildRecordUpsert } from '@/sync/model/record-upsert.ts';
import type { RecordWriter } from '@/sync/model/record-writer.ts';
import { aClient, anAnimal } from '../support/records.ts';
import { BY, done } from './crossed-records/crossing.ts';
import type { Device } from './installation/device.ts';
import { meetThreeDevices } from './three-devices.ts';

/** What the office changes in a record, and what the stable does without knowing of it. */
const EDITS = {
  clients: [
    { phone: '31998421177', document: '52998224725' },
    { whatsapp: false, type: 'PJ', city: 'Tiradentes' },
  ],
  animals: [{ passport: 'BR-1' }, { coat: 'Tordilho' }],
  products: [{ salePrice: 15 }, { notes: 'Na geladeira' }],
  serviceRecords: [{ salePrice: 15 }, { notes: 'Só no haras' }],
  exams: [{ salePrice: 15 }, { notes: 'Em jejum' }],
  suppliers: [{ phone: '31998421177' }, { city: 'Tiradentes' }],
  purchaseOrders: [{ paymentTermDays: 30 }, { expectedDeliveryDate: '2026-04-10' }],
  encounterItems: [
    { quantity: 3 },
    { discountAmount: 10, inventoryAppliedQuantity: 1, inventoryConsumedQuantity: 1 },
  ],
  vaccineRecords: [{ batchNumber: 'L-7' }, { nextBoosterAt: '2027-03-10T15:00:00.000Z' }],
  clientCredits: [{ usedAmount: 50, availableAmount: 0, status: 'applied' }, { clientName: 'Ana Lima' }],
  batchCloses: [{ status: 'cancelled' }, { clientName: 'Ana Lima' }],
  payableTitles: [{ status: 'blocked' }, { notes: 'Boleto no e-mail' }],
  charges: [{ totalAmount: 60, paidAmount: 60, status: 'paid' }, { clientName: 'Ana Lima' }],
} satisfies Partial<Record<keyof RecordWriters, [PlainObject, PlainObject]>>;
type Kind = keyof typeof EDITS;

/**
 * `Object.keys` gives plain strings, hence the cast. It is sound because `EDITS` is a literal
 * whose keys are the kinds themselves.
 */
const KINDS = Object.keys(EDITS) as Kind[];

/**
 * With `null` it writes the common start, and with 0 or 1 the office's or the stable's half of the
 * pair in `EDITS`. One function serves both, so the start and the edits reach the same ids.
 */
async function change(device: Device, edit: 0 | 1 | null): Promise<void> {
  await device.run(async ({ records }) => {
    for (const kind of KINDS) {
      // The writers of the different kinds take different record types, so no single callback
      // would fit them all. The cast narrows them to the one field the loop needs, the id.
      const writer = records[kind] as RecordWriter<{ id: string }>;
      const now = new Date().toISOString();
      const created = { id: kind, name: kind, syncStatus: 'pending_create', createdAt: now, updatedAt: now };
      // The order of the spreads matters. `stored` comes after `created`, so an existing record
      // keeps its own values and only the edited fields differ. With `edit` at `null` the last
      // spread is of `false`, which adds nothing.
      await writer.change(kind, (stored) => ({
        ...created,
        ...stored,
        ...(edit !== null && EDITS[kind][edit]),
      }));
    }
  });
}

it.each(['office', 'stable'])(
  'what two people changed in one record stands, be it of any kind, when the %s sends first',
  async (first) => {
    const { a: office, b: stable, syncAll } = await meetThreeDevices();
    await change(office, null);
    await syncAll(office, stable);
    // From here to the next sync neither device knows of the other's edit, so both start from the
    // same version.
    await change(office, 0);
    await change(stable, 1);
    await syncAll(...(first === 'office' ? [office, stable] : [stable, office]));

    for (const device of [office, stable]) {
      const records = await device.run(({ container, readRecords }) => readRecords(container));
      // The id of each record is the name of its kind, so the key repeats it. The two edits of a
      // pair share no field, so joining them with `Object.assign` loses nothing, and a merge that
      // took one record whole would fail here. The kind is passed as the message, to name the one
      // that broke.
      for (const kind of KINDS)
        expect(asPlainObject(records?.[`${kind} ${kind}`]), kind).toMatchObject(
          Object.assign({}, ...EDITS[kind]),
        );
    }
  },
);

it.each([
  ['products', 'posologies', 'notes'],
  ['encounters', 'attachments', 'description'],
  ['purchaseOrders', 'items', 'notes'],
] as const)(
  'tells the %s of early versions apart by their %s, which have no id',
  async (kind, list, text) => {
    const { a: office, b: stable, syncAll } = await meetThreeDevices();
    const readList = (record: unknown) => readRecords(asPlainObject(record)[list], (entry) => entry);
    // Changes one entry, found by its position because the entries carry no id. If the record
    // hadn't arrived yet, the default would have no list, and there would be no entry to mark at
    // `place`.
    const write = (device: Device, place: number) =>
      device.run(({ records }) => {
        const writer = records[kind] as RecordWriter<{ id: string }>;
        return writer.change('early', (stored = { id: 'early' }) => {
          const entries = readList(stored).map((entry, at) =>
            at === place ? { ...entry, [text]: device.name } : entry,
          );
          return { ...stored, [list]: entries };
        });
      });
    await office.run(({ container }) => {
      // Two empty entries are the hardest case: neither an id nor any content tells them apart,
      // only their places.
      const early = { id: 'early', updatedAt: '2019-03-10T13:00:00.000Z', [list]: [{}, {}] };
      return container.foundation.createOutboxService().enqueue(buildRecordUpsert(kind, early, '0'));
    });
    // The record has to be on both devices before they write, since each marks an entry of a list
    // it must already hold.
    await syncAll(office, stable);
    await write(office, 0);
    await write(stable, 1);
    await syncAll(office, stable);
    for (const device of [office, stable]) {
      const entries = await device.run(async ({ container }) =>
        readList(await container[kind].getById('early')),
      );
      // The office marked place 0 and the stable place 1. A merge that took either list whole
      // would leave one of the two texts undefined, and one that took the entries for new would
      // make the list longer.
      expect(entries?.map((entry) => entry[text])).toEqual([office.name, stable.name]);
    }
  },
);

/** Some stamped no field, and others each of them, but none says whose changes a version has seen. */
const EARLIER_STAMPS = { none: {}, 'each field': { notes: '001773147600002:00000:serra-3' } };

it.each(Object.entries(EARLIER_STAMPS))(
  'asks nobody about a text of an earlier program that somebody corrected, stamped: %s',
  async (_, fieldHlc) => {
    const { a: office, b: stable, syncAll } = await meetThreeDevices();
    await office.run(async ({ container }) => {
      // `fieldHlc` is laid over the client last, so the record has exactly the stamps of the case:
      // none, or one for `notes`. The record is then stored and queued by hand instead of through
      // `records`.
      const old = { ...aClient({ id: 'ana', notes: 'Portão azul' }), fieldHlc };
      await container.clients.upsert(old);
      await container.foundation.createOutboxService().enqueue(buildRecordUpsert('clients', old, '0'));
    });
    await syncAll(office, stable);
    const write = (device: Device, notes: string) =>
      device.run(({ records }) =>
        records.clients.change('ana', (stored = aClient()) => ({ ...stored, notes })),
      );
    // Gives the text and the number of open conflicts together, so one comparison shows both that
    // the right text stands and that nobody was asked.
    const read = (device: Device) =>
      device.run(async ({ container }) => {
        const conflicts = await container.syncConflictStore.list();
        return [(await container.clients.getById('ana'))?.notes, conflicts.length];
      });
    // The stable had received the old text before it corrected it, so this is a successor of that
    // text and not a rival to it.
    await write(stable, 'Portão verde');
    await syncAll(stable, office);
    expect([await read(office), await read(stable)]).toEqual([
      ['Portão verde', 0],
      ['Portão verde', 0],
    ]);

    // Two who corrected it without knowing of each other are asked, as ever.
    await write(office, 'Portão novo');
    // Both now start from 'Portão verde' and neither has seen the other's text, so this time there
    // are two rivals.
    await write(stable, 'Portão velho');
    await syncAll(office, stable);
    // The office sent first, so the stable is the one that finds a rival text on syncing. It goes
    // on showing its own and has one conflict to settle.
    expect(await read(stable)).toEqual(['Portão velho', 1]);
  },
);

it.each(['office', 'stable'])(
  'keeps what two people wrote with an earlier program and had not sent when they got this one, the %s sending first',
  async (first) => {
    const { a: office, b: stable, syncAll } = await meetThreeDevices();
    // Imitates the earlier program: it stores the whole client and queues it, with a stamp for
    // each typed field made from the device's name and the given minute. Fields that weren't typed
    // keep the stamps they had. `minute` is put after a zero, so it must be a single digit.
    const write = (device: Device, minute: number, typed: Partial<Client>) =>
      device.run(async ({ container }) => {
        const stored = (await container.clients.getById('ana')) ?? aClient({ id: 'ana' });
        const updatedAt = `2026-03-10T13:0${minute}:00.000Z`;
        const stamp = formatHlcStamp(createHlcState(device.name, Date.parse(updatedAt)));
        const stamps = Object.keys(typed).map((field) => [field, stamp]);
        const fieldHlc = { ...stored.fieldHlc, ...Object.fromEntries(stamps) };
        const client = { ...stored, ...typed, updatedAt, fieldHlc };
        await container.clients.upsert(client);
        await container.foundation.createOutboxService().enqueue(buildRecordUpsert('clients', client));
      });
    // City, notes and trade name start out empty and stamped, so each later text replaces a known
    // value.
    await write(office, 0, { createdAt: '2026-03-10', city: '', notes: '', tradeName: '' });
    await syncAll(office, stable);
    await write(office, 1, { city: 'Tiradentes' });
    // The stable's whole record is dated 13:02 and the office's 13:01. If the later record simply
    // won, the office's city would be lost.
    await write(stable, 2, { notes: 'Paga no dia 5' });
    // This write goes through `records`, on top of the city that the office has queued but not
    // sent. Both have to reach the stable, though they were written in two ways.
    await office.run(({ records }) =>
      records.clients.change('ana', (stored = aClient()) => ({ ...stored, tradeName: 'Haras Sul' })),
    );
    await syncAll(...(first === 'office' ? [office, stable] : [stable, office]));
    for (const device of [office, stable]) {
      const client = await device.run(({ container }) => container.clients.getById('ana'));
      expect(client).toMatchObject({ city: 'Tiradentes', notes: 'Paga no dia 5', tradeName: 'Haras Sul' });
    }
  },
);

it.each(['keepLocal', 'acceptRemote'] as const)(
  'shows what others change in a record while somebody has yet to choose between two texts of it: %s',
  async (choice) => {
    const { a: office, b: stable, syncAll } = await meetThreeDevices();
    // Takes several fields at once, so one write can hold a disputed text together with a change
    // nobody disputes.
    const write = (device: Device, typed: Partial<Client>) =>
      device.run(({ records }) =>
        records.clients.change('ana', (stored = aClient({ id: 'ana' })) => ({ ...stored, ...typed })),
      );
    const read = (device: Device) => device.run(({ container }) => container.clients.getById('ana'));
    await write(office, { notes: '' });
    await syncAll(office, stable);
    // The office and the stable both change `notes`, and each also changes a field the other
    // leaves alone. Only `notes` may become a question; phone and trade name must pass through.
    await write(office, { notes: 'Portão azul', phone: '31998421177' });
    await write(stable, { notes: 'Portão verde', tradeName: 'Haras Sul' });
    await syncAll(office, stable);
    const shown = { notes: 'Portão verde', phone: '31998421177', tradeName: 'Haras Sul' };
    expect(await read(stable)).toMatchObject(shown);
    // The office goes on working while the stable's conflict is open. The phone changes for a
    // second time, so the stable must follow later changes too and not just the first one.
    await write(office, { city: 'Tiradentes', phone: '31998420000' });
    await syncAll(office, stable);
    expect(await read(stable)).toMatchObject({ ...shown, city: 'Tiradentes', phone: '31998420000' });
    // Each device still shows its own text. The stable's undecided one hasn't replaced the
    // office's, though its trade name has arrived.
    expect(await read(office)).toMatchObject({ notes: 'Portão azul', tradeName: 'Haras Sul' });

    await stable.run(async ({ container }) => {
      const [conflict] = await container.syncConflictStore.list();
      if (conflict) await container.conflictResolutionService[choice](conflict);
    });
    // The stable made the choice, so it sends first and the office can receive the outcome in the
    // same round.
    await syncAll(stable, office);
    // Local means the stable here, as the conflict is settled there: `keepLocal` leaves its
    // 'Portão verde' and `acceptRemote` takes the office's text.
    const notes = choice === 'keepLocal' ? 'Portão verde' : 'Portão azul';
    const joined = { notes, city: 'Tiradentes', phone: '31998420000', tradeName: 'Haras Sul' };
    for (const device of [office, stable]) {
      expect(await read(device)).toMatchObject(joined);
      expect(await device.run(({ container }) => container.syncConflictStore.list())).toEqual([]);
    }
  },
);

it('lets a clock that once stood ahead decide nothing any more after it was put right', async () => {
  const { a: office, b: stable, syncAll } = await meetThreeDevices();
  const write = (device: Device, id: string, city: string) =>
    device.run(({ records }) =>
      records.clients.change(id, (stored = aClient({ id })) => ({ ...stored, city })),
    );
  await write(office, 'ana', '');
  await syncAll(office, stable);
  // This is 24 hours in milliseconds. While it lasts the stable writes another client, so the
  // wrong time is used on a record that no one disputes.
  stable.clockError = 86_400_000;
  await write(stable, 'rui', 'Ouro Preto');
  stable.clockError = 0;
  // The stable writes first and the office after it, both with correct clocks. If the stable still
  // counted on from the day ahead, 'Mariana' would pass for the later text and win.
  await write(stable, 'ana', 'Mariana');
  await write(office, 'ana', 'Tiradentes');
  await syncAll(stable, office);
  for (const device of [office, stable]) {
    const client = await device.run(({ container }) => container.clients.getById('ana'));
    expect(client?.city).toBe('Tiradentes');
  }
});

it('forgets an erased client also where somebody has yet to choose between two texts', async () => {
  const { a: office, b: stable, syncAll } = await meetThreeDevices();
  // The surname stands in the name and in both notes, so one search word finds whatever is left of
  // any of them.
  const write = (device: Device, notes: string) =>
    device.run(({ records }) =>
      records.clients.change('ana', (stored = aClient({ id: 'ana', name: 'Ana Lima' })) => ({
        ...stored,
        notes,
      })),
    );
  await write(office, '');
  await syncAll(office, stable);
  await write(office, 'Lima paga');
  await write(stable, 'Lima deve');
  await syncAll(office, stable);
  // The stable has an open conflict by now, so besides the client itself its conflict list also
  // holds texts that name her.
  await office.run(({ container }) =>
    done(container.clientsUseCases.anonymizeClient.execute({ ...BY, clientId: 'ana' })),
  );
  await syncAll(office, stable);
  const left = await stable.run(async ({ container }) => [
    await container.clients.getById('ana'),
    await container.outbox.listAll(),
    await container.syncConflictStore.list(),
  ]);
  // Searching the serialised whole covers the record, the queue and the conflicts alike, however
  // deep a text sits. A client that is no longer stored becomes `null` and passes as well.
  expect(JSON.stringify(left)).not.toContain('Lima');
});

it.each(['office', 'stable'])(
  'keeps what was noted on a client just before a colleague merged the entry, the %s sending first',
  async (first) => {
    const { a: office, b: stable, c: bystander, syncAll } = await meetThreeDevices();
    const write = (device: Device, id: string, typed: Partial<Client>) =>
      device.run(({ records }) =>
        records.clients.change(id, (stored = aClient({ id })) => ({ ...stored, ...typed })),
      );
    await write(office, 'ana', { phone: '1133445566', notes: 'Paga no dia 5' });
    await write(office, 'twin', { phone: '11912345678', notes: 'Tem cachorro' });
    await syncAll(office, stable, bystander);
    // The stable adds to the twin without knowing that the office is about to merge it into 'ana',
    // so its note goes to an entry that is on its way out.
    await write(stable, 'twin', { phone: '11987650000', notes: 'Tem cachorro. Portão verde' });
    const ids = { sourceClientId: 'twin', targetClientId: 'ana' };
    await office.run(({ container }) =>
      done(container.clientsUseCases.mergeClients.execute({ ...BY, ...ids })),
    );
    const order = first === 'office' ? [office, stable] : [stable, office];
    // The two sync twice before the bystander and once after it, so what a device works out on
    // receiving can still travel on. The bystander changes nothing itself and must still end with
    // the same client.
    await syncAll(...order, ...order, bystander, ...order);
    for (const device of [office, stable, bystander]) {
      const client = await device.run(({ container }) => container.clients.getById('ana'));
      // Phone and notes are read as one text, because a number may be kept in either. 1133445566
      // is looked for as (11) 3344-5566, and the twin's first number must remain too, though the
      // stable had replaced it.
      const known = `${client?.phone} ${client?.notes}`;
      for (const words of [
        '11987650000',
        '(11) 3344-5566',
        '(11) 91234-5678',
        'Paga no dia 5',
        'Portão verde',
      ])
        expect(known, device.name).toContain(words);
    }
  },
);

it.each([[['office']], [['office', 'stable']]] as const)(
  'leaves one client of two that each entered, with the horses of both, when %j looks at the list',
  async (lookers) => {
    const { a: office, b: stable, syncAll } = await meetThreeDevices();
    const people = { office, stable };
    // Uses the horse's name as its id, so four different names make four animals.
    const bring = (device: Device, clientId: string, ...horses: string[]) =>
      device.run(async ({ records }) => {
        for (const id of horses) await records.animals.change(id, () => anAnimal({ id, clientId }));
      });
    // Each device enters a client under its own name as id, with the same phone, so the ids differ
    // though the person is one.
    for (const [id, device] of Object.entries(people)) {
      await device.run(({ records }) =>
        records.clients.change(id, () => aClient({ id, phone: '1133445566' })),
      );
      await bring(device, id, `first of ${id}`);
    }
    await syncAll(office, stable);
    await bring(office, 'office', 'Lua');
    // Each brings one more horse after the sync, to the client it entered itself. Whichever client
    // is given up, one of these horses belongs to it and hasn't been sent yet.
    await bring(stable, 'stable', 'Sol');
    // With one looker the stable has to learn of the merge. With two, each merges on its own
    // before they sync, and they must not end up keeping different clients or none.
    for (const name of lookers)
      await people[name].run(async ({ container }) =>
        container.clientsUseCases.repairClientDuplicates.execute(await container.clients.list()),
      );
    await syncAll(office, stable);
    for (const device of [office, stable]) {
      const [clients, animals] = (await device.run(async ({ container }) =>
        Promise.all([container.clients.list(), container.animals.list()]),
      )) ?? [[], []];
      expect(clients).toHaveLength(1);
      // Both first horses, Lua and Sol make four. The test leaves open which client stays, but the
      // horses must all belong to that one.
      expect(animals.map(({ clientId }) => clientId)).toEqual(Array(4).fill(clients[0]?.id));
    }
  },
);

// Guards the table above: a kind for which `findUnseenRevision` gives something must have a pair
// in `EDITS` or be named in `told`. Otherwise its name turns up in the list, which is expected to
// be empty.
it('knows each kind that is merged', async () => {
  const { a } = await meetThreeDevices();
  const kinds = await a.run(async ({ container, records }) =>
    Object.keys(records).filter((kind) => container.kindNames.findUnseenRevision(kind)),
  );
  // Several people write into these at once; stories of their own tell of them.
  const told = ['encounters', 'hospitalizations', 'reproductionFichas', 'purchaseDocuments'];
  expect(kinds?.filter((kind) => !(kind in EDITS) && !told.includes(kind))).toEqual([]);
});
