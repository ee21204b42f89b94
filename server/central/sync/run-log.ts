import type { Table } from '../journal/table.ts';

/** One push request, as the sync centre lists it. */
export interface Run {
  id: string;
  trigger: string;
  acceptedItems: number;
  conflictItems: number;
  failedItems: number;
  startedAt: string;
  finishedAt: string;
}

const KEPT_RUNS = 20;

export class RunLog {
  readonly #runs: Table<Run>;

  constructor(runs: Table<Run>) {
    this.#runs = runs;
  }

  listNewestFirst(): Run[] {
    return [...this.#runs.values()].sort((a, b) => Number(b.id) - Number(a.id));
  }

  add(run: Omit<Run, 'id'>): void {
    const number = Number(this.listNewestFirst()[0]?.id ?? 0) + 1;
    // The new run takes the oldest one's place.
    this.#runs.put(String(number % KEPT_RUNS), { id: String(number), ...run });
  }
}
