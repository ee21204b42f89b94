/*
 * Makes the numbers and file names under which documents are printed and saved. A missing number
 * is replaced by a text that says so, and each part of a file name is cleaned by itself before the
 * parts are joined with underscores. The names for visits and for batch dossiers both go through
 * `buildPrintDocumentFileName`, which holds the limit on length.
 */
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { toFileNamePart } from '@/lib/file-names.ts';
import type { PrintDocumentType } from './document-types.ts';

const PROVISIONAL_NUMBER_LABEL = '(provisório)';
const PRINT_FILE_NAME_MAX_LENGTH = 140;
/**
 * From 3 to 81 characters, capitals and digits first; lower case and colons are refused.
 */
const DOCUMENT_ID = /^[A-Z0-9][A-Z0-9._-]{2,80}$/;
/** Names of devices: Windows saves no file under them. */
const RESERVED_FILE_NAMES = /^(CON|PRN|AUX|NUL|COM[1-9]|LPT[1-9])$/;

/**
 * Types that aren't listed are filed as "ATENDIMENTO".
 */
const FILE_TYPES: Partial<Record<PrintDocumentType, string>> = {
  receipt: 'RECIBO',
  quote: 'ORCAMENTO',
  batch_pending: 'ATENDIMENTO-LOTE',
  batch_finalized: 'ATENDIMENTO-LOTE',
};

type NumberedEncounter = Pick<Encounter, 'encounterNumber'>;

/** Two devices without a network may give the same number; the server then changes one of them. */
export function markProvisionalNumber(number: string, isConfirmed: boolean): string {
  const trimmed = number.trim();
  return trimmed === '' || isConfirmed ? trimmed : `${trimmed} ${PROVISIONAL_NUMBER_LABEL}`;
}

export function resolveOperationalNumber(number: string, prefix: string): string {
  return number.trim() || `${prefix}-SEM-NUMERO`;
}

export function resolvePrintDocumentId(
  { encounterNumber }: NumberedEncounter,
  type: PrintDocumentType,
  given = '',
): string {
  if (DOCUMENT_ID.test(given.trim())) return given;
  // Without a number, the type `in_progress` gives "IN-PROGRESS-SEM-NUMERO".
  return resolveOperationalNumber(encounterNumber, type.toUpperCase().replace(/[^A-Z0-9]+/g, '-'));
}

export function buildPrintDocumentFileName(type: string, number: string, clientName: string): string {
  // Type and number have substitutes, but a client name that cleans to nothing is dropped, along
  // with its underscore.
  const parts = [toSafePart(type) || 'DOCUMENTO', toSafePart(number) || 'SEM-NUMERO', toSafePart(clientName)];
  const name = parts.filter(Boolean).join('_');
  // The cut can fall right after a separator, which is then removed, so a shortened name may be
  // less than 140 characters long.
  return name.length <= PRINT_FILE_NAME_MAX_LENGTH
    ? name
    : name.slice(0, PRINT_FILE_NAME_MAX_LENGTH).replace(/[-_]+$/, '');
}

export function buildEncounterPrintFileName(
  encounter: NumberedEncounter & Pick<Encounter, 'clientName'>,
  type: PrintDocumentType,
): string {
  return buildPrintDocumentFileName(
    FILE_TYPES[type] ?? 'ATENDIMENTO',
    resolvePrintDocumentId(encounter, type),
    encounter.clientName,
  );
}

export function buildBatchDossierFileName(batchNumber: string, clientName: string): string {
  return buildPrintDocumentFileName('DOSSIE-LOTE', batchNumber, clientName);
}

function toSafePart(text: string): string {
  const part = toFileNamePart(text);
  // The pattern matches a whole part: "COM1" becomes "COM1-DOCUMENTO", while "COM10" stays.
  return RESERVED_FILE_NAMES.test(part) ? `${part}-DOCUMENTO` : part;
}
