/*
 * Completes a request to print a visit, so that the builders of the page find lists, type, id,
 * emission and signer already settled. Whatever the caller left out gets its default in one place,
 * and the rest of the input is carried along unchanged. A second helper pairs the visit's animal
 * ids with their names for the sections that print them.
 */
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { resolvePrintDocumentId } from '../document-names.ts';
import {
  type EncounterPrintRequestType,
  type PrintDocumentType,
  resolvePrintDocumentType,
  type SnapshotSource,
} from '../document-types.ts';
import type { DocumentEmission } from '../institutional-header.ts';
import { describeAttachment, type PreparedAttachment } from '../prepared-attachment.ts';
import { type DocumentPeople, type DocumentSigner, resolveDocumentSigner } from '../print-signer.ts';

/** What this printing is: a document may be printed again as a later version of an earlier one. */
export interface PrintDocumentMeta extends Partial<DocumentEmission> {
  documentId?: string | undefined;
  snapshotSource?: SnapshotSource | undefined;
}

export interface EncounterPrintInput extends DocumentPeople {
  encounter: Encounter;
  items?: readonly EncounterItem[] | undefined;
  company?: CompanyProfile | undefined;
  preparedAttachments?: readonly PreparedAttachment[] | undefined;
  /** For a visit without a rate of its own. */
  kmRate?: number | undefined;
  type?: EncounterPrintRequestType | undefined;
  documentMeta?: PrintDocumentMeta | undefined;
  numberIsProvisional?: boolean | undefined;
}

/**
 * These fields lose their "undefined" here. The inherited company, kmRate and numberIsProvisional
 * stay optional, so whoever reads them must cope without them.
 */
export interface EncounterDocument extends EncounterPrintInput {
  items: readonly EncounterItem[];
  preparedAttachments: readonly PreparedAttachment[];
  documentType: PrintDocumentType;
  documentId: string;
  snapshotSource: SnapshotSource;
  emission: DocumentEmission;
  signer: DocumentSigner | null;
}

export function describeEncounterDocument(input: EncounterPrintInput): EncounterDocument {
  const { encounter, documentMeta: meta = {} } = input;
  // The type has to be settled first, because the document id is resolved from it.
  const documentType = resolvePrintDocumentType(encounter, input.type);
  // The input is spread first so that the settled values win; spread last, an undefined list would
  // overwrite its default. An empty list of prepared attachments is kept as given, and only a
  // missing one is rebuilt from the visit. The time of issue is taken once here, which lets
  // header, footer and manifest show the same moment.
  return {
    ...input,
    items: input.items ?? [],
    preparedAttachments: input.preparedAttachments ?? encounter.attachments.map(describeAttachment),
    documentType,
    documentId: resolvePrintDocumentId(encounter, documentType, meta.documentId),
    snapshotSource: meta.snapshotSource ?? 'live_form',
    emission: {
      version: meta.version ?? 1,
      emittedAt: meta.emittedAt ?? new Date().toISOString(),
      previousDocumentId: meta.previousDocumentId,
    },
    signer: resolveDocumentSigner(input),
  };
}

/** The names of the visit's animals by their ids. */
export type AnimalNames = ReadonlyMap<string, string>;

/**
 * Ids and names are matched by position, so both lists must keep the same order. Ids a and b with
 * the single name "Rex" give a → "Rex" and b → an empty text. If an id occurs twice, its last name
 * stays.
 */
export function animalNamesOf({ animalIds, animalNames }: Encounter): AnimalNames {
  return new Map(animalIds.map((id, index) => [id, animalNames[index] ?? '']));
}
