/*
 * Checks how the completed tasks of a hospital stay reach the bill of its visit, with a test
 * clinic's stores behind the billing. Most cases post a task or recover the charges of a whole
 * stay, then read the visit's lines, the stock or the messages for the user. Between those steps
 * the visit is closed, reopened, deleted or given a bill, since its state decides whether a task
 * can still be charged. The last test opens the visit that a stay needs.
 */
import { CATALOG_MASTER } from '@tests/support/catalog-at-work.ts';
import { anEncounter, aProduct } from '@tests/support/records.ts';
import { openTestClinic, TEST_NOW } from '@tests/support/test-clinic.ts';
import { expect, it } from 'vitest';
import { normalizeProduct } from '@/catalog/model/product.ts';
import { splitEncounterByAnimal } from '@/encounters/domain/model/animal-group.ts';
import { computeVisitTotals } from '@/encounters/domain/model/visit-totals.ts';
import { createEncounterFinancialSnapshot } from '@/finance/model/charge.ts';
import { normalizeHospitalization } from '../model/hospitalization-record.ts';
import { normalizeTreatmentTask } from '../model/treatment-task.ts';

/**
 * The quantity is text with a decimal comma, which the normalizing reads as 2.5. The price has
 * three decimals, so that the line's total doesn't come out in whole cents.
 */
const dose = normalizeTreatmentTask({
  id: 't1',
  title: 'Flunixina',
  status: 'completed',
  billable: true,
  unitPrice: 10.333,
  quantity: '2,5',
  doseText: '1,1 mg/kg',
  route: 'IV',
});

/**
 * The stay is that of animal a1 unless a test overrides it, and holds the one dose if no tasks are
 * given.
 */
const stayIn = (encounterId: string, tasks = [dose]) =>
  normalizeHospitalization({ id: 'h1', animalId: 'a1', encounterId, treatmentTasks: tasks });

/**
 * Stores a visit to two animals as its root v1 and the copies for the animals, and gives the id of
 * the copy for a1, under which nothing may be billed.
 */
async function openHospital() {
  const clinic = await openTestClinic();
  const visit = anEncounter({ id: 'v1', encounterNumber: 'ATD-2026-00007', animalIds: ['a1', 'a2'] });
  const { rootEncounter, childEncounters } = splitEncounterByAnimal(visit);
  for (const encounter of [rootEncounter, ...childEncounters]) await clinic.encounters.upsert(encounter);
  const copy = childEncounters.find(({ animalIds }) => animalIds.includes('a1'));
  return { ...clinic, copyId: copy?.id ?? '' };
}

it("bills a dose once, on the visit and not on an animal's copy of it", async () => {
  const { stayBilling, encounterItems, copyId } = await openHospital();
  const post = () => stayBilling.postTask(stayIn(copyId), dose);
  // Both posts start together, and at least one must report the charge. The single line expected
  // below shows that the other added none.
  expect(await Promise.all([post(), post()])).toContainEqual({
    status: 'posted',
    encounterNumber: 'ATD-2026-00007',
    stockAlerts: [],
  });
  // 2.5 × 10.333 = 25.8325: the line keeps its fractions of a cent. Its id comes from the task's,
  // which is how a second post recognizes it.
  expect(await encounterItems.listByEncounter('v1')).toMatchObject([
    {
      id: 'hosp-task:t1',
      totalPrice: 25.8325,
      type: 'service',
      animalId: 'a1',
      notes: 'Internação — Flunixina (1,1 mg/kg · IV)',
    },
  ]);
  expect(await encounterItems.listByEncounter(copyId)).toEqual([]);
});

// In order: the dose as written, the bottles taken, the price per bottle, then the name, quantity
// and unit price expected on the line. A bottle holds 50 mL, so 0.2 of it is 10 mL, and 0.2 × 130
// = 10 × 2.6 = 26. The 40 mL keep their own price too: 0.8 × 78.75 = 40 × 1.575 = 63. The last two
// rows stay in bottles at 63 each.
it.each([
  ['10 mL', 0.2, 130, 'Dipirona (mL)', 10, 2.6],
  ['25 mg/kg', 0.2, 130, 'Dipirona (mL)', 10, 2.6],
  ['40 mL', 0.8, 78.75, 'Dipirona (mL)', 40, 1.575],
  ['50 mL', 1, 63, 'Dipirona', 1, 63],
  ['meio frasco', 0.5, 63, 'Dipirona', 0.5, 63],
])('bills "%s" of a bottle as visits do, and takes %d of it', async (doseText, taken, price, ...line) => {
  const { stayBilling, encounterItems, products } = await openHospital();
  const saleUnits = [
    { id: 'u1', saleUnit: 'UN', conversionFactorToBase: 1, price: 63, isDefault: true },
    { id: 'u2', displayName: 'Dipirona (mL)', saleUnit: 'ML', conversionFactorToBase: 50, price: 2.6 },
  ];
  const bottle = aProduct({ id: 'p1', name: 'Dipirona', stockUnit: 'FR', stockQuantity: 5 });
  await products.upsert(normalizeProduct({ ...bottle, saleUnits }));
  const order = {
    title: 'Dipirona',
    doseText,
    productId: 'p1',
    unit: 'FR',
    quantity: taken,
    unitPrice: price,
  };
  await stayBilling.postTask(stayIn('v1'), { ...dose, ...order });
  const [item] = await encounterItems.listByEncounter('v1');
  expect([item?.catalogItemName, item?.quantity, item?.unitPrice]).toEqual(line);
  // The stock is kept in bottles whatever unit the line shows: after 10 mL, 4.8 of the 5 are left.
  expect((await products.getById('p1'))?.stockQuantity).toBe(5 - taken);
});

it('leaves off the bill what the vet took off it', async () => {
  const { stayBilling, encountersUseCases, encounterItems } = await openHospital();
  await stayBilling.postTask(stayIn('v1'), dose);
  const [item] = await encounterItems.listByEncounter('v1');
  if (!item) throw new Error('The dose was not billed.');
  await encountersUseCases.mutateEncounterItem.deleteItem({
    item,
    actor: { id: 'u1' },
    userPermissions: ['atendimentos.item.delete'],
  });
  // The deleted line is no longer listed but is still found under the task's id, so the task
  // counts as posted and is neither billed again nor reported.
  expect(await stayBilling.recoverCharges(stayIn('v1'))).toMatchObject({ recovered: 0, failures: [] });
  expect(await encounterItems.listByEncounter('v1')).toEqual([]);
});

it('says at the discharge what could not be billed, and why', async () => {
  const { stayBilling, encounters } = await openHospital();
  expect(await stayBilling.recoverCharges(stayIn(''))).toMatchObject({
    failures: ['1 cobrança(s) sem atendimento vinculado para lançar.'],
  });
  const visit = await encounters.getById('v1');
  if (visit) await encounters.upsert({ ...visit, status: 'completed' });
  // Posting the task and the look for unbilled doses give the same message here; it is listed once
  // because failures are gathered in a set.
  expect(await stayBilling.recoverCharges(stayIn('v1'))).toMatchObject({
    failures: [expect.stringContaining('ATD-2026-00007 não está aberto')],
  });
  // The spread brings back the status from before the closing, so only the deletion is left as a
  // reason to fail.
  if (visit) await encounters.upsert({ ...visit, deletedAt: TEST_NOW });
  expect(await stayBilling.recoverCharges(stayIn('v1'))).toMatchObject({
    failures: ['Atendimento da internação não encontrado para lançar a cobrança.'],
  });
});

it('bills with the reopened visit what was given while it was closed', async () => {
  const { stayBilling, encounters, encounterItems } = await openHospital();
  const visit = anEncounter({ id: 'v1', status: 'completed' });
  await encounters.upsert(visit);
  const reopen = async () => {
    // A generator can be read only once, so each call of `reopen` makes a new one. The second stay
    // names another visit and another client, and is passed over.
    async function* pages() {
      yield [stayIn('v1'), { ...stayIn('v2', [{ ...dose, id: 't2' }]), id: 'h2', clientId: 'another' }];
    }
    return stayBilling.recoverReopened(visit, pages());
  };
  // While the visit is closed nothing is posted, and the result has no place for failures: it just
  // reports zero.
  expect(await reopen()).toEqual({ recovered: 0, counted: [] });
  await encounters.upsert({ ...visit, status: 'in_progress' });
  expect(await reopen()).toEqual({ recovered: 1, counted: [] });
  expect(await encounterItems.listByEncounter('v1')).toHaveLength(1);
});

it('asks to look at a shelf that was counted before the doses on it left the stock with their bill', async () => {
  const { stayBilling, products, catalogUseCases } = await openHospital();
  await products.upsert(normalizeProduct(aProduct({ id: 'p1', name: 'Tramadol', stockQuantity: 13 })));
  const reason = { reasonCode: 'count', note: '', batchNumber: '', locationId: '' } as const;
  await catalogUseCases.writeOffStock.execute({
    productId: 'p1',
    quantity: 1,
    ...reason,
    user: CATALOG_MASTER,
  });
  // Each call uses its own task id, since a task that is already on the bill isn't posted again,
  // and only a posted one asks about the count.
  const bill = async (id: string, completedAt: string) => {
    const { counted } = await stayBilling.recoverCharges(
      stayIn('v1', [{ ...dose, id, productId: 'p1', completedAt }]),
    );
    return counted;
  };
  // The count falls between the two times: a dose given at 13:30 came after it, one given at 12:30
  // before it.
  expect(await bill('after', '2026-03-10T13:30:00.000Z')).toEqual([]);
  expect(await bill('before', '2026-03-10T12:30:00.000Z')).toEqual([
    'O estoque de Tramadol foi contado depois da aplicação: confira a quantidade.',
  ]);
});

it('says at the discharge that a dose came to its visit after the bill', async () => {
  const { stayBilling, encounters } = await openHospital();
  await stayBilling.postTask(stayIn('v1'), dose);
  const bill = createEncounterFinancialSnapshot('c1', 'Ana', 'encounter_finalize');
  // Closes the visit with a bill of the given amount, while its line stays at 25.8325.
  const close = async (totalAmount: number) => {
    const visit = anEncounter({ id: 'v1', encounterNumber: 'ATD-2026-00007', status: 'completed' });
    await encounters.upsert({ ...visit, financialSnapshot: { ...bill, totalAmount } });
    return stayBilling.recoverCharges(stayIn('v1'));
  };
  // The 0.0025 that the bill lacks is less than a cent and counts as nothing. A bill of 10 lacks
  // about 15.83, and that is reported although the task itself is already posted.
  expect(await close(25.83)).toMatchObject({ recovered: 0, failures: [] });
  expect(await close(10)).toMatchObject({
    failures: [expect.stringContaining('Reabra-o para cobrar')],
  });
});

it('leaves nothing to charge of a paid visit whose doses cost half a cent each', async () => {
  const { stayBilling, encounters, encounterItems } = await openHospital();
  const doses = Array.from({ length: 24 }, (_, place) => {
    // 37.3 × 1.15 = 42.895 for each line, and 24 of them make 1029.48. Rounding each line to 42.90
    // first would give 1029.60, and the paid bill would seem to lack 12 cents.
    return { ...dose, id: `penicillin-${place}`, quantity: 37.3, unitPrice: 1.15 };
  });
  const stay = stayIn('v1', doses);
  await stayBilling.recoverCharges(stay);
  const visit = anEncounter({ id: 'v1', encounterNumber: 'ATD-2026-00007' });
  const { total } = computeVisitTotals(visit, await encounterItems.listByEncounter('v1'), 0);
  expect(total).toBe(1029.48);
  const bill = createEncounterFinancialSnapshot('c1', 'Ana', 'encounter_finalize');
  await encounters.upsert({
    ...visit,
    status: 'completed',
    financialSnapshot: { ...bill, totalAmount: total },
  });
  expect(await stayBilling.recoverCharges(stay)).toMatchObject({ recovered: 0, failures: [] });
});

it('opens a numbered visit for a patient that came without one', async () => {
  const { stayBilling, encounters } = await openHospital();
  const patient = { animalId: 'a9', animalName: 'Sol', clientId: 'c1', clientName: 'Ana' };
  // No visit is stored under 'gone', so this counts as coming without one.
  const opened = await stayBilling.openEncounter({ ...patient, encounterId: 'gone' }, { id: 'u1' });
  if (!opened.success) throw new Error(opened.message);
  const { encounter, isNew } = opened;
  expect(isNew).toBe(true);
  expect(await encounters.getById(encounter.id)).toMatchObject({
    encounterNumber: expect.stringMatching(/^ATD-2026-/),
    status: 'in_progress',
    clientId: 'c1',
    animalIds: ['a9'],
  });
  // Now the named visit exists and is given back, instead of a second one being opened.
  const again = await stayBilling.openEncounter({ ...patient, encounterId: encounter.id }, { id: 'u1' });
  expect(again).toMatchObject({ isNew: false, encounter: { id: encounter.id } });
});
