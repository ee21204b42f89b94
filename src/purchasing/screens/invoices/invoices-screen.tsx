/*
 * Runs the entry of a purchase from its source, an XML file or a typed form, through the review to
 * the finalizing, with the history beneath. `usePurchaseEntry` holds the document and the work on
 * it, `useFinalReview` the step of the closing review, and this screen the typed form and which
 * past invoice is to be reopened or reversed. Analysing, preparing and reopening hand their work
 * to `entry.replaceWork` as a function, because they put another document in the place of the
 * present one. Finalizing starts at the foot with `beginReview` and ends in the money dialog with
 * `finalize`.
 */
import { useEffect, useRef, useState } from 'react';
import { ConnectionBadge } from '@/app/connection-badge.tsx';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useRecordForm } from '@/app/record-form.ts';
import {
  isPurchaseDocumentEffective,
  purchaseDocumentStatusLabel,
  purchaseDocumentStatusTone,
} from '@/purchasing/model/document-status.ts';
import type { PurchaseHistoryEntry } from '@/purchasing/model/entry-history.ts';
import { createManualEntryForm, describeTypedInvoice } from '@/purchasing/model/manual-entry-form.ts';
import { REVERSED_NFE_IS_TYPED } from '@/purchasing/model/reversal-texts.ts';
import { Badge, Button, ConfirmDialog, FootBar, Page, PageHeader } from '@/ui/index.ts';
import { EntryAlert } from './entry-alert.tsx';
import { formatInvoiceAmount } from './entry-figures.ts';
import { EntryMetrics } from './entry-metrics.tsx';
import { EntrySource } from './entry-source.tsx';
import { ENTRY, sayFailure } from './entry-work.ts';
import { FinancialReviewDialog } from './financial-review-dialog.tsx';
import { HistoryPanel } from './history-panel.tsx';
import { InvoiceUnderReview } from './invoice-under-review.tsx';
import { KeptReview } from './kept-review.tsx';
import { acceptMissingLots } from './lot-exception-reason.tsx';
import { ManualEntryPanel } from './manual-entry-panel.tsx';
import { PriceReviewDialog } from './price-review-dialog.tsx';
import { ReopenDialog } from './reopen-dialog.tsx';
import { useFinalReview } from './use-final-review.ts';
import { usePurchaseEntry } from './use-purchase-entry.ts';
import './invoices.css';

const nowhere = async () => undefined;

export function ImportacaoXmlModuleScreen() {
  const entry = usePurchaseEntry();
  // Its `step` opens the closing dialogs: 'prices' shows the price review and 'money' the
  // financial one, which needs a document as well.
  const review = useFinalReview(entry);
  const [reopening, setReopening] = useState<PurchaseHistoryEntry | null>(null);
  // The whole entry is kept and not just its id, since the confirmation names the supplier and
  // adds a sentence when the origin is 'xml_nfe'.
  const [reversing, setReversing] = useState<PurchaseHistoryEntry | null>(null);
  // The name is the one given to `useFormLeftBehind` below. Change both together, or what was
  // typed here won't be found again.
  const manual = useRecordForm({
    name: 'purchase-entry',
    createForm: createManualEntryForm,
    staysOpen: true,
  });
  const { document, feedback, candidate, isAnalyzing, isFinalizing } = entry;
  // During the money step the financial dialog gets the same feedback and shows it, so the alert
  // on the page stands back.
  const isFeedbackHere = feedback !== null && review.step !== 'money';
  // Hangs on the wording of the failure: a danger text with "exige lote" or "exige validade" in it
  // offers the button that accepts the missing lots. Reword that message without this pattern and
  // the button no longer appears.
  const isLotMissing = feedback?.tone === 'danger' && /exige (lote|validade)/.test(feedback.text);

  const said = useRef<HTMLDivElement>(null);
  // Asked for at the foot or in the history, the answer would stand a whole invoice further up.
  useEffect(() => {
    // With 'nearest' the page stays where it is if the alert is already in view. The effect also
    // runs when the money step ends with feedback still standing, for then the alert is drawn
    // here.
    if (feedback && isFeedbackHere) said.current?.scrollIntoView({ block: 'nearest' });
  }, [feedback, isFeedbackHere]);

  useFormLeftBehind('purchase-entry', nowhere, (_entry, typed) => {
    // The manual panel is drawn for this origin alone; without the change the form would be filled
    // again where nobody sees it.
    ENTRY.change((work) => ({ ...work, origin: 'manual' }));
    manual.open(createManualEntryForm(), typed);
  });

  // Compares the text noted when the entry was prepared with the same description of the form as
  // it is now. An entry with no such text, as `entry.typed` is then falsy, goes straight to the
  // review.
  function beginReview() {
    // Five bottles, corrected in the form, would enter as the four that it said before.
    if (entry.typed && entry.typed !== describeTypedInvoice(manual.form)) {
      return sayFailure(
        'A entrada manual mudou depois de preparada. Prepare-a de novo para que as mudanças valham.',
      );
    }
    return review.begin();
  }

  async function finalize() {
    // One that was only reopened wasn't typed there: the form may hold the next paper.
    const isTyped = document?.origin === 'manual' && document.revisionNumber === 0;
    // A falsy answer ends it here: the money dialog stays open with its feedback and the typed
    // form keeps its contents. After a success the form is emptied for a manual document at
    // revision 0; at revision 1, or from an XML, it is left alone.
    if (!(await entry.finalize())) return;
    review.close();
    // Entered for good: left in the form, it would soon be entered once more.
    if (isTyped) manual.open(createManualEntryForm());
  }

  // An effective invoice is reopened through a dialog that asks for the reason. Any other has
  // nothing to justify and opens at once by its id.
  function reopen(invoice: PurchaseHistoryEntry) {
    if (isPurchaseDocumentEffective(invoice.status)) setReopening(invoice);
    else void entry.openUnfinished(invoice.id);
  }

  async function reverse() {
    // Closes the dialog before the work begins. The next line can still read the entry, because
    // `reversing` is the value of this drawing and setting the state doesn't alter it.
    setReversing(null);
    if (reversing) await entry.reverse(reversing.id);
  }

  // `InvoiceUnderReview` is keyed by the document's id, so another document starts with its dialog
  // closed. Without the key, a place chosen in one invoice would point at a line of the next.
  return (
    <Page className="invoice-page">
      <KeptReview />
      <PageHeader
        kicker="Compras"
        title="Entrada de Compras"
        description="Fluxo unificado para NF-e XML e entrada manual, com revisão de fornecedor, vínculo de produto, custo real, financeiro, auditoria e funcionamento mesmo sem internet."
        actions={<ConnectionBadge />}
      />
      <div className="invoice-top">
        <EntryMetrics history={entry.history.records} document={document} />
        <EntrySource
          origin={entry.origin}
          isAnalyzing={isAnalyzing}
          onAnalyze={(file) => entry.replaceWork(() => void entry.analyzeFile(file))}
        />
      </div>
      {entry.origin === 'manual' && (
        <ManualEntryPanel
          form={manual}
          products={entry.products}
          isPreparing={isAnalyzing}
          onPrepare={() => entry.replaceWork(() => void entry.prepareManualEntry(manual))}
        />
      )}
      {isFeedbackHere && (
        <div ref={said} className="invoice-feedback">
          <EntryAlert {...feedback} />
        </div>
      )}
      {document && isLotMissing && (
        <Button tone="ghost" onClick={acceptMissingLots}>
          Aceitar todos como lote sintético histórico
        </Button>
      )}
      {document && <InvoiceUnderReview key={document.id} document={document} entry={entry} />}
      <HistoryPanel
        entry={entry}
        onReopen={(invoice) => entry.replaceWork(() => reopen(invoice))}
        onReverse={setReversing}
      />
      {document && (
        <FootBar
          className="invoice-foot"
          end={
            <Button tone="primary" disabled={!entry.canReview} onClick={beginReview}>
              Revisar financeiro e finalizar
            </Button>
          }
        >
          <Badge tone={purchaseDocumentStatusTone(document.status)}>
            {purchaseDocumentStatusLabel(document.status)}
          </Badge>
          <span>Pendências: {entry.pendingCount}</span>
          <b className="invoice-foot__total">{formatInvoiceAmount(document.totals.totalAmount)}</b>
        </FootBar>
      )}

      <ConfirmDialog {...entry.replacing.dialog} />
      <ConfirmDialog
        open={candidate !== null}
        tone="primary"
        title="Documento já existente"
        description={
          candidate?.origin === 'manual'
            ? 'Uma entrada igual já está no histórico. Se esta é outra compra, cancele e diga isso ao lançá-la.'
            : 'A chave da NF-e já existe no histórico. A revisão reaproveita o passado e mantém o reprocessamento controlado.'
        }
        confirmLabel="Abrir revisão"
        confirmLoading={isAnalyzing}
        errorMessage={entry.candidateError}
        onConfirm={entry.acceptCandidate}
        onCancel={entry.dismissCandidate}
      />
      <ConfirmDialog
        open={reversing !== null}
        title="Estornar documento"
        description={`O documento de ${reversing?.supplierName} será estornado com compensação financeira e de estoque. ${reversing?.origin === 'xml_nfe' ? `${REVERSED_NFE_IS_TYPED} ` : ''}Confirme para continuar.`}
        confirmLabel="Confirmar estorno"
        cancelLabel="Voltar"
        onConfirm={reverse}
        onCancel={() => setReversing(null)}
      />
      {reopening && (
        <ReopenDialog
          invoice={reopening}
          onReopen={(reason) => entry.reopenFromHistory(reopening.id, reason)}
          onClose={() => setReopening(null)}
        />
      )}
      {review.step === 'prices' && <PriceReviewDialog review={review} maySuggest={entry.maySuggestPrices} />}
      {review.step === 'money' && document && (
        <FinancialReviewDialog
          document={document}
          feedback={feedback}
          isFinalizing={isFinalizing}
          mayFinalize={entry.may('finalize')}
          onFinalize={finalize}
          onClose={review.close}
        />
      )}
    </Page>
  );
}
