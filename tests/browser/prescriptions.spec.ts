/*
 * Follows one controlled prescription through the application, from a new client and horse to the
 * printed paper. The steps depend on each other: the missing weight causes the refusal, the
 * refusal leads to the animal's record, and the weight entered there yields the calculated dose.
 * The page is closed in between, so the draft has to come back from storage. At the end, a weight
 * taken in the visit must win over the registered one.
 */
import { expect, type Page, test } from '@playwright/test';
import { enterNewClinic } from './first-access.ts';
import { press } from './page-parts.ts';

/** A visit of a horse that a prescription can be written for, except that its weight isn't known. */
async function beginVisit(page: Page): Promise<void> {
  // The steps follow the screens in order, as each press opens the one that the next line needs.
  // The visit ends up with one horse and no weight.
  await press(page, 'Abrir módulo Atendimentos');
  await press(page, 'Novo atendimento');
  await press(page, 'Iniciar atendimento');
  await press(page, 'Novo cliente');
  await page.getByLabel('Nome / Razão social').fill('Haras Boa Vista');
  // With its 0, the same phone entered at the desk would be another client's.
  await page.getByLabel('Telefone').pressSequentially('015 99731-4420');
  // The field formats while keys are pressed and drops the leading 0.
  await expect(page.getByLabel('Telefone')).toHaveValue('(15) 99731-4420');
  await press(page, 'Continuar');
  await page.getByLabel('Cidade').fill('Itu');
  await press(page, 'Cadastrar cliente');
  await press(page, 'Adicionar animais');
  await press(page, 'Cadastrar novo animal');
  const horse = page.getByRole('dialog');
  await horse.getByLabel('Nome').fill('Estrela');
  await horse.getByLabel('Espécie').fill('Equino');
  await horse.getByLabel('Raça').fill('Crioulo');
  await horse.getByLabel('Pelagem').fill('Baia');
  await press(page, 'Continuar');
  await press(page, 'Continuar para revisão');
  await press(page, 'Salvar animal');
  // The animal just saved is already selected, which the count of 1 in the button shows.
  await page.getByRole('button', { name: /^Confirmar \(1\)/ }).click();
}

/**
 * Expects the animal's record to be reachable from the current screen. It returns after the
 * confirmation is visible, so a caller may close the page without cutting off the save.
 */
async function weigh(page: Page, horse: string, kilos: string): Promise<void> {
  await press(page, `Abrir ficha de ${horse}`);
  await press(page, 'Editar cadastro');
  await press(page, '2. Clínica');
  await page.getByLabel('Peso (kg)').fill(kilos);
  await press(page, '3. Foto e revisão');
  await press(page, 'Salvar animal');
  await expect(page.getByText('Animal atualizado.')).toBeVisible();
}

test('a prescription says what is missing, outlasts the browser, and is printed and kept', async ({
  context,
  page,
}) => {
  // Set on the context, so it also holds for the page opened later and for the print window. No
  // real dialog gets in the way.
  await context.addInitScript(() => {
    window.print = () => {};
  });
  await enterNewClinic(page);
  await beginVisit(page);
  await press(page, 'Receituário');
  const dialog = page.getByRole('dialog', { name: 'Emitir receituário' });
  await dialog.getByLabel('Tipo de receita').selectOption('controlado');
  await dialog.getByLabel('Fármaco ou nome comercial').fill('Fenobarbital');
  await dialog.getByLabel('Concentração').fill('40 mg/mL');
  await dialog.getByLabel('Forma farmacêutica').fill('solução oral');
  await dialog.getByLabel('Dose de referência').fill('2 mg/kg');
  await dialog.getByLabel('Frequência').fill('a cada 12 horas');
  await dialog.getByLabel('Duração do tratamento').fill('5 dias');
  await press(dialog, 'Emitir e imprimir');
  // One alert has to name both gaps, the weight and the total quantity, rather than stop at the
  // first.
  const refusal = dialog.getByRole('alert').first();
  await expect(refusal).toContainText('O peso do animal é obrigatório');
  await expect(refusal).toContainText('Medicamento 1: informe quantidade total do tratamento.');
  // A refused prescription must not have opened a print window.
  expect(context.pages()).toHaveLength(1);

  // The weight belongs to the animal. What is written so far waits, also for another day.
  await press(dialog, 'cadastro do animal');
  await weigh(page, 'Estrela', '400');
  await page.close();
  // A new page in the same context shares the stored data but nothing that the old page held in
  // memory.
  const later = await context.newPage();
  await later.goto('/');
  await press(later, 'Abrir módulo Atendimentos');
  // The dialog is expected to be open again without a press on `Receituário`.
  const restored = later.getByRole('dialog', { name: 'Emitir receituário' });
  await expect(restored.getByLabel('Fármaco ou nome comercial')).toHaveValue('Fenobarbital');
  // 2 mg/kg for 400 kg is 800 mg, and at 40 mg/mL that makes 20 mL.
  await expect(restored.getByText('Cálculo para Estrela: 20 mL')).toBeVisible();
  await press(restored, 'Usar');
  await restored.getByLabel('Quantidade total do tratamento').fill('2 frascos de 100 mL');
  // Another medicine may follow: nothing is handed out yet.
  await restored.getByLabel('Duração do tratamento').press('Enter');
  // The wait for the popup and the press start together, since the window may open before the
  // press has resolved.
  const [paper] = await Promise.all([later.waitForEvent('popup'), press(restored, 'Emitir e imprimir')]);
  await expect(paper.getByText('Administrar 20 mL — Via oral, a cada 12 horas, durante 5 dias.')).toHaveCount(
    2,
  );
  await expect(paper.getByText('2ª via — orientação ao responsável pelo animal')).toBeVisible();
  await paper.close();
  await expect(later.getByText(/^Receita REC-\d{4}-00001 emitida\.$/)).toBeVisible();
  await expect(restored).toBeHidden();

  await press(later, 'Receituário');
  // Issuing ends the draft: the form is empty again, and the prescription now stands in the list
  // of those issued.
  await expect(restored.getByLabel('Fármaco ou nome comercial')).toHaveValue('');
  await expect(restored.getByText(/^REC-\d{4}-00001 · Estrela · 1 medicamento/)).toBeVisible();

  // Weighed in the visit, the horse is dosed by that, whatever the register says.
  await press(restored, 'Cancelar');
  // 3800 is above the limit of 2000, so the dialog must stay closed and the message name the
  // range. The 380 entered next is accepted.
  await later.getByLabel('Peso Atual (kg)').fill('3800');
  await press(later, 'Receituário');
  await expect(later.getByText('Peso de Estrela: informe um valor de 0 a 2000.')).toBeVisible();
  await expect(restored).toBeHidden();
  await later.getByLabel('Peso Atual (kg)').fill('380');
  await press(later, 'Receituário');
  // The register still says 400 kg, so 380 shows that the weight of the visit was used.
  await expect(restored.getByText('380 kg (sinais vitais deste atendimento)')).toBeVisible();
});
