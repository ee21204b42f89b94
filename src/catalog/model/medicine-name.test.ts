/*
 * Runs pairs of what somebody wrote and a registered name through `isCalled`, some of which must
 * match and some of which must not.
 */
import { expect, it } from 'vitest';
import { isCalled } from './medicine-name.ts';

// "Fenilbutazona" and "Phenylbutazone" meet at "fenilbutazon". "Prednisona" is looked for as
// "prednison", which "prednisolone" does not contain.
it.each([
  ['Flunixina injetável', 'Flunixina 50 mg/mL', true],
  ['Omeprazol pasta', 'Flunixina 50 mg/mL', false],
  ['Cloridrato de tramadol', 'Tramadol 50 mg', true],
  ['Cloridrato de cetamina', 'Cloridrato de xilazina 2%', false],
  ['Vitamina K', 'Vitamina B12', false],
  ['Vitamina K', 'Vitamina C', false],
  ['Vitamina E', 'Banamine', false],
  ['Vitamina E', 'Vitamina E + selênio', true],
  ['Soro', 'Soro fisiológico', true],
  ['Flunixina meglumina', 'Flunixin Meglumine', true],
  ['Fenilbutazona', 'Phenylbutazone', true],
  ['Cetamina', 'Ketamine', true],
  ['Prednisona', 'Prednisolone', false],
])('"%s" written over "%s" means the same medicine: %s', (written, name, isSame) => {
  expect(isCalled(written, [name])).toBe(isSame);
});
