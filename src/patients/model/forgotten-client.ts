import type { PlainObject } from '@/lib/values.ts';
import { normalizeAnimal } from './animal.ts';
import { ANONYMIZED_CLIENT_NAME, withoutClientName, withoutPersonalData } from './anonymized-client.ts';
import { isOwnedBy, withOwner } from './owner-shares.ts';

/**
 * A copy of a record that waits to be sent, or for the user's choice, without what it says about the client;
 * null when it says nothing.
 */
export function forgetClient(kind: string, record: PlainObject, clientId: string): PlainObject | null {
  const owner = { id: clientId, name: ANONYMIZED_CLIENT_NAME };
  switch (kind) {
    case 'clients':
      return record['id'] === clientId ? withoutPersonalData(record) : null;
    case 'encounters':
      return record['clientId'] === clientId ? withoutClientName(record) : null;
    case 'animals': {
      const animal = normalizeAnimal(record);
      return isOwnedBy(animal, clientId) ? { ...withOwner(animal, clientId, owner) } : null;
    }
    default:
      return null;
  }
}
