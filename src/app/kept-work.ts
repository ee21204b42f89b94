import { useSyncExternalStore } from 'react';

const kept = new Set<{ forget: () => void }>();

/**
 * Work that nothing stores yet, such as an invoice whose lines somebody is linking: it outlasts leaving its screen, but
 * neither the page nor the person. Keep it outside the component.
 */
export class KeptWork<Work> {
  private readonly begin: () => Work;
  private work: Work;
  private readonly listeners = new Set<() => void>();

  constructor(begin: () => Work) {
    this.begin = begin;
    this.work = begin();
    kept.add(this);
  }

  readonly read = (): Work => this.work;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  change(change: (work: Work) => Work): void {
    this.work = change(this.work);
    for (const listener of this.listeners) listener();
  }

  forget(): void {
    this.change(this.begin);
  }
}

export function useKeptWork<Work>(work: KeptWork<Work>): Work {
  return useSyncExternalStore(work.subscribe, work.read);
}

/** Whoever comes next finds nobody else's. */
export function forgetWork(): void {
  for (const work of kept) work.forget();
}
