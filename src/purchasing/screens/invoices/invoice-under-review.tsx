/*
 * Draws the invoice under review: a warning when the history holds the same number, then the head,
 * the lines, the order, the duplicate check and the reason for missing lots. The table names a
 * line by its place, the index in `document.items`, and that place is kept here with the kind of
 * dialog wanted. The dialog answers with a function that describes a lot, which `confirm` passes
 * to `resolveItem` together with the place.
 */
import { useCallback, useState } from 'react';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import { findSameNumber } from '@/purchasing/model/entry-history.ts';
import { DocumentHead } from './document-head.tsx';
import { DuplicateApproval } from './duplicate-approval.tsx';
import { EntryAlert } from './entry-alert.tsx';
import { ORIGIN_LABELS } from './entry-figures.ts';
import { type DescribeLot, resolveItem } from './entry-work.ts';
import { ItemLinkDialog } from './item-link-dialog.tsx';
import { ItemsTable } from './items-table.tsx';
import { LotExceptionReason } from './lot-exception-reason.tsx';
import { OrderLinkSection } from './order-link-section.tsx';
import { ProductCreationDialog } from './product-creation-dialog.tsx';
import type { PurchaseEntry } from './use-purchase-entry.ts';

interface InvoiceUnderReviewProps {
  document: PurchaseDocument;
  entry: PurchaseEntry;
}

/** The invoice line by line: which product each is, in what lot and units it comes, and what it costs. */
export function InvoiceUnderReview({ document, entry }: InvoiceUnderReviewProps) {
  const [dialog, setDialog] = useState<{ kind: 'link' | 'create'; place: number } | null>(null);
  // This one and `create` keep their identity from one drawing to the next. Written inline in the
  // table's props, they would be new to the memoised rows, and opening a dialog would draw every
  // line again.
  const link = useCallback((place: number) => setDialog({ kind: 'link', place }), []);
  const create = useCallback((place: number) => setDialog({ kind: 'create', place }), []);
  const mayConvert = entry.may('editConversion');
  // Read from the document on each drawing, so an open dialog gets the line as it now stands.
  // Without a dialog it is null, past the last line undefined, and in both cases neither dialog is
  // drawn.
  const item = dialog && document.items[dialog.place];
  // While the history has no records the search runs over an empty list, so the warning may turn
  // up after the invoice does.
  const twin = findSameNumber(document, entry.history.records ?? []);
  const ofItem = {
    products: entry.products,
    mayConvert,
    onClose: () => setDialog(null),
  };

  function confirm(describe: DescribeLot) {
    if (dialog) resolveItem(dialog.place, describe);
    setDialog(null);
  }

  return (
    <>
      {twin && (
        <EntryAlert
          tone="warning"
          text={`Este fornecedor já tem outra entrada com o número ${twin.invoiceNumber} (${ORIGIN_LABELS[twin.origin]}). Confira se não é a mesma nota: o estoque e as contas entrariam duas vezes.`}
        />
      )}
      <DocumentHead document={document} pendingCount={entry.pendingCount} />
      <ItemsTable
        items={document.items}
        mayLink={entry.may('resolveItem')}
        mayCreate={entry.may('createProduct')}
        mayConvert={mayConvert}
        mayExcept={entry.may('overrideLotWarning')}
        onLink={link}
        onCreate={create}
      />
      <OrderLinkSection
        document={document}
        isOrderKnown={entry.order !== undefined}
        mayApprove={entry.may('approveMatchingOverride')}
      />
      {document.manualDuplicateCheck && (
        <DuplicateApproval
          check={document.manualDuplicateCheck}
          mayApprove={entry.may('approveDuplicateOverride')}
        />
      )}
      <LotExceptionReason document={document} label="Motivo do aceite excepcional" />
      {item && dialog.kind === 'link' && <ItemLinkDialog item={item} onLink={confirm} {...ofItem} />}
      {item && dialog.kind === 'create' && (
        <ProductCreationDialog item={item} onCreate={confirm} {...ofItem} />
      )}
    </>
  );
}
