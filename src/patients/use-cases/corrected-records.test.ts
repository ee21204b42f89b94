/*
 * Lives each story in a clinic of its own and compares what can be read there at the end with a
 * clinic where nothing was mistaken. openOffice gives the stories a few steps, such as saving,
 * merging and a whole round of work, each made of the app's real use cases. read then gathers the
 * client, animals, credits, papers and reminders with the ids left out, as they needn't agree
 * between clinics. done stops a story at the first refusal.
 */
import { stubNativeShell } from '@tests/support/native-shell.ts';
import { anEncounterItem, aUserWho } from '@tests/support/records.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it, vi } from 'vitest';
import { appointmentToForm, createEmptyAppointmentForm } from '@/clinical/model/agenda.ts';
import { createEmptyVaccineForm } from '@/clinical/model/vaccine.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { buildAnimalSelection } from '@/encounters/workspace/model/animal-selection.ts';
import { type EncounterForm, encounterToForm } from '@/encounters/workspace/model/encounter-form.ts';
import { buildFinalizePlan, createFinalizeForm } from '@/encounters/workspace/model/finalize-plan.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import { todayLocalDate } from '@/lib/dates.ts';
import type { Refusal } from '@/lib/refusal.ts';
import { pickFields } from '@/lib/values.ts';
import { listDueBoosters } from '@/reports/model/due-boosters.ts';
import {
  buildAppointmentReminderMessage,
  buildChargeReminderMessage,
  buildVaccineReminderMessage,
} from '@/reports/model/reminders.ts';
import { type AnimalForm, animalToForm } from '../model/animal-form.ts';
import { clientDisplayName } from '../model/client.ts';
import { type ClientForm, clientToForm } from '../model/client-form.ts';

/*
 * People enter a client or an animal wrongly, work with them, and notice it later. From then on lists, papers, reminders and
 * balances have to be what they are where both were entered rightly at once.
 */

const ANA = {
  ...{ name: 'Ana Souza', document: '529.982.247-25', phone: '(35) 99843-1122', whatsapp: true },
  ...{ street: 'Rua A', city: 'Itu' },
} satisfies Partial<ClientForm>;
/**
 * Not part of what read gives: his client record stays in the story about his horse, where the
 * other side of the comparison has none.
 */
const BETO = { name: 'Beto Reis', phone: '(35) 98888-1122' } satisfies Partial<ClientForm>;
const LUA = {
  ...{ name: 'Lua', species: 'Equino', sex: 'femea', birthDate: '10/10/2018', weightKg: '450,5' },
  ...{ breed: 'Crioulo', microchip: '981' },
} satisfies Partial<AnimalForm>;

type Office = Awaited<ReturnType<typeof openOffice>>;
type Story = (office: Office) => Promise<unknown>;

const enteredRightly: Story = async (office) => {
  const ana = await office.saveClient(ANA);
  await office.work(ana, await office.saveAnimal({ ...LUA, clientId: ana }));
};

/**
 * Each road has to pass through work once, so that the appointment, vaccine, visits and payment
 * match those of the story entered rightly.
 */
const ROADS: Record<string, Story> = {
  'a mistyped client': async (office) => {
    // Spread after ANA, these win over her right values. The later save of ANA under the same id
    // puts all of them right in one edit.
    const mistakes = { name: 'Ana Sousa', phone: '(35) 99843-1121', document: '111.444.777-35' };
    const ana = await office.saveClient({ ...ANA, ...mistakes });
    await office.work(ana, await office.saveAnimal({ ...LUA, clientId: ana }));
    await office.saveClient(ANA, ana);
  },
  'a mistyped animal': async (office) => {
    // The correction raises the weight from 45.05 to 450,5 and changes species and sex, all after
    // the animal was vaccinated and billed for.
    const mistakes = { name: 'Lia', species: 'Canino', sex: 'macho', weightKg: '45.05' } as const;
    const ana = await office.saveClient(ANA);
    const lua = await office.saveAnimal({ ...LUA, ...mistakes, clientId: ana });
    await office.work(ana, lua);
    await office.saveAnimal(LUA, lua);
  },
  'a client entered twice': async (office) => {
    // The wrong entry comes first and gets all the work; the right one is still without any when
    // the two are merged into it.
    const double = await office.saveClient({ ...ANA, name: 'Ana S. Souza' });
    await office.work(double, await office.saveAnimal({ ...LUA, clientId: double }));
    await office.merge(double, await office.saveClient(ANA));
  },
  'a client merged while a visit was open for them': async (office) => {
    const double = await office.saveClient({ ...ANA, name: 'Ana S. Souza' });
    const lua = await office.saveAnimal({ ...LUA, clientId: double });
    // The merge runs after the second visit's form was filled in and before it is saved, so the
    // form still holds the id of the client that was merged away.
    await office.work(double, lua, async () => office.merge(double, await office.saveClient(ANA)));
  },
  'names corrected while a visit was open for them': async (office) => {
    const ana = await office.saveClient({ ...ANA, name: 'Ana Sousa' });
    const lua = await office.saveAnimal({ ...LUA, clientId: ana, name: 'Lia' });
    // Here the ids stay valid, but the open form keeps the names as they were when the visit was
    // begun.
    await office.work(ana, lua, async () => {
      await office.saveClient(ANA, ana);
      await office.saveAnimal(LUA, lua);
    });
  },
  'another client’s horse': async (office) => {
    const ana = await office.saveClient(ANA);
    const beto = await office.saveClient(BETO);
    const lua = await office.saveAnimal({ ...LUA, clientId: beto });
    const visits = await office.work(beto, lua);
    // Changes the owner and nothing else. The appointment and the two visits were made for Beto
    // and are handed over by passOn.
    await office.saveAnimal({ clientId: ana }, lua);
    await office.passOn(ana, visits);
  },
};

it.each(Object.entries(ROADS))('corrects %s everywhere', async (_name, story) => {
  const tell = async (lived: Story) => {
    const office = await openOffice();
    await lived(office);
    return office.read();
  };
  const corrected = await tell(story);
  expect(corrected).toEqual(await tell(enteredRightly));
});

const user = { ...aUserWho(...PERMISSION_CATALOG.map(({ code }) => code)), crmv: 'CRMV-MG 1234' };
const { permissionSnapshot: userPermissions } = user;
const by = { actor: user, userPermissions };

async function openOffice() {
  stubStringStorage();
  const shell = stubNativeShell();
  const clinic = await openTestClinic();
  const { clientsUseCases, animalsUseCases, encountersUseCases, encounterWorkspace } = clinic;

  const findClient = async (id: string) => (await clinic.clients.getById(id)) ?? expect.fail();
  const findAnimal = async (id: string) => (await clinic.animals.getById(id)) ?? expect.fail();

  /** As the visit's form does it: another client's animals go. */
  const choose = async (form: EncounterForm, clientId: string, animalId: string) => {
    const clientName = clientDisplayName(await findClient(clientId));
    const chosen = { ...form, clientId, clientName, animalIds: [], animalNames: [] };
    return { ...chosen, ...buildAnimalSelection(chosen, await clinic.animals.list(), [animalId]) };
  };

  const saveVisit = async (encounterId: string, opened: EncounterForm, typed: EncounterForm) => {
    const rights = { ...by, actorRoleCodes: [], hasFreshReauth: false, vaccinatedBy: user };
    const edited = { opened, typed };
    done(await encounterWorkspace.saveEncounter.execute({ ...rights, encounterId, edited, kmRate: 0 }));
  };

  // Bills a total of 100 each time, together with what was paid before: a visit that passOn
  // reopens may have its payment already. The due date of 12 March has passed on the day that read
  // sets, so an unpaid bill shows up among the overdue charges.
  const bill = async (encounterId: string) => {
    const total = 100;
    const reviewed = { total, ...(await encountersUseCases.loadAlreadyPaid.execute(encounterId, total)) };
    const form = { ...createFinalizeForm(), firstDueAt: '2026-03-12' };
    const plan = buildFinalizePlan(form, reviewed, [], new Date().toISOString());
    const terms = { encounterId, reviewed, plan, form, kmRate: 0 };
    done(await encounterWorkspace.finalizeVisit.execute({ ...by, ...terms }));
  };

  // The order matters: the form is filled in, then meanwhile changes the clinic, and only then are
  // the item and the form saved. Run earlier or later, meanwhile would no longer meet an open form
  // with older names.
  const visit = async (clientId: string, animalId: string, meanwhile?: () => Promise<unknown>) => {
    const draft = await encountersUseCases.createEncounter.execute({
      userId: user.id,
      intent: 'in_progress',
    });
    const opened = encounterToForm(draft);
    const typed = await choose(opened, clientId, animalId);
    await meanwhile?.();
    const item = anEncounterItem({ encounterId: draft.id, animalId });
    done(await encountersUseCases.mutateEncounterItem.addItem({ item }));
    await saveVisit(draft.id, opened, typed);
    await bill(draft.id);
    return draft.id;
  };

  // Pays 130 for a bill of 100, so 30 is left over and is to become a credit, whose amount read
  // compares.
  const overpay = async (encounterId: string) => {
    const [charge = expect.fail()] = await clinic.charges.listByEncounter(encounterId);
    const payment = { amount: 130, method: 'pix', receivedAt: '2026-03-10', notes: '' } as const;
    const paid = { ...payment, chargeId: charge.id, overpaymentAction: 'create_credit', user } as const;
    done(await clinic.financeiroUseCases.registerChargePayment.execute(paid));
  };

  // Reduces the last printed page to its visible texts: styles and scripts go, the rest is cut at
  // the tags, and blank pieces are dropped. Ids or addresses inside tags therefore don't count.
  const readPaper = () =>
    (shell.printed.at(-1)?.html ?? '')
      .replace(/<(script|style)[\s\S]*?<\/\1>/g, '')
      .split(/<[^>]+>/)
      // Which part was received at once is told by how it was billed last.
      .map((text) => text.trim().replace(/^Recebido (no ato|depois)$/, 'Recebido'))
      .filter(Boolean);

  // Gives the visit's own paper and then one receipt for each of its charges. readPaper sees only
  // the last print, so it has to follow each one directly.
  const readPapers = async (encounter: Encounter) => {
    const items = await clinic.encounterItems.listByEncounter(encounter.id);
    await clinic.encounterPrinting.orchestrateEncounterPrint({ encounter, items });
    const papers = [readPaper()];
    for (const { id: chargeId } of await clinic.charges.listByEncounter(encounter.id)) {
      await clinic.financeiroUseCases.receipts.print({ chargeId, issuer: user, printWindow: null });
      papers.push(readPaper());
    }
    return papers;
  };

  return {
    async saveClient(changes: Partial<ClientForm>, id?: string) {
      const edited = id ? await findClient(id) : undefined;
      const input = { edited, changes, clients: await clinic.clients.list(), userPermissions };
      const { record } = done(await clientsUseCases.saveClient.execute(input));
      // Saving a client may leave the new name to be carried to encounters and bills later.
      // Waiting for it here keeps the next step from running ahead of it.
      await clientsUseCases.clientRenames.finishInterrupted();
      return record.id;
    },
    async saveAnimal(changes: Partial<AnimalForm>, id?: string) {
      const input = { id, changes, clients: await clinic.clients.list(), userPermissions };
      return done(await animalsUseCases.saveAnimal.execute(input)).animal.id;
    },
    async merge(sourceClientId: string, targetClientId: string) {
      done(await clientsUseCases.mergeClients.execute({ sourceClientId, targetClientId, userPermissions }));
    },
    /** `meanwhile` happens while the last visit isn't saved yet. Gives the visits. */
    async work(clientId: string, animalId: string, meanwhile?: () => Promise<unknown>) {
      // The names are copied from the records as they are now, mistakes included, so the
      // appointment and the vaccine carry what has to be corrected.
      const { name: clientName } = await findClient(clientId);
      const { name: animalName } = await findAnimal(animalId);
      const opened = { ...createEmptyAppointmentForm(), startDate: '2026-03-20' };
      const typed = { ...opened, clientId, clientName, animalIds: [animalId], animalNames: [animalName] };
      done(await clinic.agendaUseCases.saveAppointment.execute({ opened, typed }));
      const vaccine = { animalId, animalName, vaccineName: 'Raiva', nextBoosterAt: '2026-03-25' };
      const form = { ...createEmptyVaccineForm(), ...vaccine };
      done(
        await clinic.vacinasUseCases.saveVaccineRecord.execute({ form, changes: form, currentUser: user }),
      );
      const paid = await visit(clientId, animalId);
      await overpay(paid);
      // The second visit is never paid, which gives read a bill to remind of.
      return [paid, await visit(clientId, animalId, meanwhile)];
    },
    async passOn(clientId: string, visits: readonly string[]) {
      const [booked = expect.fail()] = await clinic.agenda.loadAgendaAppointments();
      const opened = appointmentToForm(booked);
      const typed = { ...opened, clientId, clientName: (await findClient(clientId)).name };
      done(await clinic.agendaUseCases.saveAppointment.execute({ id: booked.id, opened, typed }));
      for (const encounterId of visits) {
        const reopening = { ...by, encounterId, target: 'in_progress', reason: 'Outro dono' } as const;
        const { encounter } = done(await encountersUseCases.transitionEncounterStatus.execute(reopening));
        // Built after the reopening, so the form starts from the encounter as it now stands; its
        // first animal is chosen again under the new client.
        const form = encounterToForm(encounter);
        await saveVisit(encounterId, form, await choose(form, clientId, encounter.animalIds[0] ?? ''));
        await bill(encounterId);
      }
    },
    async read() {
      // Puts the day between the due date of 12 March and the appointment on the 20th and booster
      // on the 25th, so each kind of reminder has something to show.
      vi.setSystemTime('2026-03-18T13:00:00.000Z');
      const animals = await clinic.animals.list();
      // Found by her right name, since a story may have more clients; a name left uncorrected
      // fails here.
      const ana = (await clinic.clients.list()).find(({ name }) => name === ANA.name) ?? expect.fail();
      const day = await clinic.dashboardReader.readDay();
      const boosters = listDueBoosters(await clinic.vaccineRecords.list(), animals, todayLocalDate());
      const visits = await clinic.encounters.list();
      const papers = [];
      for (const encounter of visits) papers.push(...(await readPapers(encounter)));
      // Ids can't be compared between two clinics, so the animal's is blanked and its client's
      // becomes a yes or no: does it belong to Ana?
      return {
        client: pickFields(clientToForm(ana), ['document', 'phone', 'type', 'street', 'city']),
        animals: animals.map((animal) => ({
          ...animalToForm(animal),
          ...{ id: '', clientId: animal.clientId === ana.id, searchText: animal.normalizedSearch },
        })),
        credits: (await clinic.clientCredits.listByClient(ana.id)).map((credit) => credit.availableAmount),
        papers,
        reminders: [
          ...day.overdueCharges.map(buildChargeReminderMessage),
          ...day.upcomingAppointments.map((each) => buildAppointmentReminderMessage(each, day.animals)),
          ...boosters.map((booster) => buildVaccineReminderMessage(booster, ana.name)),
        ],
      };
    },
  };
}

function done<Success extends { success: true }>(answer: Success | Refusal): Success {
  // A refusal comes back as a value and would pass unnoticed, with the story failing much later
  // for no visible reason.
  if (!answer.success) throw new Error(JSON.stringify(answer));
  return answer;
}
