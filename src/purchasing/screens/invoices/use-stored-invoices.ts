/*
 * Reopens, resumes or reverses an invoice found by its document key, and puts the result into the
 * shared review. Reopening and reversing ask for a step-up before they call their use case;
 * resuming only reads what is stored. A document going back into review has its lines resolved
 * against the active products before showInvoice gets it. goOnReviewing and resolveLines stand
 * outside the hook because the acceptance of a known invoice uses them too.
 */
import { useCurrentUser } from '@/app/app-state.tsx';
import { attempt } from '@/app/outcomes.ts';
import { productsRepository, xmlImportsKV } from '@/container/index.ts';
import { importacaoXmlUseCases as invoices } from '@/container/purchasing.ts';
import { useStepUp } from '@/identity/widgets/step-up.tsx';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import { hasDownstreamImpact } from '@/purchasing/model/document-status.ts';
import { autoResolvePurchaseDocument } from '@/purchasing/model/item-resolution.ts';
import { mergeReanalyzedTraceability } from '@/purchasing/model/reanalysis.ts';
import { ENTRY, isEdited, type RunEntryTask, say, sayFailure } from './entry-work.ts';
import { showInvoice } from './order-comparison.ts';

/** Brings invoices that were entered before back into the review, or takes their goods out of the stock. */
export function useStoredInvoices(run: RunEntryTask) {
  const { user } = useCurrentUser();
  const requireStepUp = useStepUp();

  // Gives null both when the step-up is refused and when the use case fails, so callers need one
  // check only. It does not touch the review: showing the document is left to the caller. Without
  // `show`, attempt reports the error in its own way.
  async function reopen(documentKey: string, reason: string, show?: (error: string) => void) {
    if (!(await requireStepUp('reabrir entrada de compras'))) return null;
    const reopened = await attempt(
      () => invoices.reopen.execute({ documentKey, reason, user }),
      'Erro ao reabrir documento.',
      undefined,
      show,
    );
    return reopened?.document ?? null;
  }

  /** Gives whether it was reopened; the reason stays where it was typed until then. */
  async function reopenFromHistory(documentKey: string, reason: string): Promise<boolean> {
    const reopened = await reopen(documentKey, reason);
    if (!reopened) return false;
    // The order counts: the file is read again first, so that the lines it yields are the ones
    // matched to products.
    await showInvoice(await resolveLines(await readFileAgain(reopened)));
    // The same test makes readFileAgain leave the document as it is, so the message about a
    // preserved snapshot fits what was done.
    say(
      'info',
      hasDownstreamImpact(reopened)
        ? 'Documento reaberto com snapshot operacional preservado para revisão financeira segura.'
        : 'Documento reaberto com vínculos e dados de lote/validade reavaliados.',
    );
    return true;
  }

  /** One whose review was begun before and left. */
  async function openUnfinished(documentKey: string) {
    const stored = await xmlImportsKV.get(documentKey, null);
    // A key with nothing stored under it is passed over without a message.
    if (stored) await goOnReviewing(stored);
  }

  function reverse(documentKey: string) {
    return run('finalization', async () => {
      if (!(await requireStepUp('estornar entrada de compras'))) return;
      const reversed = await attempt(
        () =>
          invoices.reverse.execute({
            documentKey,
            reason: 'Estorno solicitado pelo usuário no histórico do módulo.',
            user,
          }),
        'Erro ao estornar documento.',
        undefined,
        sayFailure,
      );
      if (!reversed) return;
      // Read after the reversal, since the work may have changed while it ran. If invoice A is
      // reversed while B has edits, B stays in the review and only the message tells of A.
      const work = ENTRY.read();
      // Another invoice's lines, half linked, would be lost.
      if (!isEdited(work) || work.document?.documentKey === documentKey) await showInvoice(reversed.document);
      const { warnings } = reversed;
      if (warnings.length > 0) say('warning', warnings.join(' '));
      else say('success', 'Documento estornado com sucesso.');
    });
  }

  return { reopen, reopenFromHistory, openUnfinished, reverse };
}

export type StoredInvoices = ReturnType<typeof useStoredInvoices>;

/**
 * The status is changed in a copy that goes to the review; nothing is stored here.
 */
export async function goOnReviewing(document: PurchaseDocument): Promise<void> {
  // What another program left half typed could be read here, but never finalized.
  const status = document.status === 'EM_DIGITACAO' ? 'EM_ANALISE' : document.status;
  await showInvoice(await resolveLines({ ...document, status }));
  say('info', 'Documento aberto em modo revisão.');
}

/**
 * Asks the repository anew at each call, so products added since the last one can be matched.
 */
export async function resolveLines(document: PurchaseDocument): Promise<PurchaseDocument> {
  return autoResolvePurchaseDocument(document, await productsRepository.listActive());
}

/** For an invoice that has moved nothing: a newer version may read more of its file. */
async function readFileAgain(document: PurchaseDocument): Promise<PurchaseDocument> {
  const xmlContent = document.fileEvidence?.rawContent;
  if (!xmlContent || hasDownstreamImpact(document)) return document;
  // A name of blanks only counts as missing too.
  const fileName = document.sourceFileName.trim() || 'arquivo.xml';
  try {
    return mergeReanalyzedTraceability(document, await invoices.analyze.analyzeXml({ xmlContent, fileName }));
  } catch {
    // The invoice has been reopened by now, so a file that cannot be read must not stop the
    // review: it goes on with the document as stored.
    return document;
  }
}
