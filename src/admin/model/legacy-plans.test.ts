/*
 * Hands plan files to the two readers as JSON text, the way a chosen file would arrive, and checks
 * the summary of what is accepted or the reason of what is refused. The objects shared by the
 * cases are spread first and then overridden, so a case shows just the members that matter to it.
 * Refusals are matched on a part of the message, which has to name the place of the fault.
 */
import { describe, expect, it } from 'vitest';
import { isLegacyFinancialPlanText, validateLegacyFinancialPlan } from './legacy-financial-plan.ts';
import { validateLegacyRepairPlan } from './legacy-repair-plan.ts';

const item = {
  type: 'service',
  catalogItemId: 's1',
  catalogItemName: 'Consulta',
  quantity: 2,
  unitPrice: 50,
};
const creation = {
  id: 'e9',
  encounterNumber: 'ATD-2025-00009',
  clientId: 'c1',
  clientName: 'Ana',
  encounterDate: '2025-03-10',
  animalIds: [],
  kmRidden: 0,
  kmRateApplied: 0,
  items: [item],
};
/**
 * The reader insists on these lists even when they are empty; a case below replaces one with null
 * to show it.
 */
const repair = { planId: 'reparo-1', fixes: [], merges: [], creates: [] };

describe('a repair plan', () => {
  it('is read with what it will do', () => {
    // The kilometres are -5 from the fix, 30 from the merge and 0 from the creation, which makes
    // 25 in total, and only the 30 counts as an encounter with kilometres. The two duplicates are
    // e3 and e4.
    const plan = {
      ...repair,
      fixes: [{ encounterId: 'e1', kmRidden: -5, items: [item], addItems: [item] }],
      merges: [{ keepEncounterId: 'e2', dropEncounterIds: ['e3', 'e4'], fix: { kmRidden: 30 } }],
      creates: [creation],
    };
    // A member that the reader does not know, such as the author, is no reason to refuse the plan.
    expect(validateLegacyRepairPlan(JSON.stringify({ ...plan, author: 'Ana' }))).toMatchObject({
      ok: true,
      plan: { planId: 'reparo-1', fixes: [{ kmRidden: -5 }] },
      summary: {
        fixesRewritingItems: 1,
        duplicatesToRemove: 2,
        plannedItemsTotal: 200,
        plannedKmTotal: 25,
        encountersWithKm: 1,
      },
    });
  });

  // Each row pairs a part of the expected reason with the plan that causes it. Negative kilometres
  // are refused in a creation, though the fix above may carry them.
  it.each<[string, unknown]>([
    ['Este é um arquivo de BACKUP, não um plano', { stores: {}, meta: {} }],
    ['O plano não tem planId', { ...repair, planId: ' ' }],
    ['O plano não tem a lista "merges".', { ...repair, merges: null }],
    ['fixes[0].animalIds deveria ser', { ...repair, fixes: [{ encounterId: 'e1', animalIds: [7] }] }],
    [
      'merges[0]: o atendimento mantido também está na lista de remoção.',
      { ...repair, merges: [{ keepEncounterId: 'e1', dropEncounterIds: ['e1'], fix: {} }] },
    ],
    ['creates[1].id "e9" está repetido no plano.', { ...repair, creates: [creation, creation] }],
    ['creates[0].kmRidden precisa ser', { ...repair, creates: [{ ...creation, kmRidden: -5 }] }],
    [
      'creates[0].items[0].catalogItemId está vazio — todo item',
      { ...repair, creates: [{ ...creation, items: [{ ...item, catalogItemId: '' }] }] },
    ],
    ['animalEnrichments[0].animalId está vazio.', { ...repair, animalEnrichments: [{}] }],
  ])('is refused: %s', (reason, plan) => {
    expect(validateLegacyRepairPlan(JSON.stringify(plan))).toEqual({
      ok: false,
      reason: expect.stringContaining(reason),
    });
  });
});

/**
 * Nothing received and status open agree with each other, so a case can break one rule at a time.
 * It has no encounter number, which the reader does not demand.
 */
const receivable = {
  encounterId: 'e1',
  clientId: 'c1',
  clientName: 'Ana',
  totalAmount: 100,
  paidAmount: 0,
  status: 'open',
  dueAt: '2025-03-10',
};
/**
 * The last part decides the sum: 33.34 completes 100, while 33.33 leaves 99.99.
 */
const thirds = (last: number) =>
  [33.33, 33.33, last].map((amount) => ({ amount, dueAt: '2025-03-10', paid: false }));
const readEntry = (known: object) =>
  validateLegacyFinancialPlan(JSON.stringify({ planId: 'f1', entries: [{ ...receivable, ...known }] }));

describe('a financial plan', () => {
  it('is told from any other file', () => {
    // Text that cannot be parsed must answer false like the others, not throw.
    expect(['{"entries":[]}', '{"entries":{}}', '[]', 'x'].map(isLegacyFinancialPlanText)).toEqual([
      true,
      false,
      false,
      false,
    ]);
  });

  it('adds up in cents', () => {
    expect(readEntry({ installments: thirds(33.34) })).toMatchObject({
      ok: true,
      summary: { totalAmount: 100, open: 1, installmentPlans: 1, plannedInstallments: 3 },
    });
  });

  it.each<[string, object]>([
    ['Título 1: as parcelas somam R$ 99.99 e o título é R$ 100.00.', { installments: thirds(33.33) }],
    ['Título 1: "totalAmount" ausente ou não positivo.', { totalAmount: 0.001 }],
    ['Título 1: recebido (R$ 100.01) maior que o total (R$ 100.00).', { paidAmount: 100.01 }],
    ['Título 1: marcado como pago mas o recebido não fecha com o total.', { status: 'paid' }],
    ['Título 1: tem valor recebido mas não tem "paidAt".', { status: 'partial', paidAmount: 1 }],
    ['Título 1, parcela 1: marcada como recebida mas', { installments: [{ ...thirds(1)[0], paid: true }] }],
  ])('is refused: %s', (reason, known) => {
    // The comparison is exact, so a refusal may not carry a plan or a summary along.
    expect(readEntry(known)).toEqual({ ok: false, reason: expect.stringContaining(reason) });
  });
});
