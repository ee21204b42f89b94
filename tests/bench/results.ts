import type { TestInfo } from '@playwright/test';
import type { Timings } from './compare.ts';

export interface Result {
  what: string;
  figure: string;
  /** How many times what it is compared with. */
  ratio?: number;
  comparedWith?: string;
  /** The highest ratio that is acceptable. */
  limit?: number;
}

const ANNOTATION = 'bench';

/** Hands a line to the table at the end. */
export function report(test: TestInfo, result: Result): void {
  test.annotations.push({ type: ANNOTATION, description: JSON.stringify(result) });
}

export function reportTimings(
  test: TestInfo,
  what: string,
  { ours, raw }: Timings,
  details: Partial<Result> = {},
) {
  report(test, {
    what,
    figure: formatMilliseconds(ours),
    ratio: ours / raw,
    comparedWith: `${formatMilliseconds(raw)} for the raw database`,
    ...details,
  });
}

export function readResults(annotations: TestInfo['annotations']): Result[] {
  return annotations
    .filter(({ type }) => type === ANNOTATION)
    .map(({ description }) => JSON.parse(description ?? ''));
}

export function formatMilliseconds(milliseconds: number): string {
  return `${milliseconds.toFixed(milliseconds < 10 ? 1 : 0)} ms`;
}
