import type { PlainObject } from '@/lib/values.ts';

/*
 * The server's word that this version is too old for it. It comes with the reply to every push and lives as long
 * as the page.
 */
let isRequired = false;
const listeners = new Set<() => void>();

export function setRequiredClientUpdate(notice: PlainObject | null): void {
  isRequired = notice !== null;
  for (const listener of listeners) listener();
}

export function isClientUpdateRequired(): boolean {
  return isRequired;
}

export function subscribeRequiredClientUpdate(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
