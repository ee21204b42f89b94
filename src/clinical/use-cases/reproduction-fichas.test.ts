/*
 * Checks that overlapping changes of a ficha are both kept, and that an unreadable number is
 * refused with an error for its field.
 */
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it } from 'vitest';
import { createCoverForm, createFichaForm, withCover } from '../model/reproduction-forms.ts';

it('keeps the covers that two windows record at once', async () => {
  const { reproductionFichas, reproducaoKV, outbox } = await openTestClinic();
  const created = await reproductionFichas.create({
    ...createFichaForm(),
    animalId: 'a1',
    animalNome: 'Lua',
  });
  if (!created.success) throw new Error(created.message);
  const { id } = created.ficha;
  // Both changes start from the same ficha. The second has to be applied to what the first stored,
  // or one cover would be lost.
  await Promise.all(
    ['Jasmim', 'Trovão'].map((garanhaoNome) =>
      reproductionFichas.change(id, (ficha) => withCover(ficha, { ...createCoverForm(), garanhaoNome })),
    ),
  );
  const covers = [{ garanhaoNome: 'Jasmim' }, { garanhaoNome: 'Trovão' }];
  expect(await reproducaoKV.get(id)).toMatchObject({ coberturas: covers });
  // Still a single entry after one creation and two changes, and it carries both covers.
  expect(await outbox.listAll()).toMatchObject([
    { type: 'sync.reproducao.upsert', payload: { record: { coberturas: covers } } },
  ]);
});

it('refuses numbers that it would have to guess', async () => {
  const { reproductionFichas } = await openTestClinic();
  // 'dois' is a word and not digits, so the form is refused instead of being stored with a guess.
  const form = { ...createFichaForm(), animalId: 'a1', partosPrevios: 'dois' };
  expect(await reproductionFichas.create(form)).toMatchObject({
    errors: { partosPrevios: 'Partos prévios: informe só o número.' },
  });
});
