/*
 * Measures typing into two choice fields of one signed-in session: the animal in a new
 * vaccination, then the owner in a new animal. Both forms are opened just for their field, and
 * neither is saved.
 */
import { test } from '@playwright/test';
import { withClinicAtWork } from './clinic-at-work.ts';
import { reportLetters } from './typing.ts';

test('the choice of an animal and of a client', async () => {
  await withClinicAtWork(async (page) => {
    await page.getByRole('button', { name: 'Abrir módulo Vacinas' }).click();
    await page.getByRole('button', { name: 'Registrar vacina' }).first().click();
    const animal = page.getByRole('combobox', { name: 'Animal' });
    await reportLetters('the choice among all animals', animal, ['est', 'boa v', 'tro']);
    // Closes the vaccination without saving it, so that the way to the next module is free.
    await page.getByRole('dialog').getByRole('button', { name: 'Cancelar' }).click();

    await page.getByRole('button', { name: 'Abrir módulo Animais' }).click();
    await page.getByRole('button', { name: 'Novo animal' }).first().click();
    const owner = page.getByRole('combobox', { name: 'Proprietário' });
    await reportLetters('the choice among all clients', owner, ['sou', 'boa v', 'cam']);
  });
});
