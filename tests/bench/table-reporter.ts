/*
 * Collects the measurements of each finished test and prints them as one aligned table when the
 * run ends. Tests hand their figures over as annotations, which `readResults` turns into rows, and
 * the rows gather in `results` until `onEnd`.
 */
import type { Reporter, TestCase, TestError, TestResult } from '@playwright/test/reporter';
import { type Result, readResults } from './results.ts';

/** Prints what was measured as one table, once everything is. */
export default class TableReporter implements Reporter {
  private readonly results: Result[] = [];

  printsToStdio(): boolean {
    return true;
  }

  onTestBegin({ title }: TestCase): void {
    console.log(`Measuring ${title} …`);
  }

  onTestEnd(_test: TestCase, { annotations, errors }: TestResult): void {
    for (const error of errors) this.onError(error);
    this.results.push(...readResults(annotations));
  }

  onError({ stack, message }: TestError): void {
    console.error(stack ?? message);
  }

  onEnd(): void {
    const lines = this.results.map(toColumns);
    // A row without a comparison has two columns, so a missing one counts as width 0. The leading
    // 0 keeps the width finite when nothing was measured.
    const [first = 0, second = 0, third = 0] = [0, 1, 2].map((column) =>
      Math.max(0, ...lines.map((line) => line[column]?.length ?? 0)),
    );
    console.log('');
    for (const [what = '', figure = '', ratio = '', reference = ''] of lines) {
      const columns = [what.padEnd(first), figure.padStart(second), ratio.padStart(third), reference];
      console.log(columns.join('  ').trimEnd());
    }
  }
}

function toColumns({ what, figure, comparison }: Result): string[] {
  if (!comparison) return [what, figure];
  const { ratio, reference, limit = Number.POSITIVE_INFINITY } = comparison;
  // A ratio of 1.5 with limit 1 prints as "1.50 ×" and adds ", but should be at most 1 ×". Without
  // a limit nothing is added.
  const excess = ratio > limit ? `, but should be at most ${limit} ×` : '';
  return [what, figure, `${ratio.toFixed(ratio < 10 ? 2 : 0)} ×`, `${reference}${excess}`];
}
