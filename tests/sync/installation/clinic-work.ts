/*
 * Builds the work that simulated people do on one device, a table with one Work for each kind of
 * record. A save with a null id asks for a new record, where the kind allows that, and otherwise
 * for a change to a stored one. The savers here read the state before, go through the container's
 * use cases and hand both states to `editOf`; null tells the caller that there is no edit to
 * expect. Kinds that need more code of their own, and the plain ones, come from the sibling
 * modules.
 */
import { buildAgendaAppointment, createEmptyAppointmentForm } from '@/clinical/model/agenda.ts';
import { createId } from '@/lib/ids.ts';
import { blobToDataUrl } from '@/platform/images.ts';
import type { RecordWriters } from '@/store/types.ts';
import type { ClinicContainer } from '../../support/clinic-container.ts';
import { aCharge, aClient, anEncounterItem, aPayment } from '../../support/records.ts';
import { workOnCovers, workOnStays } from './clinical-work.ts';
import { createNamedFile } from './named-file.ts';
import { workOnSimpleRecords } from './simple-records.ts';
import { editOf, type Work } from './work.ts';
import { workOnStock } from './work-on-stock.ts';
import { workOnVisits } from './work-on-visits.ts';
import { workOnEncounters, workOnProducts } from './work-with-files.ts';
import { workOnNotes } from './written-records.ts';

const EDITOR = { userPermissions: ['clientes.record.edit', 'animais.record.edit'] };

/** The client whom most records name. */
export const ANA = 'client_ana';

/** Whoever adds a kind of record has people work on it here. */
type RecordKind = Exclude<keyof RecordWriters, 'reproductionFichas' | 'purchaseDocuments'>;

/** What the people of a clinic do with its records, through the use cases that the screens call. */
export function createClinicWork(container: ClinicContainer) {
  const { encounterItems, charges, payments } = container;
  const records = container.foundation.createRecordWriters();
  /** Nobody works for a client whom the device doesn't know yet. */
  const forAna = (work: Work): Work => ({
    ...work,
    // The client is looked up at each save, not once when the table is built, so this work begins
    // as soon as the client has reached the device. Listing and deleting pass through without the
    // lookup.
    save: async (...given) => ((await container.clients.getById(ANA)) ? work.save(...given) : null),
  });
  // `satisfies` makes the compiler demand an entry for each `RecordKind` and still keeps the exact
  // keys for `WorkName`. The two writers left out of `RecordKind` are served under the names
  // `reproducaoFichas` and `xmlImports`. The simple kinds are spread last, so one of them would
  // replace an entry of the same name above.
  return {
    clients: workOnClients(container),
    animals: forAna(workOnAnimals(container)),
    agendaAppointments: workOnAgenda(container),
    company: workOnCompany(container),
    users: workOnUsers(container),
    encounters: forAna(workOnEncounters(records.encounters, container.encounters)),
    visits: workOnVisits(container),
    encounterItems: workOnNotes(records.encounterItems, encounterItems, anEncounterItem),
    products: workOnProducts(records.products, container.products),
    stock: workOnStock(records, container),
    charges: forAna(workOnNotes(records.charges, charges, aCharge)),
    payments: workOnNotes(records.payments, payments, aPayment, { isFinal: true }),
    legalAcceptances: workOnLegalAcceptances(container),
    hospitalizations: workOnStays(container),
    covers: workOnCovers(container),
    ...workOnSimpleRecords(container, records),
  } satisfies Record<string, Work> & Record<RecordKind, Work>;
}

export type ClinicWork = ReturnType<typeof createClinicWork>;
export type WorkName = keyof ClinicWork;

function workOnClients({ clients, clientsUseCases }: ClinicContainer): Work {
  const { persistClient, clientDeletion } = clientsUseCases;
  return {
    listIds: async () => (await clients.list()).map(({ id }) => id),
    async save(id, text) {
      const before = id === null ? undefined : await clients.getById(id);
      // A stored client keeps its name and gets only new notes. An id that the device doesn't
      // hold, such as `ANA` at the beginning, is used for the new client; a null id leaves the
      // choice to `aClient`.
      const client = {
        ...(before ?? aClient({ ...(id && { id }), name: text })),
        notes: text,
        updatedAt: now(),
      };
      const saved = await persistClient.execute({ client, ...EDITOR });
      return saved.success ? editOf(before, saved.client) : null;
    },
    // Works as a switch: a client that carries `deletedAt` is brought back, another one is deleted
    // softly. Two successful calls in a row therefore leave the client undeleted again.
    async delete(id) {
      const before = await clients.getById(id);
      const deletion = before?.deletedAt
        ? clientDeletion.undoClientDeletion({ clientId: id, ...EDITOR })
        : clientDeletion.softDeleteClient({ clientId: id, ...EDITOR });
      // The client is read again only after the deletion has succeeded; a refusal makes this
      // false, and the result null.
      const after = (await deletion).success && (await clients.getById(id));
      return after ? editOf(before, after) : null;
    },
  };
}

function workOnAnimals({ animals, animalsUseCases }: ClinicContainer): Work {
  return {
    listIds: async () => (await animals.list()).map(({ id }) => id),
    async save(id, text, variety) {
      const before = id === null ? undefined : await animals.getById(id);
      // One number decides about the photo: 0.2 brings a new one, 0.35 removes it, and 0.4 or more
      // keeps it.
      const hasNewPhoto = variety < 0.3;
      const photo = hasNewPhoto ? createNamedFile(text, 'image/jpeg') : variety < 0.4 ? 'removed' : 'kept';
      const changes = { notes: text, photo, ...(!before && { name: 'Estrela', clientId: ANA }) } as const;
      const result = await animalsUseCases.saveAnimal.execute({
        id: before?.id,
        changes,
        clients: [],
        ...EDITOR,
      });
      // Unlike a refused client, a refused animal ends the run with the message of the use case.
      if (!result.success) throw new Error(result.message);
      const saved = result.animal;
      // Names the earlier photo when it was exchanged or removed. It stays undefined if the photo
      // was kept or there was none before.
      const replacedFile = photo === 'kept' ? undefined : before?.photo?.fileName;
      return { ...editOf(before, saved), replacedFile };
    },
  };
}

function workOnAgenda({ agenda }: ClinicContainer): Work {
  // No appointment has the id null, so a request for a new one finds nothing and `save` falls back
  // to the one it builds.
  const find = async (id: string | null) =>
    (await agenda.loadAgendaAppointments()).find((appointment) => appointment.id === id);
  return {
    listIds: async () => (await agenda.loadAgendaAppointments()).map(({ id }) => id),
    async save(id, text) {
      const before = await find(id);
      const created = buildAgendaAppointment(createEmptyAppointmentForm(), null, createId('appointment'));
      const appointment = { ...(before ?? created), title: text, notes: text, updatedAt: now() };
      // The change ignores what it is handed and puts in the appointment prepared above, the same
      // one that is reported.
      await agenda.changeAgendaAppointment(appointment.id, () => appointment);
      return editOf(before, appointment);
    },
    async delete(id) {
      const before = await find(id);
      await agenda.deleteAgendaAppointment(id);
      // The state after a deletion isn't read back: it is the earlier appointment with the present
      // time. An unknown id gives null, though the deletion was still requested.
      return before ? editOf(before, { ...before, updatedAt: now() }) : null;
    },
  };
}

function workOnCompany({ companyProfile }: ClinicContainer): Work {
  return {
    listIds: async () => ['company_profile'],
    async save(_id, text, variety) {
      const before = await companyProfile.reloadCompanyProfile();
      const profile = { ...before, notes: text, updatedAt: now() };
      // At 0.04 the logo is taken away, at 0.2 a new one is made, and from 0.3 on the profile
      // keeps what it has.
      if (variety < 0.3) profile.logoA = variety < 0.05 ? null : await createLogo(text);
      const saved = await companyProfile.saveCompanyProfile(profile);
      return { ...editOf(before, saved), replacedFile: before.logoA?.fileName };
    },
  };
}

async function createLogo(text: string) {
  const file = createNamedFile(text, 'image/png');
  const { name: fileName, type: mimeType, size } = file;
  return { fileName, mimeType, size, content: await blobToDataUrl(file), updatedAt: now() };
}

function workOnUsers({ users, userAccounts }: ClinicContainer): Work {
  const find = async (id: string | null) => {
    const user = id === null ? undefined : await users.getById(id);
    // An account has its text in the full name, so that is copied to `notes`, where the other
    // kinds in this module carry theirs.
    return user && { ...user, notes: user.fullName };
  };
  return {
    listIds: async () => (await users.list()).map(({ id }) => id),
    async save(id, text) {
      const before = await find(id);
      // Accounts are only changed here, never created: a null or unknown id ends without an edit.
      if (!before) return null;
      const { login, role: legacyRole, isActive, mustChangePassword } = before;
      const change = { userId: before.id, fullName: text, login, legacyRole, isActive, mustChangePassword };
      const outcome = await userAccounts.updateManagedUser(change);
      const after = await find(id);
      return outcome.ok && after ? editOf(before, after) : null;
    },
  };
}

function workOnLegalAcceptances({ legalAcceptances }: ClinicContainer): Work {
  return {
    // With no ids to offer, nothing stored is picked for a change, and each save records a further
    // acceptance.
    listIds: async () => [],
    async save(_id, text) {
      await legalAcceptances.recordLegalAcceptance({ acceptedByEmail: text, userAgent: null });
      // Relies on the list ending with the acceptance just recorded. The text travels as the
      // e-mail address, and `readRecords` takes it from there as the notes.
      const acceptance = (await legalAcceptances.loadLegalAcceptances()).at(-1);
      return acceptance
        ? editOf(null, { ...acceptance, notes: text, updatedAt: acceptance.acceptedAt })
        : null;
    },
  };
}

/**
 * `Date` is the device's own here. Each reading moves the shared clock on by 1 ms and adds the
 * device's error, so two calls in a row give different stamps.
 */
function now(): string {
  return new Date().toISOString();
}
