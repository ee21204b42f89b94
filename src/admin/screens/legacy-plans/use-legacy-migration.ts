/*
 * Leads a chosen plan file through reading, simulation, confirmation and application. Choosing a
 * file loads the plan and runs it dry at once; applying is possible only from the simulated phase
 * and after a step-up question. One state object carries the phase, plan and figures, and a
 * failure on the way turns it to `error` with a message.
 */
import { useState } from 'react';
import { isLegacyFinancialPlanText } from '@/admin/model/legacy-financial-plan.ts';
import { useCurrentUser } from '@/app/app-state.tsx';
import { attempt } from '@/app/outcomes.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { useStepUp } from '@/identity/widgets/step-up.tsx';
import { refuse } from '@/lib/refusal.ts';
import { showToast } from '@/ui/index.ts';
import { loadFinancialPlan } from './financial-plan.ts';
import type { LoadedPlan, PlanOutcome } from './loaded-plan.ts';
import { loadRepairPlan } from './repair-plan.ts';

interface LegacyMigrationState {
  phase: 'idle' | 'reading' | 'simulated' | 'applying' | 'applied' | 'error';
  fileName: string;
  plan: LoadedPlan | null;
  /** Of the simulation, then of the application. */
  outcome: PlanOutcome | null;
  errorMessage: string;
}

/**
 * Complete on purpose: a reset, or a newly chosen file, starts from this and so leaves nothing of
 * the plan before.
 */
const IDLE: LegacyMigrationState = {
  phase: 'idle',
  fileName: '',
  plan: null,
  outcome: null,
  errorMessage: '',
};

/** A plan's way from the file to the clinic's data: always tried first, applied only when the user agrees. */
export function useLegacyMigration() {
  const { user, permissions } = useCurrentUser();
  const requireStepUp = useStepUp();
  const [state, setState] = useState(IDLE);
  const canExecute = can(user, 'backup.migration.execute');

  // Merges into the current state and not the rendered one, because the handlers call it after
  // awaits, when their own `state` may be old.
  const change = (known: Partial<LegacyMigrationState>) => setState((current) => ({ ...current, ...known }));
  const showError = (errorMessage: string) => change({ phase: 'error', errorMessage });

  async function load(file: File): Promise<LoadedPlan> {
    const text = await file.text().catch(() => refuse('Não foi possível ler o arquivo escolhido.'));
    // The text itself decides the kind, not the file's name. Whatever isn't recognised as a
    // financial plan goes to the repair loader, whose validation turns down the rest.
    return isLegacyFinancialPlanText(text)
      ? loadFinancialPlan(text, permissions)
      : loadRepairPlan(text, permissions);
  }

  return {
    state,
    canExecute,
    reset: () => setState(IDLE),

    async handleFileSelected(file: File) {
      if (!canExecute) return;
      setState({ ...IDLE, phase: 'reading', fileName: file.name });
      const unreadable = 'O arquivo não pôde ser lido.';
      const plan = await attempt(() => load(file), unreadable, undefined, showError);
      // `showError` has already been handed to `attempt`, so there is nothing left to report here.
      if (!plan) return;
      const { simulationFailed } = plan.texts;
      const outcome = await attempt(() => plan.run(true), simulationFailed, undefined, showError);
      if (outcome) change({ phase: 'simulated', plan, outcome });
    },

    async handleApply() {
      const { plan, phase } = state;
      // The plan stays in the state after it was applied or has failed, so the phase has to be
      // checked too; otherwise it could be run again without a new simulation.
      if (!plan || !canExecute || phase !== 'simulated') return;
      // Asked before the phase changes: whoever declines is back at the simulated figures and may
      // try again.
      if (!(await requireStepUp(plan.texts.stepUpReason))) return;
      change({ phase: 'applying' });
      const outcome = await attempt(() => plan.run(false), plan.texts.applyFailed, undefined, showError);
      if (!outcome) return;
      change({ phase: 'applied', outcome });
      showToast(outcome.done, 'success');
    },
  };
}
