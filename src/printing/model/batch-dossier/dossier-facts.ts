import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import type { BatchClose } from '@/finance/model/batch-close.ts';
import type { ChargeBalance } from '@/finance/model/charge-balance.ts';
import type { SettlementTerms } from '@/finance/model/paid-before.ts';
import { fromCents, sumCents, toCents } from '@/lib/money.ts';
import { isFiniteNumber, isNonBlankText, storedFields } from '@/lib/values.ts';
import { resolveOperationalNumber } from '../document-names.ts';
import type { SnapshotSource } from '../document-types.ts';
import type { PreparedAttachment } from '../prepared-attachment.ts';
import { type DocumentPeople, type DocumentSigner, resolveDocumentSigner } from '../print-signer.ts';

export const NO_BATCH_TO_PRINT = 'Fechamento em lote não encontrado para impressão.';

/** One visit of a batch as its dossier shows it. */
export interface EncounterPrintDetail {
  encounter: Encounter;
  items: readonly EncounterItem[];
  numberIsProvisional: boolean;
  preparedAttachments: readonly PreparedAttachment[];
  /** Its veterinarian where it isn't who prints. */
  otherVet?: string | undefined;
}

export interface BatchCloseDossierInput extends Pick<DocumentPeople, 'printedBy'> {
  /** The one in force, where there is one. */
  batchClose: BatchClose;
  /** In the order in which they are printed. */
  encounterDetails: readonly EncounterPrintDetail[];
  /** Of the batch's charge. */
  balance: ChargeBalance | null;
  company: CompanyProfile;
  kmRate: number;
  /** What the client paid above the charge. */
  creditGenerated: number;
  /** What its payments let off, or took on top. */
  settlement: SettlementTerms;
}

export interface DossierFinancials {
  gross: number;
  discount: number;
  net: number;
  paid: number;
  remaining: number;
}

export interface Dossier extends BatchCloseDossierInput {
  documentId: string;
  version: number;
  /** When the batch was closed; empty when that isn't known. */
  emittedAt: string;
  snapshotSource: SnapshotSource;
  financials: DossierFinancials;
  signer: DocumentSigner | null;
}

export function describeDossier(input: BatchCloseDossierInput): Dossier {
  const { batchClose, balance, encounterDetails, printedBy } = input;
  const otherVet = encounterDetails.find((detail) => detail.otherVet)?.otherVet;
  return {
    ...input,
    documentId: resolveOperationalNumber(batchClose.batchNumber, 'LOTE'),
    version: resolveDossierVersion(batchClose, balance),
    emittedAt: batchClose.completedAt || batchClose.executedAt,
    snapshotSource: balance ? 'batch_close_financial_projection' : 'persisted_encounter',
    financials: computeDossierFinancials(input),
    signer: resolveDocumentSigner({ printedBy, otherVet }),
  };
}

/** Records of early versions lack some of the amounts: each is taken from where it is known. */
function computeDossierFinancials(input: BatchCloseDossierInput): DossierFinancials {
  const { batchClose, balance, encounterDetails } = input;
  const charge = balance?.charge;
  const items = encounterDetails.flatMap((detail) => detail.items);
  const itemsCents = sumCents(items.map(({ totalPrice }) => totalPrice));
  const net =
    firstAboveZero(
      batchClose.netAmount ?? batchClose.totalAmount,
      charge?.netAmount ?? charge?.totalAmount,
    ) || Math.max(0, itemsCents - toCents(batchClose.discountAmount));
  const gross =
    firstAboveZero(batchClose.grossAmount) || itemsCents || firstAboveZero(charge?.grossAmount) || net;
  const discount =
    firstAboveZero(batchClose.discountAmount, charge?.discountAmount) || Math.max(0, gross - net);
  const paid = toCents(balance?.paidAmount);
  return {
    gross: fromCents(discount > 0 && gross <= net ? net + discount : gross),
    discount: fromCents(discount),
    net: fromCents(net),
    paid: fromCents(paid),
    // A discount given at payment is not owed any more, though the batch was closed without it.
    remaining: balance ? balance.openAmount : fromCents(net),
  };
}

/** In cents. */
function firstAboveZero(...amounts: readonly (number | undefined)[]): number {
  return amounts.map(toCents).find((cents) => cents > 0) ?? 0;
}

const VERSION_FIELDS = ['documentVersion', 'documentRevision', 'revision', 'reopenedRevision'] as const;

function resolveDossierVersion(batchClose: BatchClose, balance: ChargeBalance | null): number {
  const stored = storedFields<Record<(typeof VERSION_FIELDS)[number], number>>(batchClose);
  const given = VERSION_FIELDS.map((field) => stored[field]).find(isFiniteNumber);
  if (given !== undefined) return Math.max(1, Math.trunc(given));
  return [batchClose, balance?.charge].some(wasChanged) ? 2 : 1;
}

function wasChanged(record: { createdAt: string; updatedAt: string } | undefined): boolean {
  return record !== undefined && Date.parse(record.updatedAt) > Date.parse(record.createdAt);
}

/** Early versions let a visit be billed without an animal. */
export function hasAnimalLink({ animalIds, animalNames }: Encounter): boolean {
  return [...animalIds, ...animalNames].some(isNonBlankText);
}
