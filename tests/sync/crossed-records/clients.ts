/*
 * Crosses what can happen to a client who was entered twice: edits, new records opened under
 * either entry, merges in both directions, erasure and, for a client without records, deletion. A
 * pair starts with the client and a twin, and related records carry the pair's id so that they can
 * be found again. The check first makes sure that every record still has a living owner. After an
 * erasure it looks for what is left of the person; otherwise it compares copied names and searches
 * the remaining entry for the typed words.
 */
import { createEmptyAppointmentForm } from '@/clinical/model/agenda.ts';
import { createId } from '@/lib/ids.ts';
import { isOneOf, isPlainObject, type PlainObject, readStringField } from '@/lib/values.ts';
import { type ClientForm, clientToForm } from '@/patients/model/client-form.ts';
import { aClient, anAnimal } from '../../support/records.ts';
import {
  addClient,
  BY,
  billVisit,
  type Crossing,
  done,
  findLostWords,
  inTurn,
  openVisit,
  pay,
  type Work,
} from './crossing.ts';

/** Stands in the name and the notes of one client, and in no id: after an erasure nothing may hold it. */
const secretOf = (id: string) => [...id].reverse().join('');

/** The same person, entered twice. */
const twinOf = (id: string) => `twin ${id}`;
const TWINS_NOTE = 'Portão azul';

const EDITS = {
  rename: (id) => ({ name: `Ana Lima ${secretOf(id)}` }),
  phone: () => ({ phone: '(31) 99842-1177' }),
  otherPhone: () => ({ phone: '(31) 99700-2233' }),
  address: () => ({ city: 'Tiradentes', stateCode: 'MG' }),
  notes: (id) => ({ notes: `Paga no dia 5 ${secretOf(id)}` }),
  otherNotes: (id) => ({ notes: `Ligar antes ${secretOf(id)}`, tradeName: 'Haras Sul' }),
} satisfies Record<string, (id: string) => Partial<ClientForm>>;

/**
 * Reads the client as this device knows it and passes it along with the changes, so the edit rests
 * on the state before the other device's work arrived.
 */
const edit =
  (name: keyof typeof EDITS): Work =>
  async ({ container }, id) => {
    const edited = await container.clients.getById(id);
    const changes = EDITS[name](id);
    await done(container.clientsUseCases.saveClient.execute({ ...BY, edited, changes, clients: [] }));
  };

/**
 * Takes functions instead of ids because the id of the pair is known only when the work runs. The
 * source is the entry to be given up, the target the one that stays.
 */
export const merge =
  (nameSource: (id: string) => string, nameTarget: (id: string) => string): Work =>
  ({ container }, id) =>
    done(
      container.clientsUseCases.mergeClients.execute({
        ...{ ...BY, sourceClientId: nameSource(id), targetClientId: nameTarget(id) },
      }),
    );

const itself = (id: string) => id;

/**
 * Each of these creates or changes a record that refers to the client while the other device may
 * be merging, erasing or deleting that client.
 */
const OPENED = {
  animal: ({ records }, id) =>
    records.animals.change(`new animal ${id}`, () => anAnimal({ id: `new animal ${id}`, clientId: id })),
  // Gives the twin's animal to both entries at 50 percent each, so a merge finds the two shares of
  // one animal belonging to the same person.
  share: ({ records }, id) =>
    records.animals.change(`animal ${twinOf(id)}`, (stored = anAnimal()) => ({
      ...stored,
      ownerShares: [twinOf(id), id].map((clientId) => ({ clientId, clientName: '', percent: 50 })),
    })),
  visit: (program, id) => openVisit(program, { id: `new visit ${id}`, clientId: id }),
  bill: (program, id) => billVisit(program, { id: `new bill ${id}`, clientId: id }),
  // The name is copied from the client as this device knows it, so it can be out of date by the
  // time the devices meet.
  async appointment({ container }, id) {
    const { name: clientName = '' } = (await container.clients.getById(id)) ?? {};
    const form = { ...createEmptyAppointmentForm(), clientId: id, clientName };
    const appointment = { id: createId(`appointment ${id}`), opened: form, typed: form };
    await done(container.agendaUseCases.saveAppointment.execute(appointment));
  },
} satisfies Record<string, Work>;

/**
 * mergeAway gives the client up for the twin, takeIn the twin for the client. Crossed with each
 * other they could delete both entries, which findWrong reports first.
 */
const ENDS = {
  mergeAway: merge(itself, twinOf),
  takeIn: merge(twinOf, itself),
  erase: ({ container }, id) =>
    done(container.clientsUseCases.anonymizeClient.execute({ ...BY, clientId: id })),
} satisfies Record<string, Work>;

const remove: Work = ({ container }, id) =>
  done(container.clientsUseCases.clientDeletion.softDeleteClient({ ...BY, clientId: id }));

/**
 * The twin's animal is needed by the work share, and the twin's note shows after a merge whether
 * the twin's own words were kept. Neither the twin's name nor its note holds the client's secret.
 */
const register: Work = async (program, id) => {
  await addClient(program, id, `Ana ${secretOf(id)}`);
  await addClient(program, twinOf(id), 'Ana Souza');
  await program.records.clients.change(twinOf(id), (twin = aClient()) => ({ ...twin, notes: TWINS_NOTE }));
  await program.records.animals.change(`animal ${twinOf(id)}`, () =>
    anAnimal({ id: `animal ${twinOf(id)}`, clientId: twinOf(id) }),
  );
};

/**
 * Runs after register, since all of this refers to the client. The payment needs the result of
 * billVisit, so the bill is written first.
 */
const openRecords: Work = async (program, id) => {
  const name = `Ana ${secretOf(id)}`;
  await program.records.animals.change(`animal ${id}`, () =>
    anAnimal({ id: `animal ${id}`, clientId: id, clientName: name }),
  );
  await openVisit(program, { id: `visit ${id}`, clientId: id });
  await pay(program, await billVisit(program, { id: `bill ${id}`, clientId: id }), 150);
};

/** What names its client by a copy of the name, and is looked for under the client. */
const FOLLOWING = ['clients', 'animals', 'encounters', 'agendaAppointments'];

const findWrong: Crossing['findWrong'] = async ({ container }, { id, office, stable, isAsked, records }) => {
  const found: string[] = [];
  const [client, twin] = [await container.clients.getById(id), await container.clients.getById(twinOf(id))];
  const living = [client, twin].flatMap((each) => (each && !each.deletedAt ? each : []));
  if (living.length === 0) return ['both clients are gone'];
  const ids = living.map((each) => each.id);
  // The records handed in are those that mention the pair's id, those of the twin included. Each
  // must belong to an entry that still lives: if the office opens an animal while the stable
  // deletes the client, the animal may not be left with a deleted owner.
  for (const [name, record] of Object.entries(records)) {
    // Whoever has nothing but appointments may be deleted.
    if (stable === 'remove' && name.startsWith('agendaAppointments')) continue;
    // Deleted records need no owner. A record with shares is checked for each of its owners, so
    // one forgotten share is enough for a finding.
    for (const owner of record['deletedAt'] ? [] : listOwners(record))
      if (!ids.includes(owner)) found.push(`${name} belongs to nobody`);
  }

  const did = [office, stable];
  if (did.includes('erase')) {
    const waiting = [...(await container.outbox.listAll()), ...(await container.syncConflictStore.list())];
    const copies = waiting.map((copy) => [`${copy.aggregateType} waiting`, copy] as const);
    for (const [name, copy] of [...Object.entries(records), ...copies])
      if (isOneOf(FOLLOWING, name.split(' ')[0]) && JSON.stringify(copy).toLowerCase().includes(secretOf(id)))
        found.push(`${name} names the erased client`);
    if (client?.phone) found.push('the phone number is back');
    // An erased client has no typed words to look for, so pairs with an erasure end here, even if
    // the other work was an edit or a merge.
    return found;
  }
  // Visits and bills hold a copy of the name, which must follow a rename or a merge made on the
  // other device.
  for (const [name, { clientId, clientName }] of Object.entries(records))
    for (const owner of living)
      if (/^(encounters|charges) /.test(name) && clientId === owner.id && clientName !== owner.name)
        found.push(`${name} has another name than its client`);
  // The entry in which the words must be found: the client itself, or the twin once the client is
  // deleted. With phone in the office and mergeAway in the stable, the twin must then show (31)
  // 99842-1177.
  const stands = client?.deletedAt ? twin : client;
  const isMerged = did.includes('mergeAway') || did.includes('takeIn');
  // Works that type nothing into the client's form, such as visit or takeIn, give an empty edit.
  const edits = did.map((work): Partial<ClientForm> => EDITS[work as keyof typeof EDITS]?.(id) ?? {});
  // Of a client entered twice, the name of the entry that stays holds.
  const kept = stands === client ? edits : edits.map(({ name: _name, ...others }) => others);
  // A merge must keep the twin's note too, whichever entry stays, so it is looked for like a third
  // person's edit.
  const words = isMerged ? [...kept, { notes: TWINS_NOTE }] : kept;
  return [...found, ...findLostWords(clientToForm(stands), words, isAsked)];
};

/**
 * Lists the record's own clientId and those of its shares, without removing duplicates: the animal
 * changed by share gives the twin, the twin again and the client. Records that name no client give
 * an empty list and pass.
 */
function listOwners(record: PlainObject): string[] {
  const shares = record['ownerShares'];
  const owners = [record, ...(Array.isArray(shares) ? shares.filter(isPlainObject) : [])];
  return owners.map((owner) => readStringField(owner, 'clientId')).filter(Boolean);
}

const works = {
  ...Object.fromEntries(Object.keys(EDITS).map((name) => [name, edit(name as keyof typeof EDITS)])),
  ...OPENED,
  ...ENDS,
};

/** Of two entries of one person, one has an animal, visits, a bill and a credit. */
export const CLIENTS: Crossing = { begin: inTurn(register, openRecords), works, findWrong };

/** Nothing belongs to the client yet, so that anybody may delete it. */
export const NEW_CLIENTS: Crossing = { begin: register, works: { ...works, remove }, findWrong };
