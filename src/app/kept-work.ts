import { useSyncExternalStore } from 'react';
import { WatchedValue } from '@/lib/watched-value.ts';

const kept = new Set<{ forget: () => void }>();

/**
 * Work that nothing stores yet, such as an invoice whose lines somebody is linking: it outlasts leaving its screen, but
 * neither the page nor the person. Keep it outside the component.
 */
export class KeptWork<Work> extends WatchedValue<Work> {
  private readonly begin: () => Work;

  constructor(begin: () => Work) {
    super(begin());
    this.begin = begin;
    kept.add(this);
  }

  change(change: (work: Work) => Work): void {
    this.write(change(this.read()));
  }

  forget(): void {
    this.write(this.begin());
  }
}

export function useKeptWork<Work>(work: KeptWork<Work>): Work {
  return useSyncExternalStore(work.subscribe, work.read);
}

/** Whoever comes next finds nobody else's. */
export function forgetWork(): void {
  for (const work of kept) work.forget();
}
