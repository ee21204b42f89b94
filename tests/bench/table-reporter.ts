import type { FullResult, Reporter, TestCase, TestResult } from '@playwright/test/reporter';
import { type Result, readResults } from './results.ts';

/** Prints what was measured as one table, once everything is. */
export default class TableReporter implements Reporter {
  private readonly results: Result[] = [];

  onTestBegin({ title }: TestCase): void {
    console.log(`Measuring ${title} …`);
  }

  onTestEnd({ title }: TestCase, { annotations, error }: TestResult): void {
    if (error) console.error(`${title}: ${error.stack ?? error.message}`);
    this.results.push(...readResults(annotations));
  }

  onError({ stack, message }: { stack?: string; message?: string }): void {
    console.error(stack ?? message);
  }

  onEnd(_result: FullResult): void {
    const lines = this.results.map(({ what, figure, ratio, comparedWith = '', limit = Infinity }) => {
      const isOver = ratio !== undefined && ratio > limit;
      return [
        what,
        figure,
        ratio === undefined ? '' : `${ratio.toFixed(ratio < 10 ? 1 : 0)}×`,
        `${comparedWith}${isOver ? `  ← more than ${limit}×` : ''}`,
      ] as const;
    });
    const width = (column: 0 | 1 | 2) => Math.max(0, ...lines.map((line) => line[column].length));
    console.log('');
    for (const [what, figure, ratio, comparedWith] of lines) {
      console.log(
        [what.padEnd(width(0)), figure.padStart(width(1)), ratio.padStart(width(2)), comparedWith]
          .join('  ')
          .trimEnd(),
      );
    }
  }
}
