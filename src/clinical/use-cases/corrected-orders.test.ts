/*
 * Checks that a corrected medicine order ends up just like one that was entered right at once.
 * Each case leads a wrong order to the right one along one of the roads, then enters the right
 * order directly in a second hospital and compares plan, bill and shelf. The forms are filled
 * through the model's own functions, so anything left over from the wrong medicine or dose shows
 * as a difference.
 */
import { anEncounter, aProduct, aUserWho } from '@tests/support/records.ts';
import { openTestClinic, TEST_NOW } from '@tests/support/test-clinic.ts';
import { expect, it, vi } from 'vitest';
import { normalizeSaleUnits } from '@/catalog/model/sale-units.ts';
import type { EncounterStatus } from '@/encounters/domain/model/status.ts';
import { orRefuse } from '@/lib/refusal.ts';
import { listCatalogChoices } from '../model/catalog-choices.ts';
import {
  changeDose,
  changeTaskType,
  createTaskForm,
  layTaskOver,
  NO_ITEM,
  pickItem,
  readTask,
  type TaskForm,
  taskToForm,
} from '../model/task-form.ts';
import { describeDose } from '../model/treatment-task.ts';
import { DEFAULT_BEDS, DEFAULT_WARDS } from '../model/wards.ts';

const [ward] = DEFAULT_WARDS;
const [bed] = DEFAULT_BEDS;

function aMedicine(name: string, stockUnit: string, portions: readonly (readonly [string, number])[] = []) {
  const product = aProduct({
    id: name,
    name,
    stockUnit,
    unit: stockUnit,
    salePrice: 60,
    stockQuantity: 100,
  });
  // The stock unit comes first with factor 1 and costs 60. The others cost 90 divided by their
  // factor: 1.80 for ML with 50, 9 for CP with 10. A portion therefore never costs its plain share
  // of 60, and a charge in the wrong unit changes the total.
  const saleUnits = [[stockUnit, 1] as const, ...portions].map(([saleUnit, conversionFactorToBase]) => {
    const price = conversionFactorToBase === 1 ? 60 : 90 / conversionFactorToBase;
    return { id: saleUnit, saleUnit, conversionFactorToBase, price };
  });
  return { ...product, saleUnits: normalizeSaleUnits(saleUnits, product) };
}

const SHELF = [
  aMedicine('Dipirona', 'FR', [['ML', 50]]),
  aMedicine('Omeprazol', 'CX', [['CP', 10]]),
  aMedicine('Insulina', 'UI'),
];
const CHOICES = listCatalogChoices({ products: SHELF, services: [], exams: [] });

type Order = readonly [medicine: string, dose: string];
/**
 * Dipirona appears twice so that some corrections change the dose alone. The dose in mg/kg names a
 * unit in which the medicine isn't sold.
 */
const ORDERS: readonly Order[] = [
  ['Dipirona', '0,5 mL'],
  ['Dipirona', '25 mg/kg'],
  ['Omeprazol', 'meio comprimido'],
  ['Insulina', '6 UI'],
];

const find = (name: string) => CHOICES.find(({ id }) => id === name);

function pick(form: TaskForm, medicine: string): TaskForm {
  const choice = find(medicine);
  if (!choice) throw new Error(`Falta ${medicine}.`);
  return { ...form, ...pickItem(form, choice) };
}

/** Letter by letter, as the field hands it over. */
function typeDose(before: TaskForm, dose: string): TaskForm {
  const form = { ...before };
  // Each step starts from what the one before left in the form: "6 UI" is entered as "6", "6 ", "6
  // U" and "6 UI". No choice is found while the form has no medicine, which one of the roads
  // relies on.
  for (let letters = 1; letters <= dose.length; letters += 1)
    Object.assign(form, changeDose(form, dose.slice(0, letters), find(form.catalogItemId)));
  return form;
}

function openOrder(): TaskForm {
  const form = createTaskForm();
  return { ...form, ...changeTaskType(form, 'medication') };
}

const write = ([medicine, dose]: Order) => typeDose(pick(openOrder(), medicine), dose);

function correct(form: TaskForm, [medicine, dose]: Order): TaskForm {
  // With the same medicine only the dose is typed again. Otherwise the old item is cleared before
  // the new one is picked.
  const isSame = form.catalogItemId === medicine;
  return typeDose(isSame ? form : pick({ ...form, ...NO_ITEM }, medicine), dose);
}

async function openHospital() {
  if (!ward || !bed) throw new Error('A clínica não tem baias.');
  const { products, encounters, encounterItems, hospitalizations, stayBilling, authService } =
    await openTestClinic();
  // Gives the signed-in user the permissions for editing, giving and discharging.
  vi.spyOn(authService, 'getCurrentUserSnapshot').mockReturnValue(
    aUserWho('internacao.record.edit', 'internacao.task.execute', 'internacao.discharge.execute'),
  );
  for (const medicine of SHELF) await products.upsert(medicine);
  const visit = anEncounter({ id: 'v1', clientId: 'c1', status: 'in_progress', animalIds: ['a1'] });
  await encounters.upsert(visit);
  const { stay } = orRefuse(
    await hospitalizations.admit({
      animalId: 'a1',
      animalName: 'Lua',
      clientId: 'c1',
      clientName: 'Ana',
      responsibleVet: 'Dra. Ana',
      admissionReason: 'Cólica',
      suspectedDiagnosis: '',
      triageLevel: 'critical',
      ward,
      bed,
      isolationRequired: false,
      admittedAt: TEST_NOW,
      encounterId: 'v1',
    }),
  );
  const readPlan = async () => (await hospitalizations.getById(stay.id))?.treatmentTasks ?? [];
  // Reads the plan afresh on each call, as every step may change it. The roads never have more
  // than one scheduled order at a time, so the first one found is the one meant.
  const findOrder = async () => (await readPlan()).find(({ status }) => status === 'scheduled');

  return {
    async order(form: TaskForm) {
      orRefuse(await hospitalizations.addTasks(stay.id, [readTask(form)]));
    },
    /** The form as it opens, and how it is saved. */
    async edit() {
      const order = await findOrder();
      if (!order) throw new Error('Nada a editar.');
      const opened = taskToForm(order);
      // Hands over the form both as it opened and as it was typed, along with the task as stored
      // at the time of saving, which a colleague may have changed since.
      const save = async (typed: TaskForm) =>
        orRefuse(
          await hospitalizations.updateTask(stay.id, order.id, (stored) =>
            readTask(layTaskOver(stored, { opened, typed })),
          ),
        );
      return { opened, save };
    },
    async cancel() {
      await hospitalizations.cancelTask(stay.id, (await findOrder())?.id ?? '');
    },
    async give() {
      const id = (await findOrder())?.id ?? '';
      const given = orRefuse(await hospitalizations.completeTask(stay.id, id, { completedBy: 'Bia' }));
      const dose = given.stay.treatmentTasks.find((task) => task.id === id);
      // Completing a dose and billing it are separate calls, so the charge is posted here from the
      // stay that completion returned.
      if (dose) await stayBilling.postTask(given.stay, dose);
    },
    move: async (status: EncounterStatus) => encounters.upsert({ ...visit, status }),
    async reopen() {
      // Saves the visit in its first state, in progress, before the charges that were held up by
      // the closed visit are recovered.
      await encounters.upsert(visit);
      await stayBilling.recoverReopened(visit, hospitalizations.pages());
    },
    async discharge() {
      // Goes over the charges once more after the dose was already posted; the comparison fails if
      // that bills it twice.
      await stayBilling.recoverCharges(orRefuse(await hospitalizations.discharge(stay.id, 'Bem')).stay);
    },
    async read() {
      // Cancelled orders are left out, since the hospital it is compared with never had one. Ids
      // and times aren't read for the same reason: they may differ.
      const plan = (await readPlan()).filter(({ status }) => status !== 'cancelled');
      const lines = await encounterItems.listByEncounter('v1');
      return {
        plan: plan.map((task) => [task.title, describeDose(task)]),
        billed: lines.map(({ catalogItemName, quantity, totalPrice }) => [
          catalogItemName,
          quantity,
          totalPrice,
        ]),
        shelf: (await products.list()).map(({ name, stockQuantity }) => [name, stockQuantity]),
      };
    },
  };
}

type Hospital = Awaited<ReturnType<typeof openHospital>>;
type Road = (hospital: Hospital, wrong: Order, right: Order) => Promise<unknown>;

const ROADS: Readonly<Record<string, Road>> = {
  async 'typed over before it was saved'({ order, give }, wrong, right) {
    await order(correct(write(wrong), right));
    await give();
  },
  async 'its dose written before its medicine was chosen'({ order, give }, [, mistyped], [medicine, dose]) {
    // Both doses are typed while no medicine is chosen, so picking it last has to make sense of a
    // dose that is already there.
    await order(pick(typeDose(typeDose(openOrder(), mistyped), dose), medicine));
    await give();
  },
  async 'edited, given while its visit was closed'({ order, edit, move, give, reopen }, wrong, right) {
    await order(write(wrong));
    const { opened, save } = await edit();
    await save(correct(opened, right));
    await move('completed');
    await give();
    await reopen();
  },
  async 'edited after a colleague had changed its dose'({ order, edit, give, discharge }, wrong, right) {
    await order(write(wrong));
    // Both forms open before either is saved, so ours still shows the wrong order when the stored
    // dose has become 7 mL. Our save comes last and must win.
    const [ours, theirs] = [await edit(), await edit()];
    await theirs.save(typeDose(theirs.opened, '7 mL'));
    await ours.save(correct(ours.opened, right));
    await give();
    await discharge();
  },
  async 'cancelled and ordered anew'({ order, cancel, give }, wrong, right) {
    await order(write(wrong));
    await cancel();
    await order(write(right));
    await give();
  },
};

/**
 * Pairs each order with the three others on each of the five roads: 5 × 4 × 3 = 60 cases.
 */
const CASES = Object.entries(ROADS).flatMap(([how, road]) =>
  ORDERS.flatMap((wrong) =>
    ORDERS.filter((right) => right !== wrong).map((right) => ({ how, road, wrong, right })),
  ),
);

it.each(CASES)('plans, bills and takes from the shelf $right in place of $wrong: $how', async (each) => {
  const corrected = await openHospital();
  await each.road(corrected, each.wrong, each.right);
  // Read before the second hospital opens, so the result can't be touched by what happens there.
  const read = await corrected.read();
  const entered = await openHospital();
  await entered.order(write(each.right));
  await entered.give();
  expect(read).toEqual(await entered.read());
});
