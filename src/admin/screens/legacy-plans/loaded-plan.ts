import type { Refusal } from '@/lib/refusal.ts';

/** What a plan did, or would do, as the panel shows it. */
export interface PlanOutcome {
  groups: readonly FigureGroup[];
  /** How many records the plan names that this device doesn't have. */
  missing: number;
  /** "Reparo aplicado: …", for once it has been. */
  done: string;
}

interface FigureGroup {
  title: string;
  figures: readonly (readonly [label: string, value: string])[];
}

interface PlanTexts {
  /** For the question for the password. */
  stepUpReason: string;
  simulationFailed: string;
  check: string;
  /** What happens on confirming. */
  warning: string;
  apply: string;
  applyFailed: string;
  applied: string;
  appliedNote: string;
  /** What else to know once it is applied. */
  advice?: string;
}

/** A plan that was read from a file, of either kind. */
export interface LoadedPlan {
  planId: string;
  texts: PlanTexts;
  /** A dry run writes nothing. */
  run: (dryRun: boolean) => Promise<({ success: true } & PlanOutcome) | Refusal>;
}

export function headingOf({ dryRun }: { dryRun: boolean }): string {
  return dryRun ? 'O que vai acontecer' : 'O que foi feito';
}
