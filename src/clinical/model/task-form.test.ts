/*
 * Takes an order through the task form and back: typed text becomes tasks, tasks become form
 * fields again, and the warnings about dose and quantity are compared with their exact wording.
 * Many cases build a product with normalizeProduct, turn it into a choice with listCatalogChoices
 * and hand that choice to the dose functions, so the product's name, stock unit and sale units
 * decide the expected result. What the form functions return is spread over the form they were
 * given. The date is fixed before each test, because planned doses start from the current time.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { normalizeProduct } from '@/catalog/model/product.ts';
import { type CatalogChoice, listCatalogChoices } from './catalog-choices.ts';
import { countAsSold, findOtherDose, measureDose } from './dose-quantity.ts';
import { normalizeHospitalization } from './hospitalization-record.ts';
import { withTaskEdited } from './stay-acts.ts';
import {
  changeDose,
  changeQuantity,
  changeTaskType,
  createTaskForm,
  describeSavedTasks,
  layTaskOver,
  NO_ITEM,
  pickItem,
  readPrescription,
  readTask,
  type TaskForm,
  taskToForm,
  warnOfOrder,
} from './task-form.ts';
import { normalizeTreatmentTask } from './treatment-task.ts';

beforeEach(() => {
  // Only Date is faked, timers stay real. The time carries no zone and is read as local time, like
  // the hours the tests compare it with.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T10:20:00') });
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Typed values are strings, as they stand in the input fields. What a case leaves out keeps the
 * default of a new form, which has a title and a due time and can be saved as it is.
 */
const aTask = (typed: Partial<TaskForm>) => ({ ...createTaskForm(), ...typed });

it('plans each dose of a prescription, and warns when it ends before the treatment does', () => {
  const short = aTask({ frequency: 'bid', durationDays: '2', billable: true });
  const doses = readPrescription(short);
  // At 10:20 the first dose falls on 11:00. Twice a day for two days makes four doses, twelve
  // hours apart.
  expect(doses.map(({ dueAt }) => new Date(dueAt).getHours())).toEqual([11, 23, 11, 23]);
  // These doses last as long as the treatment, so the only warning is that a billable task without
  // a price won't be charged.
  expect(describeSavedTasks(short, doses)).toBe(
    '4 aplicações geradas (prescrição bid). Atenção: tarefa sem preço — não será cobrada.',
  );
  // Twenty days at four doses a day would be 80, but the plan stops at 60. The last one comes 59 ×
  // 6 = 354 hours after 10 March at 11:00, which is 25 March at 05:00.
  const long = aTask({ frequency: 'qid', durationDays: '20' });
  expect(describeSavedTasks(long, readPrescription(long))).toBe(
    '60 aplicações geradas (prescrição qid). Atenção: a última aplicação é em 25/03/2026, 05:00.',
  );
  // Seven days are 168 hours and hold two whole intervals of 72, so the doses fall on 10 and 13
  // March.
  const rare = aTask({ frequency: 'custom', customIntervalHours: '72', durationDays: '7' });
  expect(describeSavedTasks(rare, readPrescription(rare))).toContain('a última aplicação é em 13/03/2026');
});

// The comma is the decimal sign here, so "1,5" and "0,5" are numbers and are refused only because
// an interval takes whole hours from 1 up. A minus sign gets the same answer as letters do. A
// title of blanks counts as empty.
it.each([
  [{ quantity: '2 comprimidos' }, 'Quantidade: informe só o número.'],
  [{ quantity: '-2' }, 'Quantidade: informe só o número.'],
  [{ frequency: 'tid', durationDays: '3 dias' }, 'Duração (dias): informe só o número.'],
  [{ frequency: 'custom', customIntervalHours: '' }, 'informe um número inteiro, a partir de 1.'],
  [{ frequency: 'custom', customIntervalHours: '1,5' }, 'informe um número inteiro, a partir de 1.'],
  [{ frequency: 'custom', customIntervalHours: '0,5' }, 'informe um número inteiro, a partir de 1.'],
  [{ dueAt: '' }, 'Data/hora da tarefa inválida.'],
  [{ title: ' ' }, 'Informe o título da tarefa.'],
] as const)('refuses %j: %s', (typed, message) => {
  // toThrow looks for the message as a part of the error text, so a case may give only its end.
  expect(() => readPrescription(aTask(typed))).toThrow(message);
});

describe('a medicine', () => {
  const flunixin = {
    kind: 'product',
    id: 'p1',
    name: 'Flunixina',
    unit: 'FR',
    unitPrice: 90,
    portions: [],
  } as const;
  const unlisted = { ...createTaskForm(), ...changeTaskType(createTaskForm(), 'medication') };
  // Quantity and dose are written after the item is picked, so that the cases below start from an
  // order somebody has already filled in.
  const picked = { ...unlisted, ...pickItem(unlisted, flunixin), quantity: '50', doseText: '1,1 mg/kg' };

  // Both ways must end in the same blank medicine. Changing the type to medication empties the
  // default title, and NO_ITEM takes away the name, the dose and the quantity of 50 that belonged
  // to the former product. The empty title then keeps the order from being saved until somebody
  // names the medicine.
  it.each([
    ['that the catalog lacks', unlisted],
    ['that takes the place of another', { ...picked, ...NO_ITEM }],
  ])('%s asks for its own name and dose', (_which, task) => {
    expect(task).toMatchObject({ title: '', instructions: '', quantity: '1', doseText: '' });
    expect(() => readTask(task)).toThrow('Informe o título da tarefa.');
  });

  // The picked product's name replaces the title in these cases. The dose stays where the title
  // was empty or already named this product, as "Flunixina injetável" does. It goes where the
  // title named another medicine, since 4 mg/kg of omeprazole says nothing about flunixin.
  it.each([
    ['', '4 mg/kg'],
    ['Flunixina injetável', '4 mg/kg'],
    ['Omeprazol pasta', ''],
  ])('picked over "%s" is given in the dose "%s"', (title, doseText) => {
    const written = { ...unlisted, title, doseText: '4 mg/kg' };
    expect({ ...written, ...pickItem(written, flunixin) }).toMatchObject({ title: 'Flunixina', doseText });
  });

  it('leaves nothing behind in a task of another type', () => {
    // Only the due time outlives the change. The new form can serve as the expected value because
    // its own type is vitals, and toEqual fails on any product field that stays behind with a
    // value.
    const checked = { ...picked, ...changeTaskType(picked, 'vitals') };
    expect(checked).toEqual({ ...createTaskForm(), dueAt: picked.dueAt });
  });

  // Plays two people who opened the same order: theirs is stored already, ours is typed over the
  // form as it was opened. layTaskOver gets both the opened and the typed form, so it can tell a
  // field changed here from one that merely carries its old value.
  const saveOver = (theirs: Partial<TaskForm>, ours: Partial<TaskForm>) => {
    const ordered = (typed: Partial<TaskForm>) => normalizeTreatmentTask(readTask({ ...picked, ...typed }));
    const opened = taskToForm(ordered({}));
    return layTaskOver(ordered(theirs), { opened, typed: { ...opened, ...ours } });
  };
  // The dose text is the same as in the opened order. Compared field by field it would look
  // unchanged, and the other person's dose for flunixin would end up on dipyrone.
  const dipyrone = { ...NO_ITEM, title: 'Dipirona', doseText: picked.doseText };
  const halved = { doseText: '0,5 mg/kg' };

  it('is given in its own dose where two people change one order', () => {
    // Changes to different fields of the same medicine are joined: their dose of 0,5 mg/kg and our
    // route.
    expect(saveOver(halved, { route: 'IM' })).toMatchObject({ title: 'Flunixina', ...halved, route: 'IM' });
    expect(saveOver(halved, dipyrone)).toMatchObject(dipyrone);
    // The other way round there is nothing to join: the halved dose was meant for flunixin, while
    // the stored order is now for dipyrone.
    expect(() => saveOver(dipyrone, halved)).toThrow('Outra pessoa mudou esta ordem para “Dipirona”.');
    // Dose and quantity have to travel together. Ours adds a word to "10 mL" and leaves the
    // quantity at 10, while theirs stored 8 mL and 8. A merge of single fields would give "10 mL
    // lento" with a quantity of 8.
    const ours = { doseText: '10 mL lento', countedDose: '10 mL lento', quantity: '10' };
    const opened = { ...picked, doseText: '10 mL', quantity: '10' };
    const stored = normalizeTreatmentTask(readTask({ ...opened, doseText: '8 mL', quantity: '8' }));
    const edited = { opened: { ...opened, countedDose: '10 mL' }, typed: { ...opened, ...ours } };
    expect(layTaskOver(stored, edited)).toMatchObject(ours);
  });

  it('is refused where somebody cancelled the order meanwhile', () => {
    const order = normalizeTreatmentTask(readTask(picked));
    const opened = taskToForm(order);
    // Only the status differs from the order that was opened. Without the refusal the new dose
    // would be written into an order that is no longer to be given.
    const save = () =>
      layTaskOver({ ...order, status: 'cancelled' }, { opened, typed: { ...opened, ...halved } });
    expect(save).toThrow('Outra pessoa cancelou esta ordem.');
  });
});

describe('the quantity of an order', () => {
  // The factor says how many sale units one bottle holds: 50 ML. A dose of 0,5 mL is thus 0.5 / 50
  // = 0.01 bottles. Bought by the millilitre, a whole bottle would come to 50 × 2.6 = 130 instead
  // of 63.
  const saleUnits = [
    { id: 'u1', saleUnit: 'UN', conversionFactorToBase: 1, price: 63, isDefault: true },
    { id: 'u2', saleUnit: 'ML', conversionFactorToBase: 50, price: 2.6 },
  ];
  const bottle = normalizeProduct({ id: 'p1', name: 'Dipirona', stockUnit: 'FR', saleUnits });
  const [dipyrone] = listCatalogChoices({ products: [bottle], services: [], exams: [] }) as [CatalogChoice];
  // Types the dose letter by letter and lets changeDose answer after each one, as happens in an
  // input field. "10 mL" passes through "1", "10" and "10 m", so a half-written dose must not
  // leave a quantity behind that later letters can't correct.
  const type = (order: TaskForm, dose: string) => {
    // Works on a copy, because the tests type several doses into the same starting order.
    const form = { ...order };
    for (let letters = 1; letters <= dose.length; letters += 1)
      Object.assign(form, changeDose(form, dose.slice(0, letters), dipyrone));
    return form;
  };
  const ordered = { ...createTaskForm(), ...pickItem(createTaskForm(), dipyrone) };

  // With 50 mL to the bottle, 10 mL are 10 / 50 = 0,2. A dose of 2 mL/kg gives no amount without a
  // weight, so the quantity falls back to 1 instead of keeping the 0,2 of the dose before it.
  it.each([
    ['is what its dose takes', [], '0,5 mL', '0,01'],
    ['goes with a dose that takes the place of another', ['0,5 mL'], '10 mL IV', '0,2'],
    ['is one where the dose says no amount any more', ['10 mL'], '2 mL/kg', '1'],
  ])('%s', (_what, before, dose, quantity) => {
    // Types the earlier doses one after the other into the same order; an empty list leaves the
    // order as it was picked.
    const typed = before.reduce(type, ordered);
    expect(type(typed, dose)).toMatchObject({ doseText: dose, quantity });
    // An emptied quantity doesn't count as somebody's choice: the next dose fills it again.
    expect(type({ ...typed, quantity: '' }, dose)).toMatchObject({ quantity });
    // The same must hold after saving and reopening, when the quantity has to be recognised as one
    // that came from the dose.
    const stored = taskToForm(normalizeTreatmentTask(readTask(typed)));
    expect(type(stored, dose)).toMatchObject({ doseText: dose, quantity });
  });

  // A typed quantity wins over the dose. "1" is tried next to "2" because it is also what a new
  // form starts with, and must still be kept once somebody has typed it.
  it.each(['2', '1'])('stays the %s that somebody typed', (quantity) => {
    const typed = { ...type(ordered, '0,5 mL'), quantity };
    expect(type(typed, '2 mL/kg')).toMatchObject({ quantity });
    // Here the quantity is typed before there is a dose, so it goes through changeQuantity.
    const typedFirst = { ...ordered, ...changeQuantity(ordered, quantity, dipyrone) };
    expect(type(typedFirst, '10 mL')).toMatchObject({ quantity });
    // Once reopened, 2 bottles or 1 for a dose of 0,5 mL don't match the 0,01 that the dose takes,
    // so the number must stay when the dose changes.
    expect(type(taskToForm(normalizeTreatmentTask(readTask(typed))), '1 mL')).toMatchObject({ quantity });
  });

  // 0,5 mL cost 0.01 × 130 = 1.30. By the millilitre 40 mL would cost 104, more than the bottle,
  // so 63 is billed. 60 mL need a second bottle: two cost 126, against 156 by the millilitre. The
  // dose per kilogram leaves the quantity at one bottle.
  it.each([
    ['0,5 mL', 1.3],
    ['40 mL', 63],
    ['50 mL', 63],
    ['60 mL', 126],
    ['25 mg/kg', 63],
  ])(
    'is billed for "%s" as visits bill its millilitres, but no dearer than the bottles: R$ %d',
    (dose, total) => {
      const { quantity = 0, unitPrice = 0 } = readTask(type(ordered, dose));
      // Quantity and unit price are checked as a product, to the cent, because how the total is
      // split between them is not what matters here.
      expect(quantity * unitPrice).toBeCloseTo(total, 2);
      const count = (typed: string) =>
        readTask({ ...type(ordered, dose), ...changeQuantity(type(ordered, dose), typed, dipyrone) });
      // The price follows the typed quantity: whole bottles cost 63 each, while 0,2 of one is 10
      // mL and costs 0.2 × 130 = 26.
      expect(count('3')).toMatchObject({ quantity: 3, unitPrice: 63 });
      expect(count('0,2')).toMatchObject({ quantity: 0.2, unitPrice: 130 });
    },
  );

  // The quantity counts bottles, but somebody may type the millilitres of the dose into it, and 10
  // would then be ten bottles. A small share such as 0,2 passes for a dose that can't be measured.
  // In the last case 0,5 repeats the number of the dose, although half a bottle would be 25 mL.
  it.each([
    ['10', ' Atenção: a dose diz 1,1 mg/kg, a quantidade 10 FR.'],
    ['2,5', ' Atenção: a dose diz 1,1 mg/kg, a quantidade 2,5 FR.'],
    ['0,2', ''],
    ['0,5', ' Atenção: a dose diz 0,5 mL em 5 mL de SF, a quantidade 0,5 FR.', '0,5 mL em 5 mL de SF'],
  ])('is said to be bottles where "%s" was typed for a dose: "%s"', (typed, warning, dose = '1,1 mg/kg') => {
    const order = type(ordered, dose);
    const counted = { ...order, ...changeQuantity(order, typed, dipyrone) };
    expect(warnOfOrder(readTask(counted), dipyrone)).toBe(warning);
  });

  it('is what a dose takes that was written before its medicine was chosen, and one again without a dose', () => {
    const written = type({ ...createTaskForm(), type: 'medication', title: '' }, '0,5 mL');
    // The title was still empty, so the dose stays when the product is picked, and its share of
    // the bottle is counted: 0.5 / 50 = 0,01.
    const picked = { ...written, ...pickItem(written, dipyrone) };
    expect(picked).toMatchObject({ doseText: '0,5 mL', quantity: '0,01' });
    // Without its dose the 0,01 would have no meaning, and a procedure would be billed as a
    // hundredth.
    expect(changeTaskType(picked, 'procedure', dipyrone)).toMatchObject({ doseText: '', quantity: '1' });
  });
});

// One of the two missing is enough for the warning: the billable mark or the price.
it.each([
  [{ billable: true, unitPrice: '12' }, false],
  [{ billable: false, unitPrice: '12' }, true],
  [{ billable: true, unitPrice: '' }, true],
])('for a product with %j warns that it stays in stock: %s', (typed, isWarned) => {
  const warning = warnOfOrder(readTask(aTask({ ...typed, inventoryTracked: true })));
  expect(warning.includes('o estoque não é baixado')).toBe(isWarned);
});

// No catalog choice is passed, so the dose is held against the order's own unit alone. A dose per
// kilogram can't be checked without a weight: 6 is accepted as somebody's count, while 1 may just
// be the number a new form starts with. "2 unid" is read as UI, and a number without a unit is
// pointed out as such.
it.each([
  ['4 UI', '6', ' Atenção: a dose diz 4 UI, a quantidade 6 UI.'],
  ['4 UI', '4', ''],
  ['0,5 UI/kg', '6', ''],
  ['0,5 UI/kg', '1', ' Atenção: a dose diz 0,5 UI/kg, a quantidade 1 UI.'],
  ['2 UI + 2 UI', '1', ' Atenção: a dose diz 2 UI + 2 UI, a quantidade 1 UI.'],
  ['4', '6', ' Atenção: a dose diz 4, sem unidade.'],
  ['1/2', '1', ' Atenção: a dose diz 1/2, sem unidade.'],
  ['0,5 SC 12/12h', '1', ' Atenção: a dose diz 0,5 SC 12/12h, sem unidade.'],
  ['2 unid', '1', ' Atenção: a dose diz 2 UI, a quantidade 1 UI.'],
  ['1 frasco', '1', ' Atenção: a dose diz 1 frasco, a quantidade 1 UI.'],
])('says of %s, %s units at a time: "%s"', (doseText, quantity, warning) => {
  expect(warnOfOrder(readTask(aTask({ doseText, quantity, unit: 'UI' })))).toBe(warning);
});

// The quantity stays at one bottle. 500 mL is just that, while 10 mL is far less and 2 litres are
// four bottles. A pure rate such as "20 gotas/min" tells no total and brings no warning, but "1 L,
// depois 100 mL/h" starts with an amount of two bottles.
it.each([
  ['10 mL', ' Atenção: a dose diz 10 mL, a quantidade 1 FR.'],
  ['2 litros', ' Atenção: a dose diz 2 litros, a quantidade 1 FR.'],
  ['1,1 mg/kg', ' Atenção: a dose diz 1,1 mg/kg, a quantidade 1 FR.'],
  ['12 gotas', ' Atenção: a dose diz 12 gotas, a quantidade 1 FR.'],
  ['20 gotas/min', ''],
  ['2 mL/kg/h', ''],
  ['1 L, depois 100 mL/h', ' Atenção: a dose diz 1 L, depois 100 mL/h, a quantidade 1 FR.'],
  ['2 unidades', ' Atenção: a dose diz 2 unidades, a quantidade 1 FR.'],
  ['1 unidade', ''],
  ['500 mL', ''],
  ['1 frasco', ''],
])('says of %s of a bottle whose name tells that it holds 500 mL: "%s"', (doseText, warning) => {
  // Without sale units, the name is the only source for what the bottle holds.
  const saline = normalizeProduct({ id: 'p1', name: 'Soro 0,9% 500 mL', stockUnit: 'FR' });
  const [choice] = listCatalogChoices({ products: [saline], services: [], exams: [] });
  expect(warnOfOrder(readTask(aTask({ doseText, unit: 'FR' })), choice)).toBe(warning);
});

// 2 of 30 mL are 0.0666… bottles, which no decimal number writes out in full. countAsSold still
// has to come back to exactly 2 at 2.5, or the stay would be charged a slightly different amount
// than a visit.
it('costs what visits ask for a millilitre, also where its share of the bottle can only be written nearly', () => {
  const saleUnits = [
    { id: 'u1', saleUnit: 'FR', conversionFactorToBase: 1, price: 63, isDefault: true },
    { id: 'u2', saleUnit: 'ML', conversionFactorToBase: 30, price: 2.5 },
  ];
  const bottle = normalizeProduct({ id: 'p1', name: 'Meloxicam', stockUnit: 'FR', saleUnits });
  const [choice] = listCatalogChoices({ products: [bottle], services: [], exams: [] });
  const order = { ...aTask({ unit: 'FR' }), ...changeDose(aTask({ unit: 'FR' }), '2 mL', choice) };
  expect(countAsSold(readTask(order), choice?.portions)).toMatchObject({ quantity: 2, unitPrice: 2.5 });
});

// 25 mL need 25 / 20 = 1.25 bottles, so two are right and 25 are the millilitres typed in the
// wrong place. 0,1 L is 100 mL and takes five. A syringe has no known share of a bottle, so
// nothing is said about it.
it.each([
  ['25 mL', '25', ' Atenção: a dose diz 25 mL, a quantidade 25 UN.'],
  ['25 mL', '2', ''],
  ['0,1 L', '5', ''],
  ['1 seringa', '1', ''],
])('says of %s, in %s bottles of 20 mL that are only sold whole: "%s"', (doseText, quantity, warning) => {
  const buscopan = normalizeProduct({ id: 'p1', name: 'Buscopan 20 mL', stockUnit: 'UN' });
  const [choice] = listCatalogChoices({ products: [buscopan], services: [], exams: [] });
  expect(warnOfOrder(readTask(aTask({ doseText, quantity, unit: 'UN' })), choice)).toBe(warning);
});

// The product counts its bottles as "UN", yet "2 un" of insulin means two international units: 2 /
// 1000 = 0,002 of a bottle. Read as the stock unit it would bill two bottles for 480. Only a word
// such as "frasco" stands for the bottle itself.
it.each([
  ['2 un', '0,002'],
  ['2 UI', '0,002'],
  ['1 frasco', '1'],
])('takes "%s" of insulin, whose bottles are counted as "UN", for %s of them', (doseText, quantity) => {
  const saleUnits = [
    { id: 'u1', saleUnit: 'UN', conversionFactorToBase: 1, price: 240, isDefault: true },
    { id: 'u2', saleUnit: 'UI', conversionFactorToBase: 1000, price: 0.6 },
  ];
  const insulin = normalizeProduct({ id: 'p1', name: 'Insulina', stockUnit: 'UN', saleUnits });
  const [choice] = listCatalogChoices({ products: [insulin], services: [], exams: [] });
  expect(changeDose(aTask({ unit: 'UN' }), doseText, choice)).toMatchObject({ quantity });
});

// The bag holds 5 L, so 500 mL are 0.5 / 5 = 0,1 and one litre is 0,2. A rate or a daily need per
// kilogram tells no total and leaves the quantity at 1. "2 bolsas" counts the bags themselves.
it.each([
  ['500 mL', '0,1', ''],
  ['2 bolsas', '2', ''],
  ['2 L/h', '1', ''],
  ['RL 1 litro', '0,2', ''],
  ['60 mL/kg/dia', '1', ''],
  ['manutenção 20 mL/h', '1', ''],
  // Or what is drawn up of heparin: somebody has to say.
  ['2 un', '1', ' Atenção: a dose diz 2 un, a quantidade 1 UN.'],
])(
  'takes "%s" of a fluid that is sold by the litre, too, for %s of its bags',
  (doseText, quantity, warning) => {
    const saleUnits = [
      { id: 'u1', saleUnit: 'UN', conversionFactorToBase: 1, price: 60, isDefault: true },
      { id: 'u2', saleUnit: 'L', conversionFactorToBase: 5, price: 15 },
    ];
    const ringer = normalizeProduct({ id: 'p1', name: 'Ringer lactato 5 L', stockUnit: 'UN', saleUnits });
    const [choice] = listCatalogChoices({ products: [ringer], services: [], exams: [] });
    const bag = aTask({ type: 'fluid', title: ringer.name, unit: 'UN' });
    const order = { ...bag, ...changeDose(bag, doseText, choice) };
    expect(order).toMatchObject({ quantity });
    // The warning is read from the order after changeDose has set its quantity, so a dose that
    // could be measured has nothing left to warn of.
    expect(warnOfOrder(readTask(order), choice)).toBe(warning);
  },
);

// Ampoules are opened whole: 3 mL need 3 / 2 = 1.5 and thus two, while 0,8 mL fit into one. The
// 500 mL of saline only dilute the dose, so the two ampoules named before them are what counts.
it.each([
  [
    '2 ampolas em 500 mL de soro',
    '1',
    ' Atenção: a dose diz 2 ampolas em 500 mL de soro, a quantidade 1 AMP.',
  ],
  ['2 ampolas em 500 mL de soro', '2', ''],
  ['5 mg/kg = 3 mL', '1', ' Atenção: a dose diz 5 mg/kg = 3 mL, a quantidade 1 AMP.'],
  ['5 mg/kg = 3 mL', '2', ''],
  ['0,8 mL', '1', ''],
])('says of "%s", and %s ampoules of 2 mL to be billed: "%s"', (doseText, quantity, warning) => {
  // An ampoule can be counted as AMP, or as UN with a name that tells it is one. Both must get the
  // same answer.
  for (const [name, unit] of [
    ['Tramadol 2 mL', 'AMP'],
    ['Tramadol amp. 2 mL', 'UN'],
  ] as const) {
    const tramadol = normalizeProduct({ id: 'p1', name, stockUnit: unit });
    const [choice] = listCatalogChoices({ products: [tramadol], services: [], exams: [] });
    const order = readTask(aTask({ doseText, quantity, unit }));
    // replace is case-sensitive, so it changes the unit at the end and leaves "ampolas" in the
    // quoted dose alone.
    expect(warnOfOrder(order, choice)).toBe(warning.replace('AMP', unit));
  }
});

// The initials of these names spell words of the doses: "em" from Enrofloxacina Merial, "kg" from
// Ketamina Genérica. Taken for an abbreviation of the name, as "RL" may stand for Ringer lactato,
// they could be passed over and leave 5 mL or 2 mL as an amount that the dose doesn't give.
it.each([
  ['Enrofloxacina Merial', '2 mg em 5 mL'],
  ['Ketamina Genérica', '2 mL/kg IV'],
])('takes no word of the dose of %s for its name that says more: "%s"', (title, doseText) => {
  expect(measureDose({ title, doseText, unit: 'ML' })).toBeUndefined();
});

// No choice is passed, so nobody knows how many tablets a box holds. A whole box for half a tablet
// is pointed out, while 0,05 passes as a share somebody worked out. With 20 mg/kg one tablet may
// be the untouched default, but three were counted by someone.
it.each([
  ['meio comprimido', '1', 'CX', ' Atenção: a dose diz meio comprimido, a quantidade 1 CX.'],
  ['meio comprimido', '0,05', 'CX', ''],
  ['1,1 mg/kg = 10 mL', '1', 'FR', ' Atenção: a dose diz 1,1 mg/kg = 10 mL, a quantidade 1 FR.'],
  ['1,1 mg/kg = 10 mL', '0,2', 'FR', ''],
  ['1,1 mg/kg', '1', 'FR', ' Atenção: a dose diz 1,1 mg/kg, a quantidade 1 FR.'],
  ['20 mg/kg', '1', 'CP', ' Atenção: a dose diz 20 mg/kg, a quantidade 1 CP.'],
  ['20 mg/kg', '3', 'CP', ''],
  ['4 mg/kg', '1', 'AMP', ''],
  ['2 comprimidos', '1', 'UN', ' Atenção: a dose diz 2 comprimidos, a quantidade 1 UN.'],
  ['2 comprimidos', '2', 'UN', ''],
  ['1 comprimido', '1', 'UN', ''],
  // Written without an item, it bills nothing.
  ['2 comprimidos', '1', '', ''],
  ['2 unidades', '1', '', ''],
])(
  'says of "%s", and %s %s to be billed, which is only sold whole: "%s"',
  (doseText, quantity, unit, warning) => {
    expect(warnOfOrder(readTask(aTask({ doseText, quantity, unit })))).toBe(warning);
  },
);

// The strength in the name is held against the dose: 10 g of a 1 g bottle take ten, and 40 mg of a
// 20 mg tablet take two. Too many are pointed out as well, as two tablets for 20 mg. Half a bottle
// still needs one. Two strengths in one name, or none, give nothing to compare with.
it.each([
  ['Ceftriaxona 1 g', 'FR', '10 g IV SID', '1', true],
  ['Ceftriaxona 1 g', 'FR', '10 g IV SID', '10', false],
  ['Ceftriaxona 1 g', 'FR', '500 mg IV', '1', false],
  ['Omeprazol 20mg', 'CP', '40 mg VO', '1', true],
  ['Omeprazol 20mg', 'CP', '40 mg VO', '2', false],
  ['Omeprazol 20mg', 'CP', '20 mg VO', '2', true],
  ['Sulfa 400 mg + Trimetoprima 80 mg', 'CP', '480 mg', '1', false],
  ['Fenilbutazona', 'CP', '500 mg', '1', false],
])(
  'of %s (%s) and "%s", %s to be billed are pointed out: %s',
  (name, unit, doseText, quantity, isPointedOut) => {
    const product = normalizeProduct({ id: 'p1', name, stockUnit: unit });
    const [choice] = listCatalogChoices({ products: [product], services: [], exams: [] });
    const order = readTask(aTask({ title: name, doseText, quantity, unit }));
    // Only whether there is a warning is checked here, not its wording.
    expect(warnOfOrder(order, choice) !== '').toBe(isPointedOut);
  },
);

// The box holds ten tablets, so one tablet is 0,1 of it and not the whole box that the quantity
// says. In "12/12h por 2 a 3 dias" the numbers are hours and days, and none of them may be taken
// for an amount.
it.each([
  ['1 comprimido', ' Atenção: a dose diz 1 comprimido, a quantidade 1 CX.'],
  ['12/12h por 2 a 3 dias', ''],
])('says of "%s" of a box whose tablets are sold as "UN": "%s"', (doseText, warning) => {
  const saleUnits = [
    { id: 'u1', saleUnit: 'CX', conversionFactorToBase: 1, price: 63, isDefault: true },
    { id: 'u2', saleUnit: 'UN', conversionFactorToBase: 10, price: 9.2 },
  ];
  const box = normalizeProduct({ id: 'p1', name: 'Prednisolona', stockUnit: 'CX', saleUnits });
  const [choice] = listCatalogChoices({ products: [box], services: [], exams: [] });
  expect(warnOfOrder(readTask(aTask({ doseText, unit: 'CX' })), choice)).toBe(warning);
});

// The third argument is the order before the edit. A dose per kilogram gives no millilitres to
// compare with, so only the former order shows that the quantity was left behind. The warning
// stays away once the quantity changes too, or when the dose is the same.
it('says so of a dose that was halved without its ten millilitres', () => {
  const order = readTask(aTask({ doseText: '1,1 mg/kg', quantity: '10', unit: 'ML' }));
  const halved = { ...order, doseText: '0,5 mg/kg' };
  expect(warnOfOrder(halved, undefined, order)).toBe(' Atenção: a dose mudou, a quantidade continua 10 ML.');
  expect(warnOfOrder({ ...halved, quantity: 5 }, undefined, order)).toBe('');
  expect(warnOfOrder(order, undefined, order)).toBe('');
});

it('lets an emptied dose go when a task is edited, and nothing that a newer version added', () => {
  // pump stands for a field that the form doesn't know. It must survive, although the edited task
  // is read from a form.
  const task = { id: 't1', title: 'Soro', dueAt: '2026-03-10T15:00:00.000Z', doseText: '2 L', pump: 'A3' };
  const stay = normalizeHospitalization({ treatmentTasks: [task] });
  const edited = withTaskEdited(stay, 't1', (stored) => readTask({ ...taskToForm(stored), doseText: '' }));
  expect(edited.treatmentTasks).toMatchObject([{ title: 'Soro', pump: 'A3' }]);
  // toMatchObject ignores extra fields, so a dose left over from the stored task would only show
  // up here.
  expect(edited.treatmentTasks[0]).not.toHaveProperty('doseText');
});

// The dot groups thousands and the comma marks decimals, so "1.500" is fifteen hundred. An empty
// field gives no quantity at all, which is kept apart from a typed 0.
it.each([
  ['1.500', 1500],
  ['0,125', 0.125],
  ['0', 0],
  ['', undefined],
])('bills the typed quantity %j as %j', (quantity, billed) => {
  expect(readPrescription(aTask({ quantity }))[0]?.quantity).toBe(billed);
});

// A price is brought to one bottle through its factor: 3 for a millilitre becomes 50 × 3 = 150.
// The factor 0.0833 stands for a twelfth, so 906 must give 75.5 and not the 75.47 of a plain
// multiplication. A price for the whole bottle goes before the converted one, even where the
// millilitre is the default.
it.each([
  ['sold whole', [{ saleUnit: 'FR', conversionFactorToBase: 1, price: 90, isDefault: true }], 90],
  ['sold by the dozen', [{ conversionFactorToBase: 0.0833, price: 906, isDefault: true }], 75.5],
  ['also sold by the millilitre', [{ conversionFactorToBase: 50, price: 3, isDefault: true }], 150],
  [
    'priced whole and by the millilitre',
    [
      { conversionFactorToBase: 50, price: 3, isDefault: true },
      { conversionFactorToBase: 1, price: 120 },
    ],
    120,
  ],
])('a bottle %s costs what a bottle costs', (_how, saleUnits, unitPrice) => {
  // ML only fills in where a case names no sale unit of its own.
  const units = saleUnits.map((unit, place) => ({ id: `u${place}`, saleUnit: 'ML', ...unit }));
  const bottle = normalizeProduct({
    id: 'p1',
    name: 'Soro',
    stockUnit: 'FR',
    salePrice: 80,
    saleUnits: units,
  });
  // The sale price of 80 shows up in none of the cases: a price among the sale units goes first.
  expect(listCatalogChoices({ products: [bottle], services: [], exams: [] })).toMatchObject([
    { unit: 'FR', unitPrice },
  ]);
});

// One bottle is 50 ML or 10 CP, so 0,2 L are 200 / 50 = 4 bottles and one and a half tablets 1.5 /
// 10 = 0,15. undefined means that the text gives no certain amount: it goes by weight or time,
// names a range or a limit, a second dose, or the fluid that dilutes it. A total written after "="
// counts even behind a dose per kilogram. In "25 mg/kg,2 mL" the comma could belong to a number,
// so nothing is taken.
it.each([
  ['0,5 mL IV', '0,5 ML, que são 0,01 FR'],
  ['1 FR', '1 FR'],
  ['0,5 mL/kg', undefined],
  ['1/2 comprimido', '0,5 CP, que são 0,05 FR'],
  ['1 1/2 comp', '1,5 CP, que são 0,15 FR'],
  ['1 e 1/2 comprimido', '1,5 CP, que são 0,15 FR'],
  ['meio comprimido', '0,5 CP, que são 0,05 FR'],
  ['metade do comprimido', '0,5 CP, que são 0,05 FR'],
  ['um comprimido', '1 CP, que são 0,1 FR'],
  ['1 comprimido e meio', '1,5 CP, que são 0,15 FR'],
  ['¼ comp', '0,25 CP, que são 0,025 FR'],
  ['três comprimidos', '3 CP, que são 0,3 FR'],
  ['5 cc por via IV', '5 ML, que são 0,1 FR'],
  ['0,2 L', '200 ML, que são 4 FR'],
  ['1 mL a cada 50 kg', undefined],
  ['1 mL/50 kg', undefined],
  ['1 mL/50 kg = 10 mL', '10 ML, que são 0,2 FR'],
  ['10 mL a 15 mL', undefined],
  ['máx 10 mL', undefined],
  ['1 cp a cada 12h', '1 CP, que são 0,1 FR'],
  ['1 cp/12h', '1 CP, que são 0,1 FR'],
  ['1 a 1 1/2 comp', undefined],
  ['10/2 cp', undefined],
  ['2 un', '2 CP, que são 0,2 FR'],
  ['20 UI em 1 L de soro', undefined],
  ['20 UI no soro 0,9% 1 L', undefined],
  ['em jejum, 1 comprimido', '1 CP, que são 0,1 FR'],
  ['3 g/500 mL de soro', undefined],
  ['3 g (500 mL SF)', undefined],
  ['2 mL (por kg)', undefined],
  ['10 mL/h', undefined],
  ['5 mL, depois 10 mL', undefined],
  ['1 frasco (10 mL)', undefined],
  ['25 mg/kg 2,5 mL, 12/12h por 3 a 5 dias', '2,5 ML, que são 0,05 FR'],
  ['dipirona 25mg/kg iv 2,5ml', '2,5 ML, que são 0,05 FR'],
  ['dipirona 10 mL + buscopan 5 mL', undefined],
  ['1 comprimido de 20 mg 2x ao dia', '1 CP, que são 0,1 FR'],
  ['50 mg/mL - 10 mL no total', '10 ML, que são 0,2 FR'],
  ['3 g em bolus (30 mL)', '30 ML, que são 0,6 FR'],
  ['0,5 mL na veia, avisar se vomitar', '0,5 ML, que são 0,01 FR'],
  ['0,5 mL p/ dor (ordem por telefone)', '0,5 ML, que são 0,01 FR'],
  ['25 mg/kg = 0,5 mL, avisar se vomitar', '0,5 ML, que são 0,01 FR'],
  ['25 mg/kg (500 mL glicofisiológico)', undefined],
  ['1 mL às 14:00 se febre acima de 39,5', '1 ML, que são 0,02 FR'],
  ['25mg/kg/IV/TID = 0,5mL', '0,5 ML, que são 0,01 FR'],
  ['1 cp 12/12', '1 CP, que são 0,1 FR'],
  ['3 mL por via nasogástrica', '3 ML, que são 0,06 FR'],
  ['1 cp/dia c/ comida', '1 CP, que são 0,1 FR'],
  ['25 mg/kg (10 mL SF)', undefined],
  ['2 mL p/ cada 10 kg', undefined],
  ['2 mL em cada lado', undefined],
  ['1 comprimido hoje, amanhã metade', undefined],
  ['3 g (500 mL glicofisiológico)', undefined],
  ['25 mg/kg diluído em soro (500 mL)', undefined],
  ['25 mg/kg,2 mL', undefined],
  ['2/3 mL', undefined],
  ['2,5,5 mL', undefined],
  ['2 mL em bolus, manutenção 1 mL/h', undefined],
  ['10 mL dividido manhã e noite', undefined],
  ['2 mL nos joelhos', undefined],
  ['10 mL da solução diluída', undefined],
  ['10 mL da dipirona', '10 ML, que são 0,2 FR'],
  ['10 mL até efeito', undefined],
])('of what visits also sell by the millilitre or the tablet, "%s" takes %s', (doseText, taken) => {
  const saleUnits = [
    { id: 'u1', saleUnit: 'UN', conversionFactorToBase: 1, price: 63, isDefault: true },
    { id: 'u2', saleUnit: 'ML', conversionFactorToBase: 50, price: 2.6 },
    { id: 'u3', saleUnit: 'CP', conversionFactorToBase: 10, price: 9.2 },
  ];
  const dipyrone = normalizeProduct({ id: 'p1', name: 'Dipirona', stockUnit: 'FR', saleUnits });
  const [choice] = listCatalogChoices({ products: [dipyrone], services: [], exams: [] });
  // Of a whole box left as the quantity it is said, and also once the order is saved.
  const task = readTask(aTask({ title: 'Dipirona', doseText, unit: 'FR', quantity: '0,7' }));
  // 0,7 of a bottle fits none of the measured doses, so whatever could be measured has to bring
  // the hint.
  const said = taken && `Atenção: a dose diz ${taken}, a quantidade 0,7 FR.`;
  expect(findOtherDose(task, choice)).toBe(said);
  // warnOfOrder puts a space before the same sentence, so that it can follow the message about the
  // saved tasks.
  expect(warnOfOrder(task, choice)).toBe(said ? ` ${said}` : '');
});
