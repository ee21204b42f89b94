/*
 * Carries results from the tests to whoever prints them: each one is stored as JSON in an
 * annotation of the running test and parsed back from there.
 */
import { type TestInfo, test } from '@playwright/test';
import type { Timings } from './compare.ts';

/** A line of the table that stands at the end. */
export interface Result {
  what: string;
  figure: string;
  comparison?: {
    ratio: number;
    /** What the figure is a multiple of. */
    reference: string;
    /** The highest acceptable ratio. */
    limit?: number;
  };
}

const ANNOTATION = 'bench';

export function report(result: Result): void {
  // Works only while a test is running, since the annotations belong to it. They hold text, hence
  // the JSON.
  test.info().annotations.push({ type: ANNOTATION, description: JSON.stringify(result) });
}

export function reportTimings(
  what: string,
  { ours, raw }: Timings,
  { reference = 'the raw database doing the same', limit }: { reference?: string; limit?: number } = {},
): void {
  // With 30 ms of ours and 20 ms raw the ratio is 1.5; below 1 ours was quicker.
  report({
    what,
    figure: formatMilliseconds(ours),
    comparison: {
      ratio: ours / raw,
      reference: `${reference} (${formatMilliseconds(raw)})`,
      ...(limit !== undefined && { limit }),
    },
  });
}

export function readResults(annotations: TestInfo['annotations']): Result[] {
  return annotations
    .filter(({ type }) => type === ANNOTATION)
    .map(({ description = '' }) => JSON.parse(description));
}

export function formatMilliseconds(milliseconds: number): string {
  // 4.26 becomes "4.3 ms" and 42.6 becomes "43 ms".
  return `${milliseconds.toFixed(milliseconds < 10 ? 1 : 0)} ms`;
}
