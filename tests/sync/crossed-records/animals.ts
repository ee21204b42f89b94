/*
 * Crosses what can happen to one animal: edits of its form, a change of owner, its death, a visit,
 * and the merging or erasing of its former owner. A pair starts with three clients and an animal
 * that belongs to the first of them. Afterwards the animal is read back together with its owner;
 * ownership and death are judged by rules of their own, the other edits by findLostWords.
 */
import { isOneOf } from '@/lib/values.ts';
import { type AnimalForm, animalToForm } from '@/patients/model/animal-form.ts';
import { anAnimal } from '../../support/records.ts';
import { addClient, BY, type Crossing, done, findLostWords, openVisit, type Work } from './crossing.ts';

/** The former owner, the buyer, and who has all of the former owner's since they were found to be one person. */
const seller = (id: string) => `seller ${id}`;
const buyer = (id: string) => `buyer ${id}`;
const heir = (id: string) => `heir ${id}`;

const EDITS = {
  rename: () => ({ name: 'Aurora' }),
  chip: () => ({ microchip: '985112003456789' }),
  weigh: () => ({ weightKg: '430' }),
  note: () => ({ notes: 'Alergia a penicilina' }),
  otherNote: () => ({ notes: 'Morde', coat: 'Tordilho' }),
  sell: (id) => ({ clientId: buyer(id) }),
  share: (id) => ({
    ownerShares: [seller(id), buyer(id)].map((clientId) => ({ clientId, percent: '50' })),
  }),
} satisfies Record<string, (id: string) => Partial<AnimalForm>>;

/**
 * Hands over only the changed fields, with the clients this device knows. A sale names the buyer
 * by id alone, yet findWrong expects the animal to carry the buyer's name as well.
 */
const edit =
  (name: keyof typeof EDITS): Work =>
  async ({ container }, id) => {
    const clients = await container.clients.list();
    const changes = EDITS[name](id);
    await done(container.animalsUseCases.saveAnimal.execute({ ...BY, id, changes, clients }));
  };

const OF_OWNERS = ['sell', 'share'];

export const ANIMALS: Crossing = {
  async begin(program, id) {
    for (const name of [seller, buyer, heir]) await addClient(program, name(id), name(id));
    await program.records.animals.change(id, () =>
      anAnimal({ id, clientId: seller(id), clientName: seller(id) }),
    );
  },
  works: {
    ...Object.fromEntries(Object.keys(EDITS).map((name) => [name, edit(name as keyof typeof EDITS)])),
    die: ({ container }, animalId) =>
      done(container.animalsUseCases.changeAnimalStatus.execute({ ...BY, animalId, status: 'obito' })),
    // The visit is opened for the seller, even in pairs where the other device sells the animal or
    // merges its owner away.
    treat: (program, id) => openVisit(program, { id: `visit ${id}`, clientId: seller(id), animalIds: [id] }),
    mergeOwner: ({ container }, id) =>
      done(
        container.clientsUseCases.mergeClients.execute({
          ...{ ...BY, sourceClientId: seller(id), targetClientId: heir(id) },
        }),
      ),
    eraseOwner: ({ container }, id) =>
      done(container.clientsUseCases.anonymizeClient.execute({ ...BY, clientId: seller(id) })),
  },
  async findWrong({ container }, { id, office, stable, isAsked }) {
    const found: string[] = [];
    const did = [office, stable];
    const animal = await container.animals.getById(id);
    if (!animal) return ['the animal is gone'];
    const owner = await container.clients.getById(animal.clientId);
    if (!owner || owner.deletedAt) found.push('the animal belongs to nobody');
    // The animal holds a copy of its owner's name, which must match the name the owner has now,
    // also after a merge or an erasure.
    if (owner?.name !== animal.clientName) found.push(`${animal.clientName} is not the owner's name`);
    // Of two who say whose it is, the later one holds.
    const isShared = stable === 'share' || (office === 'share' && stable !== 'sell');
    // With share in the office and sell in the stable, isShared is false: the shares must be gone
    // and the animal must be the buyer's. The other way round the shares must stand, and the check
    // of the sale below is passed over.
    if (isShared !== Boolean(animal.ownerShares)) found.push(`it is ${isShared ? 'not ' : ''}shared`);
    if (did.includes('sell') && !isShared && animal.clientId !== buyer(id))
      found.push(`sold, it belongs to ${animal.clientId}`);
    if (did.includes('die') && animal.status !== 'obito') found.push('it lives');

    // Keeps the order office, stable. Changes of owner are left out because they were judged
    // above, and a work without an entry in EDITS, such as die, adds no words.
    const edits = did.map((work) =>
      isOneOf(OF_OWNERS, work) ? {} : (EDITS[work as keyof typeof EDITS]?.(id) ?? {}),
    );
    return [...found, ...findLostWords(animalToForm(animal), edits, isAsked)];
  },
};
