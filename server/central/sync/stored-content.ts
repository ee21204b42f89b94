import { isNonBlankText, type PlainObject } from '@/lib/values.ts';
import type { EncounterNumbers } from './encounter-numbers.ts';
import type { PushedEvent } from './envelope.ts';

/** What the record holds after the event; devices take it over whole. */
export function contentAfter(
  event: PushedEvent,
  before: PlainObject,
  numbers: EncounterNumbers,
): PlainObject {
  const content = { ...keptFields(event, before), ...event.record };
  if (event.operation === 'delete') content['deletedAt'] ??= event.deletedAt;
  if ('syncStatus' in content) content['syncStatus'] = 'synced';
  const number = content['encounterNumber'];
  if (event.type === 'encounters' && isNonBlankText(number)) {
    content['encounterNumber'] = numbers.settle(event.id, number);
  }
  return content;
}

function keptFields({ operation, type }: PushedEvent, before: PlainObject): PlainObject {
  // Some deletions carry little more than the identifier.
  if (operation === 'delete') return before;
  // Logos too large for an event are left out of it; a removed one is sent as null.
  if (type === 'company') return { logoA: before['logoA'], logoB: before['logoB'] };
  return {};
}
