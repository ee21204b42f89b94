import { joinPresent } from '@/lib/formats.ts';
import { formatDocument, formatPhone } from '@/lib/input-masks.ts';
import { foldSearchText } from '@/lib/search-text.ts';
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
  return { ...source, notes: joinTexts(target.notes, source.notes) };
}

const ADDRESS_LINE = CLIENT_ADDRESS_FIELDS.filter((field) => field !== 'ibgeCode');

/** Entered twice, often because something has changed: nobody can tell which number still rings. */
function withOtherContacts(source: Client, target: Client): Client {
  const known = contactsOf(target);
  const others = Object.entries(contactsOf(source)).filter(([label, text]) => differs(text, known[label]));
  const address = ADDRESS_LINE.map((field) => source[field]);
  const lines = [
    ...others.map(([label, text]) => `Outro ${label}: ${text}`),
    livesElsewhere(source, target) && `Outro endereço: ${joinPresent(address, ', ')}`,
  ];
  return { ...source, notes: joinPresent([source.notes, ...lines], '\n') };
}

function contactsOf({ document, type, phone, email }: Client): Record<string, string> {
  return { 'CPF/CNPJ': formatDocument(document, type), telefone: formatPhone(phone), 'e-mail': email };
}

function livesElsewhere(source: Client, target: Client): boolean {
  return ADDRESS_LINE.some((field) => differs(source[field], target[field]));
}

function differs(one: unknown, other: unknown): boolean {
  const [text, otherText] = [one, other].map((value) => foldSearchText(String(value ?? '')));
  return text !== '' && otherText !== '' && text !== otherText;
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
  const offered = withBothNotes(withOtherContacts(source, target), target);
  // The flat of one address doesn't belong to the street of another.
  const foreign: readonly string[] = livesElsewhere(source, target) ? CLIENT_ADDRESS_FIELDS : [];
  const backfilledFields: BackfilledField[] = [];
  for (const field of CLIENT_MERGE_BACKFILL_FIELDS) {
    const isOpen = field === 'notes' || (isBlankValue(target[field]) && !foreign.includes(field));
    if (!isOpen || isBlankValue(offered[field]) || offered[field] === target[field]) continue;
    client[field] = offered[field];
    backfilledFields.push(field);
  }
  // A landline doesn't get it from the mobile number of the other entry.
  if (!target.whatsapp && source.whatsapp && client.phone === source.phone) {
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
  // Whoever wrote the later number didn't see the one that it replaces here.
  const { notes } = withBothNotes(withOtherContacts(target, completed), completed);
  const { whatsapp } = taken.flat().includes('phone') ? source : target;
  return { ...completed, notes, whatsapp, normalizedSearch: clientSearchText(completed) };
}

/** Other devices hand over to the client that stays what they did for this one meanwhile. */
export function endMerged(
  client: Client,
  mergedIntoId: string | null,
  now = new Date().toISOString(),
): Client {
  return { ...client, status: 'inativo', deletedAt: now, mergedIntoId };
}
