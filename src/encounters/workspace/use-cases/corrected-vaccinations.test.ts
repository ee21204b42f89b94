/*
 * Checks that a corrected vaccination visit ends up the same as one entered rightly from the
 * start. Each case plays a mistake and its correction in one test clinic, the right entry in a
 * fresh one, and compares certificates, shelf stock and charges. `openVisits` drives the real use
 * cases through enter, close, reopen and cancel, and keeps the id of the present visit between
 * them. A second test covers a horse exchanged in the form before saving.
 */
import { aClient, anAnimal, aProduct, aUserWho } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it } from 'vitest';
import { normalizeProductBatch } from '@/catalog/model/batches.ts';
import { vaccineFormFromRecord } from '@/clinical/model/vaccine.ts';
import { withBoosterStatuses } from '@/clinical/model/vaccine-list.ts';
import { computeVisitTotals } from '@/encounters/domain/model/visit-totals.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import { pickFields } from '@/lib/values.ts';
import { buildAnimalSelection } from '../model/animal-selection.ts';
import { listProductOptions } from '../model/catalog-options.ts';
import { encounterToForm } from '../model/encounter-form.ts';
import { applyItemForm, buildEncounterItem, createItemForm } from '../model/item-form.ts';
import { findBoosterError } from '../model/vaccinations.ts';

/** As it was typed. */
interface TypedVisit {
  /**
   * The order is kept when the selection is built.
   */
  animalIds: readonly string[];
  encounterDate: string;
  /** The quantities by vaccine and horse, or by vaccine alone where all of them got it. */
  doses: Readonly<Record<string, string>>;
  /** The next dates by vaccine. */
  boosters: Readonly<Record<string, string>>;
}

/**
 * Influenza goes to one horse, while `raiva` names none and so covers both: 4 for two horses, 2
 * each. The mistakes below keep to that, with 6 for three horses and 2 for one.
 */
const RIGHT: TypedVisit = {
  animalIds: ['lua', 'sol'],
  encounterDate: '2026-03-10T08:00',
  doses: { 'influenza lua': '1', raiva: '4' },
  boosters: { influenza: '2026-04-07', raiva: '2027-03-10' },
};

/**
 * A mistake replaces whole fields of `RIGHT`, not single keys within them, which is why `raiva` is
 * repeated in the doses and boosters. Ten doses are more than lot A1 holds, so this case cannot be
 * served from that lot alone.
 */
const MISTAKES: Readonly<Record<string, Partial<TypedVisit>>> = {
  'the other horse': { doses: { 'influenza sol': '1', raiva: '4' } },
  'a horse that stayed at home': { animalIds: ['mel', 'sol'], doses: { 'influenza mel': '1', raiva: '4' } },
  'a horse too many': { animalIds: ['lua', 'sol', 'mel'], doses: { 'influenza lua': '1', raiva: '6' } },
  'a horse too few': { animalIds: ['lua'], doses: { 'influenza lua': '1', raiva: '2' } },
  'the other vaccine': { doses: { 'raiva lua': '2', raiva: '4' } },
  'a vaccine too many': { doses: { 'influenza lua': '1', 'influenza sol': '1', raiva: '4' } },
  'one horse for all': { doses: { influenza: '2', raiva: '4' } },
  'ten doses': { doses: { 'influenza lua': '10', raiva: '4' } },
  'last year': { encounterDate: '2025-03-10T08:00' },
  'a late next date': { boosters: { influenza: '2027-04-07', raiva: '2027-03-10' } },
};

const ROADS = ['corrects it', 'reopens the visit', 'enters it anew'] as const;

// Ten mistakes on three roads give 30 cases. The title takes the first two entries of each tuple;
// the mistake itself comes last so that it stays out of it. `MISTAKES` and `ROADS` must stand
// above this call, as it reads them while the module loads.
it.each(
  Object.entries(MISTAKES).flatMap(([name, mistake]) => ROADS.map((road) => [name, road, mistake] as const)),
)(
  'certifies, reminds, counts and bills as if entered rightly, whoever typed %s and %s',
  async (_name, road, mistake) => {
    const mistaken = await openVisits();
    await mistaken.enter({ ...RIGHT, ...mistake });
    if (road === 'reopens the visit') {
      await mistaken.close();
      await mistaken.reopen();
    }
    // Cancelling forgets the visit, so the entry that follows opens a new one. On the other two
    // roads it goes over the same visit.
    if (road === 'enters it anew') await mistaken.cancel();
    await mistaken.enter(RIGHT);
    await mistaken.close();
    // Must be read before the next clinic opens, as the helper would no longer reach this one
    // afterwards.
    const corrected = await mistaken.read();

    // Only one clinic is open at a time.
    const right = await openVisits();
    await right.enter(RIGHT);
    await right.close();
    expect(corrected).toEqual(await right.read());
  },
);

it('vaccinates the horse that took the place of another one before its visit was saved', async () => {
  const corrected = await openVisits();
  // The dose is billed to `mel`, and the form first selects `mel` and `sol`, then `lua` and `sol`,
  // all before one save. The dose has to follow to `lua` for the comparison to hold. Neither visit
  // is closed here.
  await corrected.enter({ ...RIGHT, doses: { 'influenza mel': '1', raiva: '4' } }, ['mel', 'sol']);
  const given = await corrected.read();

  const right = await openVisits();
  await right.enter(RIGHT);
  expect(given).toEqual(await right.read());
});

/**
 * Holds every permission of the catalog, so that a refusal in these tests does not come from
 * missing rights.
 */
const user = aUserWho(...PERMISSION_CATALOG.map(({ code }) => code));
const by = { actor: { id: user.id, login: user.login }, userPermissions: user.permissionSnapshot };

/**
 * Stops the test at the step that was refused, instead of letting it surface as an unclear
 * difference at the end.
 */
async function done<Answer extends { success: boolean }>(answer: Promise<Answer>): Promise<void> {
  expect(await answer).toMatchObject({ success: true });
}

async function openVisits() {
  const clinic = await openTestClinic();
  const { encounterWorkspace, encountersUseCases, vacinasUseCases } = clinic;
  const owner = { clientId: 'ana', clientName: 'Ana' };
  await clinic.clients.upsert(aClient({ id: 'ana', name: 'Ana' }));
  // Ids double as names, so the keys in `doses` can name a horse by its id.
  for (const id of ['lua', 'sol', 'mel']) await clinic.animals.upsert(anAnimal({ ...owner, id, name: id }));
  // Two influenza lots with different expiry dates let the comparison show whether a correction
  // returned stock to the lot it came from.
  const lots = {
    influenza: [
      { batchNumber: 'A1', quantity: 3, expiryDate: '2026-06-01' },
      { batchNumber: 'B2', quantity: 20, expiryDate: '2027-06-01' },
    ],
    raiva: [{ batchNumber: 'R1', quantity: 50, expiryDate: '2027-06-01' }],
  };
  for (const [name, held] of Object.entries(lots)) {
    const batches = held.map((lot) => normalizeProductBatch(lot, '2026-01-05'));
    const stock = { unit: 'ML', stockUnit: 'ML', salePrice: 50, batches };
    // Id and name are equal here too: billing finds the vaccine by its id, and the boosters are
    // looked up by the vaccine name on the record.
    await clinic.products.upsert(aProduct({ id: name, name, formaFarmaceutica: 'vacina', ...stock }));
  }
  // Empty means that no visit is open; the functions below all work on this one id.
  let encounterId = '';
  const findVisit = async () => (await clinic.encounters.getById(encounterId)) ?? expect.fail();

  async function save({ animalIds, encounterDate, boosters }: TypedVisit, chosenFirst: readonly string[]) {
    const opened = encounterToForm(await findVisit());
    // Copies into a new object, because `opened` must stay as it was loaded to serve as the other
    // half of the edit.
    const typed = Object.assign({}, opened, owner, { encounterDate });
    // Applies the first choice and then the final one to the same form, as a user changing their
    // mind would. Where both are equal, the second pass selects the same horses again.
    for (const ids of [chosenFirst, animalIds])
      Object.assign(typed, buildAnimalSelection(typed, await clinic.animals.list(), ids));
    const edited = { opened, typed };
    const given = await encounterWorkspace.saveEncounter.listVaccinations({ encounterId, edited });
    // Next dates are answered only if the check finds one wanting. A date already set is kept, and
    // the typed one fills a gap.
    const asked = findBoosterError(given) ? given : [];
    const answered = asked.map((each) => [
      each.recordId,
      each.nextBoosterAt || (boosters[each.product.id] ?? ''),
    ]);
    const rights = { ...by, actorRoleCodes: [], hasFreshReauth: false, vaccinatedBy: user, kmRate: 0 };
    const next = Object.fromEntries(answered);
    await done(encounterWorkspace.saveEncounter.execute({ ...rights, encounterId, edited, boosters: next }));
  }

  async function bill(doses: TypedVisit['doses']) {
    const { mutateEncounterItem } = encountersUseCases;
    const options = listProductOptions(await clinic.products.list());
    // The key has the same form as in `doses`: an item for one horse becomes `influenza lua`, and
    // one without a horse just `raiva`, as the filter drops the missing id.
    const billed = new Map(
      (await clinic.encounterItems.listByEncounter(encounterId)).map((item) => [
        [item.catalogItemId, item.animalId].filter(Boolean).join(' '),
        item,
      ]),
    );
    // Items that are no longer typed go first. Correcting `influenza sol` to `influenza lua`
    // deletes the one here and adds the other below, while `raiva` is known and only updated.
    for (const [what, item] of billed)
      if (!doses[what]) await done(mutateEncounterItem.deleteItem({ ...by, item }));
    for (const [what, quantity] of Object.entries(doses)) {
      const known = billed.get(what);
      // A key without a horse splits into one word, so the animal id falls back to empty and the
      // item covers the group.
      const [vaccine, animalId = ''] = what.split(' ');
      const option = options.find(({ catalogItemId }) => catalogItemId === vaccine) ?? expect.fail();
      const form = { ...createItemForm(option), quantity, animalId };
      if (known) {
        const next = applyItemForm(known, { quantity });
        await done(mutateEncounterItem.updateItem({ ...by, next }));
      } else await done(mutateEncounterItem.addItem({ item: buildEncounterItem(option, form, encounterId) }));
    }
  }

  /** The visit asks for a next date only once. */
  async function correctBoosters(boosters: TypedVisit['boosters']) {
    // Goes over the records the visit already has, since a date saved earlier is not asked for
    // again. Without records it does nothing.
    for (const { id, ...record } of await clinic.vaccineRecords.listByEncounter(encounterId)) {
      const changes = { nextBoosterAt: boosters[record.vaccineName] ?? '' };
      const form = { ...vaccineFormFromRecord({ id, ...record }), ...changes };
      await done(vacinasUseCases.saveVaccineRecord.execute({ id, form, changes, currentUser: user }));
    }
  }

  return {
    /** Over what was typed before, if the visit stands. */
    async enter(typed: TypedVisit, chosenFirst = typed.animalIds) {
      const { createEncounter } = encountersUseCases;
      if (!encounterId)
        encounterId = (await createEncounter.execute({ userId: user.id, intent: 'in_progress' })).id;
      // The order matters: doses are billed first, so that saving can list the vaccinations they
      // bring, and the dates are corrected last on whatever records exist.
      await bill(typed.doses);
      await save(typed, chosenFirst);
      await correctBoosters(typed.boosters);
    },
    async close() {
      const items = await clinic.encounterItems.listByEncounter(encounterId);
      // A single installment carries the whole computed total, so the terms match the bill,
      // including after a correction.
      const { total: amount } = computeVisitTotals(await findVisit(), items, 0);
      const installments = [{ amount, dueAt: '2026-04-10' }];
      const terms = { paymentMethod: 'bank_transfer', settlementMode: 'manual', notes: '' } as const;
      const { finalizeEncounter } = encountersUseCases;
      await done(finalizeEncounter.execute({ ...by, ...terms, encounterId, installments }));
    },
    async reopen() {
      const correction = { encounterId, target: 'in_progress', reason: 'Correção' } as const;
      await done(encountersUseCases.transitionEncounterStatus.execute({ ...by, ...correction }));
    },
    async cancel() {
      await done(encountersUseCases.cancelEncounter.execute({ ...by, encounterId, reason: 'Engano' }));
      // Without this the next entry would go to the cancelled visit.
      encounterId = '';
    },
    // Collects what must agree between both clinics. Records become sorted strings, since their
    // order may differ by road, and cancelled charges are left out, because closing again or
    // entering anew may leave some behind.
    async read() {
      const records = withBoosterStatuses(await clinic.vaccineRecords.list(), await clinic.animals.list());
      const charges = await clinic.charges.list();
      return {
        vaccinations: records.map((record) => JSON.stringify(pickFields(record, SHOWN))).sort(),
        shelf: (await clinic.products.list()).map(({ name, batches }) => [
          name,
          batches.map(({ batchNumber, quantity }) => [batchNumber, quantity]),
        ]),
        owed: charges.filter(({ status }) => status !== 'cancelled').map(({ totalAmount }) => totalAmount),
      };
    },
  };
}

/**
 * Only fields that mean the same in both clinics are compared; record and visit ids are left out
 * because they differ from run to run.
 */
const SHOWN = [
  ...(['animalName', 'vaccineName', 'batchNumber', 'doseMl', 'appliedAt', 'nextBoosterAt'] as const),
  ...(['isBoosterOverdue', 'isBoosterDueSoon'] as const),
] as const;
