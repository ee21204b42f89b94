/*
 * Holds a stored invoice as the candidate in the shared ENTRY work until the operator dismisses or
 * accepts it. On acceptance, one that is not effective goes straight on in the review; an
 * effective one has to be reopened first. When the reopening yields nothing, the work is left as
 * it was.
 */
import { useState } from 'react';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import { isPurchaseDocumentEffective } from '@/purchasing/model/document-status.ts';
import { mergeReanalyzedTraceability } from '@/purchasing/model/reanalysis.ts';
import { ENTRY, type RunEntryTask, say, sayFailure } from './entry-work.ts';
import { showInvoice } from './order-comparison.ts';
import { goOnReviewing, resolveLines, type StoredInvoices } from './use-stored-invoices.ts';

/** Offers the stored invoice when one is entered that the clinic has already. */
export function useKnownInvoice(run: RunEntryTask, reopen: StoredInvoices['reopen']) {
  const [candidateError, setCandidateError] = useState('');

  function offer(candidate: PurchaseDocument, text: string) {
    setCandidateError('');
    ENTRY.change((current) => ({ ...current, candidate }));
    say('warning', text);
  }

  function dismissCandidate() {
    setCandidateError('');
    ENTRY.change((current) => ({ ...current, candidate: null }));
  }

  function acceptCandidate() {
    const { candidate } = ENTRY.read();
    // Nothing is run without a candidate, so the caller then gets undefined instead of a promise.
    if (!candidate) return;
    return run('analysis', async () => {
      setCandidateError('');
      if (!isPurchaseDocumentEffective(candidate.status)) return goOnReviewing(candidate);
      const reopened = await reopen(
        candidate.documentKey,
        'Reabertura solicitada pelo operador ao aceitar revisão de XML já ingerido.',
        (error) => {
          setCandidateError(error);
          sayFailure(error);
        },
      );
      if (!reopened) return;
      // `reopen` is handed only the key, so the fresh reading that analyzeFile merged into the
      // candidate must be merged in once more here.
      await showInvoice(await resolveLines(mergeReanalyzedTraceability(reopened, candidate)));
      say('info', 'Documento reaberto para revisão — revise os itens e finalize novamente.');
    });
  }

  return { candidateError, offer, dismissCandidate, acceptCandidate };
}
