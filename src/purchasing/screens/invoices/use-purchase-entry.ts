/*
 * Takes an invoice from an XML file or a typed form through the review to its finalization, and
 * gives the screen one object with the state and the operations. The document under review lives
 * in ENTRY: rendering reads it through useKeptWork, while the handlers call ENTRY.read() for the
 * value of that moment. A new invoice ends up in showInvoice; one that is stored already is
 * offered as a candidate, or refused when it has ended. Analysis and finalization go through
 * `run`, which records the kind of task for the two progress flags.
 */
import { useMemo, useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { type Question, useConfirmation } from '@/app/confirmation.ts';
import { useKeptWork } from '@/app/kept-work.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { attempt, showRefusal } from '@/app/outcomes.ts';
import type { RecordForm } from '@/app/record-form.ts';
import { PRODUCTS } from '@/catalog/widgets/live-catalog.ts';
import { xmlImportsKV } from '@/container/index.ts';
import { importacaoXmlUseCases as invoices } from '@/container/purchasing.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { useStepUp } from '@/identity/widgets/step-up.tsx';
import { sumCents, toCents } from '@/lib/money.ts';
import { compareAlphaNumeric, compareCodeUnits } from '@/lib/sorting.ts';
import { readXmlFile } from '@/platform/xml.ts';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import {
  hasDownstreamImpact,
  isPurchaseDocumentEnded,
  PURCHASE_DOCUMENT_PERMISSIONS,
} from '@/purchasing/model/document-status.ts';
import { isEffectiveEntry, isPendingItem } from '@/purchasing/model/entry-history.ts';
import { describeTypedInvoice, type ManualEntryForm } from '@/purchasing/model/manual-entry-form.ts';
import { productOptionLabel } from '@/purchasing/model/product-lookup.ts';
import { mergeReanalyzedTraceability } from '@/purchasing/model/reanalysis.ts';
import { describeEndedInvoice } from '@/purchasing/model/reversal-texts.ts';
import { PURCHASE_INVOICES } from '@/purchasing/widgets/live-purchase-invoices.ts';
import {
  ENTRY,
  type EntryTask,
  isEdited,
  type RunEntryTask,
  say,
  sayFailure,
  silence,
} from './entry-work.ts';
import { showInvoice } from './order-comparison.ts';
import { useKnownInvoice } from './use-known-invoice.ts';
import { useStoredInvoices } from './use-stored-invoices.ts';

const REPLACE: Question = {
  title: 'Descartar a entrada em revisão?',
  description: 'Os vínculos, lotes e valores já conferidos nela serão perdidos.',
  confirmLabel: 'Descartar',
};

/** The invoice that is being entered, and all that can be done with it and with the stored ones. */
export function usePurchaseEntry() {
  const { user } = useCurrentUser();
  const requireStepUp = useStepUp();
  const work = useKeptWork(ENTRY);
  const products = useActiveProducts();
  const history = useLiveRecords(PURCHASE_INVOICES);
  const [running, setRunning] = useState<EntryTask | null>(null);
  const replacing = useConfirmation();
  const { document } = work;
  // Empty until the live records arrive, so isEffectiveEntry has no history to compare with before
  // then.
  const known = history.records ?? [];

  const run: RunEntryTask = async (kind, task) => {
    setRunning(kind);
    try {
      // The await is needed: with a bare return the finally block would clear the running kind
      // while the task was still going on. Clearing it there also frees the screen when a task
      // throws.
      return await task();
    } finally {
      setRunning(null);
    }
  };
  // `reopen` is taken out of what goes to the screen, because it only changes the stored invoice
  // and shows nothing. useKnownInvoice needs it, and the screen gets reopenFromHistory instead.
  const { reopen, ...stored } = useStoredInvoices(run);
  // `offer` stays inside as well: only the two ways of entering an invoice below call it.
  const { offer, ...met } = useKnownInvoice(run, reopen);

  /** Before another invoice takes the place of the one that is being reviewed. */
  function replaceWork(replace: () => void): void {
    // Work without edits is replaced at once. Otherwise `replace` is handed to the confirmation,
    // so code that follows a call to replaceWork cannot count on the replacement having happened.
    if (isEdited(ENTRY.read())) replacing.ask(REPLACE, replace);
    else replace();
  }

  function analyzeFile(file: File) {
    return run('analysis', async () => {
      silence();
      const analyzed = await attempt(
        async () => {
          // The analysis comes first because it yields the document key under which a stored
          // invoice is looked up. Both steps share one attempt, so an unreadable file and a failed
          // lookup end in the same message.
          const fresh = await invoices.analyze.analyzeXml({
            xmlContent: await readXmlFile(file),
            fileName: file.name,
          });
          return { fresh, stored: await xmlImportsKV.get(fresh.documentKey, null) };
        },
        'Erro ao analisar XML.',
        undefined,
        sayFailure,
      );
      if (!analyzed) return;
      // Here `stored` is the invoice found under the same key, or null, and hides the hook's
      // operations of that name.
      const { fresh, stored } = analyzed;
      // Ended invoices are sorted out before the offer, so that a file cannot make one of them a
      // candidate for reopening.
      if (stored && isPurchaseDocumentEnded(stored.status)) {
        ENTRY.change((work) => ({ ...work, origin: 'manual' }));
        // What is said beneath the form stands out of sight.
        showRefusal(describeEndedInvoice(stored));
      } else if (stored) offer(mergeReanalyzedTraceability(stored, fresh), describeKnown(stored));
      else {
        await showInvoice(fresh);
        say('success', 'Documento XML analisado com sucesso.');
      }
    });
  }

  function prepareManualEntry(form: RecordForm<ManualEntryForm>) {
    return run('analysis', async () => {
      silence();
      // This `typed` goes into the work after the entry is shown. The one inside the save callback
      // is another value, handed over by form.save.
      const typed = describeTypedInvoice(form.form);
      const prepared = await form.save(
        (_changes, { typed }) => invoices.prepareManualEntry.execute(typed),
        'Erro ao montar entrada manual.',
        // Only the finalization stores it: until then what was typed stays typed.
        () => ({}),
      );
      if (!prepared) return;
      const { document: entry, duplicate } = prepared;
      await showInvoice(entry);
      ENTRY.change((work) => ({ ...work, typed }));
      // The prepared entry is on show in each of these outcomes and only the message differs. A
      // duplicate comes before installments that do not add up, and is offered beside the new
      // entry instead of replacing it.
      if (duplicate) {
        offer(
          duplicate,
          'Entrada manual semanticamente duplicada detectada. Revise o documento existente antes de efetivar novamente.',
        );
      } else if (isBalanced(entry)) say('success', 'Entrada manual preparada para revisão.');
      else {
        say('warning', 'Ajuste as parcelas para fechar com o total da entrada manual antes da finalização.');
      }
    });
  }

  /** Gives whether it is final now. */
  function finalize(): Promise<boolean> {
    return run('finalization', async () => {
      // Read once, before the step-up, so the document that is checked against the history is the
      // very one that is sent. With no document, or without the step-up, the answer is false and
      // no use case runs.
      const reviewed = ENTRY.read().document;
      if (!reviewed || !(await requireStepUp('finalizar entrada de compras'))) return false;
      const input = { document: reviewed, user };
      const finalized = await attempt(
        () =>
          isEffectiveEntry(reviewed, known)
            ? invoices.reprocess.execute(input)
            : invoices.finalize.execute(input),
        'Erro ao finalizar entrada de compras.',
        undefined,
        sayFailure,
      );
      if (!finalized) return false;
      await showInvoice(finalized.document);
      // An invoice that was final already still counts as success for the caller; only the message
      // differs, made of the warnings alone.
      if (finalized.alreadyFinalized) say('warning', finalized.warnings.join(' '));
      else {
        const told = ['Documento finalizado com sucesso.', ...finalized.counted].join(' ');
        // Anything in `counted` turns the tone to a warning, although the finalization succeeded.
        // With two texts there, the message has three parts: the success sentence and both of
        // them.
        say(finalized.counted.length > 0 ? 'warning' : 'success', told, finalized.warnings);
      }
      return true;
    });
  }

  const may = (action: keyof typeof PURCHASE_DOCUMENT_PERMISSIONS) =>
    can(user, PURCHASE_DOCUMENT_PERMISSIONS[action]);
  const isEnded = document !== null && isPurchaseDocumentEnded(document.status);

  // Of keys with the same name the later one wins, so a new field in the work must not share a
  // name with anything listed after it.
  return {
    ...work,
    user,
    products,
    history,
    isAnalyzing: running === 'analysis',
    isFinalizing: running === 'finalization',
    replacing,
    replaceWork,
    pendingCount: useMemo(() => document?.items.filter(isPendingItem).length ?? 0, [document]),
    may,
    maySuggestPrices: can(user, 'importacaoxml.price.suggest'),
    canReview: may('editFinancial') && may('finalize') && !isEnded,
    isEffective: document !== null && isEffectiveEntry(document, known),
    analyzeFile,
    prepareManualEntry,
    finalize,
    ...met,
    ...stored,
  };
}

export type PurchaseEntry = ReturnType<typeof usePurchaseEntry>;

/** In the order of their labels, as lists offer them. */
function useActiveProducts() {
  const { records } = useLiveRecords(PRODUCTS);
  // Each label is built once and carried along for the sort, not rebuilt at each comparison. Equal
  // labels are ordered by id, so their order does not hang on how the records arrive.
  return useMemo(
    () =>
      (records ?? [])
        .filter(({ status }) => status === 'ATIVO')
        .map((product) => ({ product, label: productOptionLabel(product) }))
        .sort((a, b) => compareAlphaNumeric(a.label, b.label) || compareCodeUnits(a.product.id, b.product.id))
        .map(({ product }) => product),
    [records],
  );
}

function describeKnown(stored: PurchaseDocument): string {
  return hasDownstreamImpact(stored)
    ? 'Documento já existente encontrado. O snapshot operacional foi preservado. Abra a revisão para reprocessar com segurança e registrar nova revisão formal.'
    : 'Documento já existente encontrado com dados de lote/validade atualizados. Abra a revisão para reprocessar com segurança.';
}

/**
 * Compares whole cents and lets one cent of rounding pass. Three installments of 33.33 against
 * 100.00 give 9999 - 10000 = -1, which is balanced; three of 33.30 give -10, which is not.
 */
function isBalanced({ installments, totals }: PurchaseDocument): boolean {
  const gap = sumCents(installments.map(({ amount }) => amount)) - toCents(totals.totalAmount);
  return Math.abs(gap) <= 1;
}
