import { isOneOf, pickFields } from '@/lib/values.ts';
import { joinTexts } from '@/sync/model/record-parts.ts';
import { latestStamp } from '@/sync/model/version-stamps.ts';
import { CLIENT_ADDRESS_FIELDS, type Client } from './client.ts';
import { clientSearchText } from './client-form.ts';
import { CLIENT_PARTS } from './patient-parts.ts';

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

/** Nobody opens the archived entry again to read there that the gate has a code. */
function withBothNotes(source: Client, target: Client): Client {
  if (isBlankValue(target.notes) || isBlankValue(source.notes)) return source;
  return { ...source, notes: joinTexts(target.notes, source.notes) };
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
  const offered = withBothNotes(source, target);
  const backfilledFields: BackfilledField[] = [];
  for (const field of CLIENT_MERGE_BACKFILL_FIELDS) {
    const isOpen = isBlankValue(target[field]) || field === 'notes';
    if (!isOpen || isBlankValue(source[field]) || offered[field] === target[field]) continue;
    client[field] = offered[field];
    backfilledFields.push(field);
  }
  if (!target.whatsapp && source.whatsapp) {
    client.whatsapp = true;
    backfilledFields.push('whatsapp');
  }
  return { client: backfilledFields.length > 0 ? client : target, backfilledFields };
}

/**
 * What somebody wrote about the client who went without knowing of the merge, for the one who stays: what they lack, and
 * whatever was written after it. Gives the client itself when there is nothing.
 */
export function takeLaterEdits(target: Client, source: Client): Client {
  const offered = withBothNotes(source, target);
  const stampOf = ({ fieldHlc = {} }: Client, fields: readonly string[]) =>
    latestStamp(fields.map((field) => fieldHlc[field] ?? ''));
  const mergedAt = stampOf(source, ['mergedIntoId']);
  const groups = CLIENT_PARTS.together.map((names) =>
    CLIENT_MERGE_BACKFILL_FIELDS.filter((field) => isOneOf(names, field)),
  );
  const others = CLIENT_MERGE_BACKFILL_FIELDS.filter((field) => !groups.flat().includes(field));
  const taken = [...groups, ...others.map((field) => [field])].filter((fields) => {
    const writtenAt = stampOf(source, fields);
    const isLacking = fields.every((field) => isBlankValue(target[field]));
    const isSame = fields.every((field) => target[field] === offered[field]);
    // Notes replace nothing: also those count that whoever merged the two hadn't heard of.
    const isOpen = isLacking || fields.includes('notes');
    return !isSame && writtenAt > stampOf(target, fields) && (isOpen || writtenAt > mergedAt);
  });
  if (taken.length === 0) return target;
  const completed = { ...target, ...pickFields(offered, taken.flat()) };
  return { ...completed, normalizedSearch: clientSearchText(completed) };
}
