/*
 * Turns the text of a legacy repair plan into a `LoadedPlan`, the counterpart for repairs of what
 * the financial loader builds. Validation happens once, on loading; `run` then passes the same
 * parsed plan to the use case, whether it simulates or applies. The answer becomes two groups of
 * figures, one for the run and one for the contents of the file.
 */
import type { LegacyRepairResult } from '@/admin/model/legacy-repair.ts';
import { type LegacyRepairPlanSummary, validateLegacyRepairPlan } from '@/admin/model/legacy-repair-plan.ts';
import { migrationUseCases } from '@/container/admin.ts';
import { formatCount, formatCurrencyBRL } from '@/lib/formats.ts';
import { refuse } from '@/lib/refusal.ts';
import { headingOf, type LoadedPlan, type PlanOutcome } from './loaded-plan.ts';

export function loadRepairPlan(text: string, userPermissions: readonly string[]): LoadedPlan {
  const reading = validateLegacyRepairPlan(text);
  // Ends the loading with the validator's own reason, so the user reads what is wrong with the
  // file and no use case is reached.
  if (!reading.ok) refuse(reading.reason);
  const { plan, summary } = reading;
  return {
    planId: plan.planId,
    texts: {
      stepUpReason: 'Aplicar o reparo da importação de dados legados',
      simulationFailed: 'Falha ao simular o reparo.',
      check: 'Confira os números acima antes de continuar.',
      warning:
        'Nada foi gravado até aqui. Ao confirmar, os atendimentos são corrigidos e as cópias saem de circulação (ficam guardadas, com o motivo registrado). O sistema pedirá sua senha.',
      apply: 'Aplicar reparo',
      applyFailed: 'Falha ao aplicar o reparo.',
      applied: 'Reparo aplicado',
      appliedNote: 'Os dados já estão corrigidos neste dispositivo e entraram na fila de sincronização.',
      advice:
        'A fila sobe sozinha, aos poucos. Deixe o aplicativo aberto e conectado até o contador de pendências zerar — ver um número alto de pendências logo depois do reparo é esperado.',
    },
    async run(dryRun) {
      // `userPermissions` are those given when the file was loaded, for the application as well as
      // for the simulation.
      const answer = await migrationUseCases.repairMarendoImport.execute({ plan, dryRun, userPermissions });
      // `describe` is called for a success alone, since a refusal carries no result to take
      // figures from.
      return answer.success ? { success: true, ...describe(answer.result, summary) } : answer;
    },
  };
}

/**
 * The first group comes from the run and its heading turns with `dryRun`. The second is read from
 * the file's summary, so it is the same before and after applying and gives the user something to
 * hold the run's numbers against. Records that weren't found don't fail the run: three entries in
 * `skippedNotFound` give `missing: 3` and a warning in the panel, an empty list gives 0 and none.
 */
function describe(result: LegacyRepairResult, summary: LegacyRepairPlanSummary): PlanOutcome {
  return {
    groups: [
      {
        title: headingOf(result),
        figures: [
          ['Atendimentos corrigidos', formatCount(result.encountersFixed)],
          ['Grupos consolidados', formatCount(result.encountersMerged)],
          ['Cópias removidas', formatCount(result.duplicatesRemoved)],
          ['Atendimentos criados', formatCount(result.encountersCreated)],
          ['Itens reescritos', formatCount(result.itemsRewritten)],
          ['Itens antigos removidos', formatCount(result.itemsRemoved)],
          ['Deslocamentos restaurados', formatCount(result.kmRestored)],
          ['Atendimentos que ganham animal', formatCount(result.animalsLinked)],
          ['Cadastros de animal completados', formatCount(result.animalsEnriched)],
        ],
      },
      {
        title: 'O que o arquivo traz',
        figures: [
          ['Valor dos itens do plano', formatCurrencyBRL(summary.plannedItemsTotal)],
          ['Quilometragem do plano', `${formatCount(summary.plannedKmTotal)} km`],
          ['Atendimentos com deslocamento', formatCount(summary.encountersWithKm)],
          ['Correções no arquivo', formatCount(summary.fixes)],
          ['Consolidações no arquivo', formatCount(summary.merges)],
          ['Atendimentos novos no arquivo', formatCount(summary.creates)],
        ],
      },
    ],
    missing: result.skippedNotFound.length,
    done: `Reparo aplicado: ${result.encountersCreated} atendimentos criados, ${result.encountersFixed} corrigidos.`,
  };
}
