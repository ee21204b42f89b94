/*
 * Flattens a stored purchase document into a row whose fields all lie at the top. It reads both
 * the document nested in `value` and the row around it, settles the keys first, and then derives
 * the ids, twins and status from them. Fields with Portuguese twins are filled in both directions,
 * so either name can be read afterwards. The backfill of purchase keys applies it to each row of
 * xmlImports.
 */
import { asPlainObject, finiteNumberOr, firstNonBlankText, storedFields } from '@/lib/values.ts';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import { resolvePurchaseDocumentStatus } from '@/purchasing/model/document-status.ts';

/** A row of either shape: the document inside `value`, or its fields beside their Portuguese twins. */
interface OldDocumentRow extends PurchaseDocument {
  key: string;
  value: PurchaseDocument & { sha256: string };
  tipoOrigem: string;
  hashSha256: string;
  chaveAcesso: string;
  numeroInterno: string;
  fornecedorId: string;
}

/** Brings the fields of a stored purchase document to the top of its row, where the indexes can reach them. */
export function normalizePurchaseDocumentRecord(stored: unknown): Record<string, unknown> {
  const row = storedFields<OldDocumentRow>(stored);
  const document = storedFields<OldDocumentRow['value']>(row.value);
  const evidence = asPlainObject(document.fileEvidence ?? row.fileEvidence);
  const supplier = asPlainObject(document.supplierPayload ?? row.supplierPayload);
  // The nested document comes before the row, and a blank value counts as absent, so blank text in
  // the document does not hide a filled field of the row.
  const own = (field: keyof PurchaseDocument) => firstNonBlankText(document[field], row[field]);

  // Several fallbacks below hang on this key: with 'D1' and revision 2, the correlation id becomes
  // 'purchase:D1' and the idempotency key 'D1:revision:2'.
  const documentKey = firstNonBlankText(document.documentKey, row.documentKey, row.key, row.id);
  // Trimmed, the key of one document could be that of another, and the upgrade would fail at every start.
  const key = row.key ?? documentKey;
  const revisionNumber = finiteNumberOr(document.revisionNumber ?? row.revisionNumber, 0);
  const origin = own('origin');
  const sourceType = own('sourceType') || sourceTypeOf(document.origin) || firstNonBlankText(row.tipoOrigem);
  const accessKey = own('accessKey') || firstNonBlankText(row.chaveAcesso);
  const internalDocumentNumber = own('internalDocumentNumber') || firstNonBlankText(row.numeroInterno);
  const supplierDocumentDigits =
    own('supplierDocumentDigits') || firstNonBlankText(supplier['documentDigits'], row.fornecedorId);
  // Used twice: to resolve the status, and to decide whether the row has the field at all.
  const effectiveAt = own('effectiveAt');
  const updatedAt = own('updatedAt') || new Date().toISOString();

  // On a clash the document's field replaces the row's, and the fields named below replace both.
  // The old effectiveAt is taken out here because a blank one must leave no field behind.
  const { effectiveAt: _blankWhenAbsent, ...fields } = { ...row, ...document };
  return {
    ...fields,
    documentKey,
    key,
    id: firstNonBlankText(document.id, row.id, documentKey),
    aggregateId: own('aggregateId') || documentKey,
    correlationId: own('correlationId') || `purchase:${documentKey}`,
    revisionNumber,
    idempotencyKey: own('idempotencyKey') || `${documentKey}:revision:${revisionNumber}`,
    origin,
    sourceType,
    ingestionSource: own('ingestionSource'),
    tipoOrigem: firstNonBlankText(row.tipoOrigem, sourceType),
    sourceFileName: own('sourceFileName') || firstNonBlankText(evidence['originalFileName']),
    sourceFileId: own('sourceFileId') || firstNonBlankText(evidence['sourceFileId']),
    hashSha256: firstNonBlankText(row.hashSha256, evidence['sha256'], document.sha256),
    accessKey,
    chaveAcesso: firstNonBlankText(row.chaveAcesso, accessKey),
    internalDocumentNumber,
    numeroInterno: firstNonBlankText(row.numeroInterno, internalDocumentNumber),
    invoiceNumber: own('invoiceNumber'),
    supplierDocumentDigits,
    fornecedorId: firstNonBlankText(row.fornecedorId, supplierDocumentDigits),
    status: resolvePurchaseDocumentStatus(own('status'), {
      origin,
      sourceType,
      finalizedAt: own('finalizedAt'),
      effectiveAt,
      downstreamImpact: document.downstreamImpact ?? row.downstreamImpact,
    }),
    documentDate: own('documentDate'),
    entryDate: own('entryDate'),
    enteredAt: own('enteredAt'),
    ...(effectiveAt === '' ? {} : { effectiveAt }),
    updatedAt,
    createdAt: own('createdAt') || updatedAt,
  };
}

/**
 * An origin other than these two gives blank text, which lets the caller go on to tipoOrigem.
 */
function sourceTypeOf(origin: unknown): string {
  if (origin === 'manual') return 'ENTRADA_MANUAL';
  return origin === 'xml_nfe' ? 'NFE_XML' : '';
}
