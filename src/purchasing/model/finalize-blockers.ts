/*
 * Collects the reasons why an invoice can't be finalized, as messages in Portuguese for the
 * reviewer. Small functions, one for each part of the document, return pairs of a condition and a
 * message; messagesOf keeps the messages whose condition holds. Nothing stops at the first hit, so
 * the reviewer sees all reasons at once, in a fixed order. The check of instalments stands apart,
 * because those can still be changed in the last step. Overrides are judged by the permissions
 * handed in, and nothing here changes the document.
 */
import { isCalendarDate } from '@/lib/dates.ts';
import { sumCents, toCents } from '@/lib/money.ts';
import { isOneOf } from '@/lib/values.ts';
import type { PurchaseDocument } from './document.ts';
import { awaitsFactor, type PurchaseDocumentItem } from './document-item.ts';
import { PURCHASE_DOCUMENT_PERMISSIONS } from './document-status.ts';
import { dueDayOf } from './invoice-titles.ts';
import { describeMissingTraces } from './missing-lots.ts';
import { isPositiveFinite } from './values.ts';

/**
 * A status outside this list blocks: a new document in EM_DIGITACAO has to move on first, and one
 * that is already FINALIZADO can't be finalized again without being reopened.
 */
const REVIEWABLE = [
  'EM_ANALISE',
  'EM_REVISAO',
  'AGUARDANDO_INSPECAO',
  'REABERTO',
  'APROVADO_PARA_EFETIVACAO',
] as const;

/** Whether the user holds a right of the invoices' own. */
type May = (action: keyof typeof PURCHASE_DOCUMENT_PERMISSIONS) => boolean;
/**
 * The conditions of a list are all computed before any is filtered, so each must be able to run
 * whatever the others say. An empty items list, for example, still goes through every line check.
 */
type Blocker = readonly [isBlocked: boolean, message: string];

/** Why the invoice can't take effect yet, for the person who reviews it; none when it can. */
export function collectFinalizeBlockers(
  document: PurchaseDocument,
  userPermissions: readonly string[] = [],
): string[] {
  // The debt comes last, so the first messages are the same ones that the review step shows.
  return [...collectReviewBlockers(document, userPermissions), ...messagesOf(blockersOfDebt(document))];
}

/** Those that have to be mended before the last step, in which the instalments can be. */
export function collectReviewBlockers(
  document: PurchaseDocument,
  userPermissions: readonly string[] = [],
): string[] {
  // Without permissions, as by default, every right is denied, and an override that needs one
  // blocks.
  const may: May = (action) => userPermissions.includes(PURCHASE_DOCUMENT_PERMISSIONS[action]);
  // The missing lots arrive as finished messages, so they are spread in directly instead of
  // passing through messagesOf.
  return [
    ...messagesOf(blockersOfHead(document)),
    ...messagesOf(blockersOfOrder(document, may)),
    ...messagesOf(blockersOfDuplicate(document, may)),
    ...messagesOf(blockersOfLines(document, may)),
    ...describeMissingTraces(document.items),
    ...messagesOf(blockersOfExceptions(document, may)),
    ...messagesOf(blockersOfRecord(document)),
  ];
}

function messagesOf(blockers: readonly Blocker[]): string[] {
  return blockers.filter(([isBlocked]) => isBlocked).map(([, message]) => message);
}

/**
 * The supplier fields block when they are blank, the divergence notes when they are not: any text
 * in them counts as an open divergence.
 */
function blockersOfHead(document: PurchaseDocument): Blocker[] {
  return [
    [
      !isOneOf(REVIEWABLE, document.status),
      'O documento precisa estar em análise, revisão, inspeção, reabertura ou aprovação para seguir para efetivação.',
    ],
    [!document.supplierPayload.legalName.trim(), 'Fornecedor válido é obrigatório para finalizar.'],
    [!document.supplierDocumentDigits.trim(), 'Documento do fornecedor é obrigatório para finalizar.'],
    [document.divergenceNotes.trim() !== '', 'Existe divergência manual em aberto.'],
  ];
}

/**
 * An invoice without an order has nothing to disagree with. Approval lifts the first blocker but
 * brings two conditions of its own, whatever the link's status: approved without the right and
 * with a blank reason gives two messages. The right is that of the user passed in, since the link
 * does not record who approved.
 */
function blockersOfOrder({ purchaseOrderLink: link }: PurchaseDocument, may: May): Blocker[] {
  if (!link) return [];
  const { approvedOverride } = link;
  return [
    [
      link.status === 'DIVERGENT' && !approvedOverride,
      'Existe divergência com pedido de compra acima da tolerância sem aprovação formal.',
    ],
    [
      approvedOverride && !may('approveMatchingOverride'),
      'A aprovação de divergência com pedido exige permissão específica.',
    ],
    [
      approvedOverride && !link.overrideReason.trim(),
      'A aprovação de divergência com pedido exige motivo formal.',
    ],
  ];
}

/**
 * No check means that no duplicate was found. HARD_BLOCK blocks even with an approved override;
 * only OVERRIDE_ALLOWED can be lifted, and then the right and a reason are both needed.
 */
function blockersOfDuplicate({ manualDuplicateCheck: check }: PurchaseDocument, may: May): Blocker[] {
  if (!check) return [];
  const { policy, approvedOverride } = check;
  return [
    [policy === 'HARD_BLOCK', 'Entrada manual semanticamente duplicada detectada pela política operacional.'],
    [
      policy === 'OVERRIDE_ALLOWED' && !approvedOverride,
      'Entrada manual semanticamente duplicada exige override formal antes da finalização.',
    ],
    [
      approvedOverride && !may('approveDuplicateOverride'),
      'O override de duplicidade semântica exige permissão específica.',
    ],
    [
      approvedOverride && !check.overrideReason.trim(),
      'O override de duplicidade semântica exige motivo formal.',
    ],
  ];
}

function blockersOfLines({ items, inspectionOverrideReason }: PurchaseDocument, may: May): Blocker[] {
  // This is false for an empty list, so an invoice without lines would pass the line checks if it
  // had no row of its own.
  const some = (isBad: (item: PurchaseDocumentItem) => boolean) => items.some(isBad);
  // Only a link made by hand or a product created from the document settles a conflicting barcode;
  // having a productId is not enough.
  const isDecided = ({ resolutionStatus }: PurchaseDocumentItem) =>
    isOneOf(['VINCULO_MANUAL', 'CRIADO_DO_DOCUMENTO'], resolutionStatus);
  const isPending = some(({ inspectionStatus }) => inspectionStatus === 'PENDING');
  const isExcused = inspectionOverrideReason.trim() !== '';
  // A line without a product passes only if it is to become a new one. The quantity is tested as
  // "not above zero" because NaN fails every comparison and would slip through "zero or less".
  // With an inspection pending, at most one of the last two rows applies: a missing reason gives
  // the last, a reason without the right gives the one before it.
  return [
    [items.length === 0, 'O documento precisa conter ao menos um item.'],
    [
      some(({ productId, resolutionStatus }) => !productId && resolutionStatus !== 'CRIADO_DO_DOCUMENTO'),
      'Todos os itens precisam estar resolvidos antes da finalização.',
    ],
    [
      some((item) => item.identificationStatus === 'GTIN_CONFLITANTE' && !isDecided(item)),
      'Existe item com GTIN conflitante sem resolução humana formal.',
    ],
    [
      some(({ conversionFactor }) => !isPositiveFinite(conversionFactor)),
      'Todos os itens precisam ter fator de conversão válido.',
    ],
    [
      some(awaitsFactor),
      'Existe fator de conversão de embalagem divergente ou pendente sem confirmação humana formal.',
    ],
    [
      some(({ quantityPurchase }) => !(quantityPurchase > 0)),
      'Todos os itens precisam ter quantidade de compra maior que zero.',
    ],
    [
      isPending && isExcused && !may('approveInspectionOverride'),
      'A conclusão com inspeção pendente exige permissão específica.',
    ],
    [isPending && !isExcused, 'Existe item com inspeção obrigatória pendente.'],
  ];
}

/**
 * One excepted line is enough to ask for the reason and the right. The reason belongs to the
 * document, so it covers all such lines together.
 */
function blockersOfExceptions({ items, lotExpiryOverrideReason }: PurchaseDocument, may: May): Blocker[] {
  const isExcepted = items.some(({ allowsMissingLotOverride }) => allowsMissingLotOverride);
  return [
    [
      isExcepted && !lotExpiryOverrideReason.trim(),
      'O aceite excepcional de lote/validade exige motivo formal.',
    ],
    [
      isExcepted && !may('overrideLotWarning'),
      'A conclusão com pendência de lote/validade exige permissão específica.',
    ],
  ];
}

/**
 * Revision 0 is valid, since a document that was never stored has it. Each origin must bring its
 * own proof: a manual entry its fingerprint, an XML one the digest of its file. Evidence that is
 * null or has an empty digest blocks alike.
 */
function blockersOfRecord(document: PurchaseDocument): Blocker[] {
  const { origin, correlationId, idempotencyKey } = document;
  return [
    [document.revisionNumber < 0, 'Revision number inválido para finalização.'],
    [
      !correlationId.trim() || !idempotencyKey.trim(),
      'Metadados de correlação e idempotência são obrigatórios para finalizar.',
    ],
    [
      origin === 'manual' && !document.manualSemanticFingerprint.trim(),
      'Entrada manual precisa carregar fingerprint semântico para proteção anti-duplicidade.',
    ],
    [
      origin === 'xml_nfe' && !document.fileEvidence?.sha256,
      'NF-e XML precisa preservar evidência documental do arquivo bruto.',
    ],
  ];
}

function blockersOfDebt({ installments, totals }: PurchaseDocument): Blocker[] {
  // In cents: 100.00 less three times 33.33 is a little more than a cent.
  const gap = sumCents(installments.map(({ amount }) => amount)) - toCents(totals.totalAmount);
  // A gap of one cent passes in either direction. For a total of 100.00, instalments of 99.99 give
  // -1 and pass, while 99.98 gives -2 and blocks.
  return [
    [
      // Without a day, a bill would never count as overdue.
      installments.some(({ dueAt }) => !isCalendarDate(dueDayOf(dueAt))),
      'Toda parcela precisa de uma data de vencimento válida.',
    ],
    [Math.abs(gap) > 1, 'O total financeiro das parcelas precisa fechar com o total do documento.'],
  ];
}
