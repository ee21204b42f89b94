import { CLIENT_ADDRESS_FIELDS, type Client } from './client.ts';

/** Name, type, status and the commercial terms stay those of the surviving client. */
export const CLIENT_MERGE_BACKFILL_FIELDS = [
  ...(['document', 'documentDigits', 'tradeName', 'phone', 'email'] as const),
  ...CLIENT_ADDRESS_FIELDS,
  ...(['recurringProcedure', 'notes'] as const),
] as const;

export type BackfilledField = (typeof CLIENT_MERGE_BACKFILL_FIELDS)[number] | 'whatsapp';

/** Null, missing, or a text of nothing but blanks. */
function isBlankValue(value: unknown): boolean {
  return String(value ?? '').trim() === '';
}

/**
 * Fills what the surviving client lacks from the one that goes. Gives the names of the fields it filled, and the
 * client itself when there was nothing to fill.
 */
export function backfillClient(
  target: Client,
  source: Client,
): { client: Client; backfilledFields: BackfilledField[] } {
  const client = { ...target };
  const backfilledFields: BackfilledField[] = [];
  for (const field of CLIENT_MERGE_BACKFILL_FIELDS) {
    if (!isBlankValue(target[field]) || isBlankValue(source[field])) continue;
    client[field] = source[field];
    backfilledFields.push(field);
  }
  if (!target.whatsapp && source.whatsapp) {
    client.whatsapp = true;
    backfilledFields.push('whatsapp');
  }
  return { client: backfilledFields.length > 0 ? client : target, backfilledFields };
}
