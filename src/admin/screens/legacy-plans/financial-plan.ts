/*
 * Turns the text of a legacy financial plan into a `LoadedPlan` the migration panel can show and
 * run. The text is validated once, and `run` holds on to that reading, so the simulation and the
 * later application work on the same plan. What the use case answers is then laid out as figures
 * beside the totals of the file itself.
 */
import {
  type LegacyFinancialPlanResult,
  type LegacyFinancialPlanSummary,
  validateLegacyFinancialPlan,
} from '@/admin/model/legacy-financial-plan.ts';
import { migrationUseCases } from '@/container/admin.ts';
import { formatCount, formatCurrencyBRL } from '@/lib/formats.ts';
import { refuse } from '@/lib/refusal.ts';
import { headingOf, type LoadedPlan, type PlanOutcome } from './loaded-plan.ts';

export function loadFinancialPlan(text: string, userPermissions: readonly string[]): LoadedPlan {
  const reading = validateLegacyFinancialPlan(text);
  // `refuse` doesn't return, so a bad text gives no `LoadedPlan` at all, and `plan` and `summary`
  // can be counted on below.
  if (!reading.ok) refuse(reading.reason);
  const { plan, summary } = reading;
  return {
    planId: plan.planId,
    texts: {
      stepUpReason: 'Aplicar o plano financeiro da importação de dados legados',
      simulationFailed: 'Falha ao simular o plano financeiro.',
      check: 'Confira o total dos títulos antes de continuar.',
      warning:
        'Nada foi gravado até aqui. Ao confirmar, os títulos, parcelas e pagamentos passam a existir no financeiro e entram nos relatórios. O sistema pedirá sua senha.',
      apply: 'Aplicar financeiro',
      applyFailed: 'Falha ao aplicar o plano financeiro.',
      applied: 'Financeiro aplicado',
      appliedNote: 'Os títulos já estão neste dispositivo e entraram na fila de sincronização.',
    },
    async run(dryRun) {
      const { applyMarendoFinancialPlan } = migrationUseCases;
      const answer = await applyMarendoFinancialPlan.execute({ plan, dryRun, userPermissions });
      // A refusal goes back unchanged, for the caller to report. Only a success is given figures.
      return answer.success ? { success: true, ...describe(answer.result, summary) } : answer;
    },
  };
}

function describe(result: LegacyFinancialPlanResult, summary: LegacyFinancialPlanSummary): PlanOutcome {
  const { created, updated, totalApplied } = result;
  // The applied total comes from the run, the other money figures from the file, so the two totals
  // may differ. If a plan bills 100 and 50 and the second visit is skipped, 100 is applied while
  // the file's figures stay as they were. `missing` is 0 because the use case counts a visit this
  // device lacks among the errors.
  return {
    groups: [
      {
        title: headingOf(result),
        figures: [
          ['Títulos criados', formatCount(created)],
          ['Títulos atualizados', formatCount(updated)],
          ['Já corretos (não tocados)', formatCount(result.skipped)],
          ['Erros', formatCount(result.errors)],
        ],
      },
      {
        title: 'Dinheiro',
        figures: [
          ['Total dos títulos', formatCurrencyBRL(totalApplied)],
          ['Total no arquivo', formatCurrencyBRL(summary.totalAmount)],
          ['Marcado como recebido', formatCurrencyBRL(summary.totalPaid)],
          [
            'Pagos / parciais / em aberto',
            [summary.paid, summary.partial, summary.open].map(formatCount).join(' / '),
          ],
        ],
      },
    ],
    missing: 0,
    done: `Financeiro aplicado: ${created} títulos criados, ${updated} atualizados, R$ ${totalApplied.toFixed(2)}.`,
  };
}
