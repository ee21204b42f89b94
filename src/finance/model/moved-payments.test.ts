/*
 * Checks how `nameCopies` pairs copied payments with entered ones, reading each result through
 * `enteredIdOf`. The `paid` helper gives all payments one day, so pairing hinges on notes, ids and
 * `enteredAs`.
 */
import { expect, it } from 'vitest';
import { aPayment } from '../../../tests/support/records.ts';
import { enteredIdOf, nameCopies } from './moved-payments.ts';

const note = 'Reaproveitado da cobrança old após reabertura do lote.';
const paid = (id: string, chargeId: string, notes = '') =>
  aPayment({ id, chargeId, notes, receivedAt: '2026-03-10', createdAt: '2026-03-10' });

// The note holds " old", so x takes a and y takes the next one, b; z has no note and stays itself;
// `d_carried` matches by id despite its amount.
it('knows the copies of earlier programs by the charge that they name, each as one payment', () => {
  const movedOnceMore = { ...paid('y', 'new', note), enteredAs: 'first copy' };
  const inPart = { ...paid('d_carried', 'new'), amount: 1 };
  const counted = [paid('x', 'new', note), movedOnceMore, paid('z', 'new'), inPart];
  const entered = ['a', 'b', 'c', 'd'].map((id) => paid(id, 'old'));
  expect(nameCopies(counted, entered).map(enteredIdOf)).toEqual(['a', 'b', 'z', 'd']);
});

it('knows one payment again that two programs moved, whichever bill stands', () => {
  const earlier = paid('x', 'there', note);
  const named = { ...paid('a_on_here', 'here', note), enteredAs: 'a' };
  expect(nameCopies([earlier], [named]).map(enteredIdOf)).toEqual(['a']);
  expect(nameCopies([named], [earlier]).map(enteredIdOf)).toEqual(['x']);
  // Both sides have `enteredAs` now, so equal notes no longer pair them.
  const another = { ...named, id: 'b_on_there', enteredAs: 'b' };
  expect(nameCopies([another], [named]).map(enteredIdOf)).toEqual(['b']);
});
