/*
 * Checks which animal the measured vital signs belong to after the choice of animals changes. A
 * form is opened for one encounter, measurements are laid over it, and the partial form returned
 * for a new choice is merged back in, as the next step reads from the merged form.
 */
import { anEncounter } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { buildAnimalSelection } from './animal-selection.ts';
import { encounterToForm, readVitalSigns } from './encounter-form.ts';

const measured = (animalId: string) => ({
  [`vitalSigns.${animalId}.fc`]: '42',
  [`vitalSigns.${animalId}.currentWeightKg`]: '455,5 kg',
});

it.each([
  ['takes the place of the one that was chosen by mistake', ['lua'], 42],
  ['is seen as well', ['lia', 'lua'], null],
  ['comes with a third', ['lua', 'sol'], null],
])('an animal that %s has the heart rate %j %s', (_how, animalIds, fc) => {
  const opened = encounterToForm(anEncounter({ animalIds: ['lia'], animalNames: ['Lia'] }));
  const form = Object.assign(opened, measured('lia'));
  const chosen = Object.assign(form, buildAnimalSelection(form, [], animalIds));
  // Where fc is null, so is the expected weight, for null && 455.5 is null.
  expect(readVitalSigns(chosen, 'lua')).toMatchObject({ fc, currentWeightKg: fc && 455.5 });
});

it('an animal that was measured itself keeps that', () => {
  const opened = encounterToForm(anEncounter({ animalIds: ['lua'] }));
  // The signs of lua stay in the form while lia is chosen, so copying from the unmeasured lia
  // would wipe them.
  const form = Object.assign(opened, measured('lua'), { animalIds: ['lia'] });
  const chosen = Object.assign(form, buildAnimalSelection(form, [], ['lua']));
  expect(readVitalSigns(chosen, 'lua')).toMatchObject({ fc: 42 });
});

it('an animal that was chosen by mistake, and is then seen as well, is measured itself', () => {
  const opened = encounterToForm(anEncounter({ animalIds: ['lia'] }));
  const form = Object.assign(opened, measured('lia'));
  // The first choice moves the signs to lua and empties those of lia, which is why lia comes back
  // blank.
  for (const animalIds of [['lua'], ['lua', 'lia']])
    Object.assign(form, buildAnimalSelection(form, [], animalIds));
  expect(readVitalSigns(form, 'lua')).toMatchObject({ fc: 42 });
  expect(readVitalSigns(form, 'lia')).toMatchObject({ fc: null, currentWeightKg: null });
});

it('an animal that is registered first, and then takes the place of another, has what was measured', () => {
  const opened = encounterToForm(anEncounter({ animalIds: ['lia'] }));
  const form = Object.assign(opened, measured('lia'));
  Object.assign(form, buildAnimalSelection(form, [], ['lia', 'lua']));
  expect(readVitalSigns(form, 'lua')).toMatchObject({ fc: null });
  // Being named as registered, lua no longer counts as seen before, so it can still take lia's
  // place.
  Object.assign(form, buildAnimalSelection(form, [], ['lua'], ['lua']));
  expect(readVitalSigns(form, 'lua')).toMatchObject({ fc: 42, currentWeightKg: 455.5 });
});
