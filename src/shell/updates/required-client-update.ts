import type { PlainObject } from '@/lib/values.ts';
import { WatchedValue } from '@/lib/watched-value.ts';

/*
 * The server's word that this version is too old for it. It comes with the reply to every push and lives as long
 * as the page.
 */
const isRequired = new WatchedValue(false);

export const isClientUpdateRequired = isRequired.read;
export const subscribeRequiredClientUpdate = isRequired.subscribe;

export function setRequiredClientUpdate(notice: PlainObject | null): void {
  isRequired.write(notice !== null);
}
