import { median } from './median.ts';

/** Milliseconds. */
export interface Timings {
  ours: number;
  /** The raw database doing the same. */
  raw: number;
}

interface Comparison {
  ours: () => Promise<unknown>;
  raw: () => Promise<unknown>;
}

const RUNS = 15;

/** Both in turn, so that whatever else the machine does slows both down. */
export async function compare({ ours, raw }: Comparison): Promise<Timings> {
  const timings: Timings[] = [];
  for (let run = 0; run < RUNS; run += 1) timings.push({ ours: await timeOf(ours), raw: await timeOf(raw) });
  return medianTimings(timings);
}

export function medianTimings(timings: readonly Timings[]): Timings {
  return { ours: median(timings.map(({ ours }) => ours)), raw: median(timings.map(({ raw }) => raw)) };
}

export async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}
