import { useMemo, useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { type Question, useConfirmation } from '@/app/confirmation.ts';
import { useKeptWork } from '@/app/kept-work.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { attempt } from '@/app/outcomes.ts';
import { PRODUCTS } from '@/catalog/widgets/live-catalog.ts';
import { productsRepository, purchaseOrdersRepository, xmlImportsKV } from '@/container/index.ts';
import { importacaoXmlUseCases as invoices } from '@/container/purchasing.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { useStepUp } from '@/identity/widgets/step-up.tsx';
import { sumCents, toCents } from '@/lib/money.ts';
import { compareAlphaNumeric, compareCodeUnits } from '@/lib/sorting.ts';
import {
  hasDownstreamImpact,
  isPurchaseDocumentEffective,
  PURCHASE_DOCUMENT_PERMISSIONS,
  type PurchaseDocument,
  type PurchaseOrderLink,
} from '@/purchasing/model/document.ts';
import { isEffectiveEntry, isPendingItem } from '@/purchasing/model/entry-history.ts';
import { autoResolvePurchaseDocument } from '@/purchasing/model/item-resolution.ts';
import type { ManualEntryForm } from '@/purchasing/model/manual-entry-form.ts';
import type { PurchaseOrder } from '@/purchasing/model/order.ts';
import { createPurchaseOrderLink } from '@/purchasing/model/order-matching.ts';
import { productOptionLabel } from '@/purchasing/model/product-lookup.ts';
import { mergeReanalyzedTraceability } from '@/purchasing/model/reanalysis.ts';
import { PURCHASE_INVOICES } from '@/purchasing/widgets/live-purchase-invoices.ts';
import { ENTRY, editDocument, isEdited, say, sayFailure, showDocument, silence } from './entry-work.ts';

const REPLACE: Question = {
  title: 'Descartar a entrada em revisão?',
  description: 'Os vínculos, lotes e valores já conferidos nela serão perdidos.',
  confirmLabel: 'Descartar',
};

type Running = 'analysis' | 'finalization' | null;

/** The invoice that is being entered, and all that can be done with it and with the stored ones. */
export function usePurchaseEntry() {
  const { user } = useCurrentUser();
  const requireStepUp = useStepUp();
  const work = useKeptWork(ENTRY);
  const products = useActiveProducts();
  const history = useLiveRecords(PURCHASE_INVOICES);
  const [running, setRunning] = useState<Running>(null);
  const [candidateError, setCandidateError] = useState('');
  const replacing = useConfirmation();
  const { document } = work;
  const known = history.records ?? [];

  async function run<Result>(kind: Running, task: () => Promise<Result>): Promise<Result> {
    setRunning(kind);
    try {
      return await task();
    } finally {
      setRunning(null);
    }
  }

  /** Before another invoice takes the place of the one that is being reviewed. */
  function replaceWork(replace: () => void): void {
    if (isEdited(ENTRY.read())) replacing.ask(REPLACE, replace);
    else replace();
  }

  function analyzeFile(file: File) {
    return run('analysis', async () => {
      silence();
      const analyzed = await attempt(
        async () => {
          const fresh = await invoices.analyze.analyzeXml({
            xmlContent: await file.text(),
            fileName: file.name,
          });
          return { fresh, stored: await xmlImportsKV.get(fresh.documentKey, null) };
        },
        'Erro ao analisar XML.',
        undefined,
        sayFailure,
      );
      if (!analyzed) return;
      const { fresh, stored } = analyzed;
      if (stored) offer(mergeReanalyzedTraceability(stored, fresh), describeKnown(stored));
      else {
        await showInvoice(fresh);
        say('success', 'Documento XML analisado com sucesso.');
      }
    });
  }

  function prepareManualEntry(form: ManualEntryForm) {
    return run('analysis', async () => {
      silence();
      const prepared = await attempt(
        () => invoices.prepareManualEntry.execute(form),
        'Erro ao montar entrada manual.',
        undefined,
        sayFailure,
      );
      if (!prepared) return;
      const { document: entry, duplicate } = prepared;
      await showInvoice(entry);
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
    if (!candidate) return;
    return run('analysis', async () => {
      setCandidateError('');
      if (candidate.status !== 'FINALIZADO') {
        await showInvoice(await resolveLines(candidate));
        return say(
          'info',
          candidate.status === 'REPROCESSADO'
            ? 'Documento reprocessado aberto em modo revisão controlada. Revise os dados e finalize novamente se houver alteração operacional.'
            : 'Documento aberto em modo revisão.',
        );
      }
      const reopened = await reopen(
        candidate.documentKey,
        'Reabertura solicitada pelo operador ao aceitar revisão de XML já ingerido.',
        (error) => {
          setCandidateError(error);
          sayFailure(error);
        },
      );
      if (!reopened) return;
      await showInvoice(await resolveLines(mergeReanalyzedTraceability(reopened, candidate)));
      say('info', 'Documento reaberto para revisão — revise os itens e finalize novamente.');
    });
  }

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
    await showInvoice(await resolveLines(await readFileAgain(reopened)));
    say(
      'info',
      hasDownstreamImpact(reopened)
        ? 'Documento reaberto com snapshot operacional preservado para revisão financeira segura.'
        : 'Documento reaberto com vínculos e dados de lote/validade reavaliados.',
    );
    return true;
  }

  /** One that was reopened before and left. */
  async function openReopened(documentKey: string) {
    const stored = await xmlImportsKV.get(documentKey, null);
    if (!stored) return;
    await showInvoice(stored);
    say('info', 'Documento aberto em modo revisão.');
  }

  /** Gives whether it is final now. */
  function finalize(): Promise<boolean> {
    return run('finalization', async () => {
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
      if (finalized.alreadyFinalized) say('warning', finalized.warnings.join(' '));
      else say('success', 'Documento finalizado com sucesso.', finalized.warnings);
      return true;
    });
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
      const work = ENTRY.read();
      // Another invoice's lines, half linked, would be lost.
      if (!isEdited(work) || work.document?.documentKey === documentKey) await showInvoice(reversed.document);
      const { warnings } = reversed;
      if (warnings.length > 0) say('warning', warnings.join(' '));
      else say('success', 'Documento estornado com sucesso.');
    });
  }

  const may = (action: keyof typeof PURCHASE_DOCUMENT_PERMISSIONS) =>
    can(user, PURCHASE_DOCUMENT_PERMISSIONS[action]);
  const isUntouched = isPurchaseDocumentEffective(document?.status) && !isEdited(work);

  return {
    ...work,
    user,
    products,
    history,
    isAnalyzing: running === 'analysis',
    isFinalizing: running === 'finalization',
    candidateError,
    replacing,
    replaceWork,
    pendingCount: useMemo(() => document?.items.filter(isPendingItem).length ?? 0, [document]),
    may,
    maySuggestPrices: can(user, 'importacaoxml.price.suggest'),
    /** Finalized twice without a change, an invoice could never be reversed. */
    canReview: may('editFinancial') && may('finalize') && !isUntouched,
    isEffective: document !== null && isEffectiveEntry(document, known),
    analyzeFile,
    prepareManualEntry,
    dismissCandidate,
    acceptCandidate,
    reopenFromHistory,
    openReopened,
    finalize,
    reverse,
  };
}

export type PurchaseEntry = ReturnType<typeof usePurchaseEntry>;

/** The order is looked up; the answer for a number that was typed on since is of no use. */
export async function editOrderLink(patch: Partial<PurchaseOrderLink>): Promise<void> {
  if (patch.purchaseOrderNumber !== undefined) ENTRY.change((work) => ({ ...work, order: undefined }));
  editDocument((document) => ({
    ...document,
    purchaseOrderLink: { ...(document.purchaseOrderLink ?? createPurchaseOrderLink(document)), ...patch },
  }));
  if (patch.purchaseOrderNumber !== undefined) await compareWithOrder();
}

/** Reads the order as it now stands. */
export async function compareWithOrder(): Promise<void> {
  const number = orderNumberOf(ENTRY.read().document);
  if (!number) return;
  const order = await findOrder(number);
  if (orderNumberOf(ENTRY.read().document) !== number) return;
  ENTRY.change((work) => ({ ...work, order }));
  editDocument((document) => document);
}

async function showInvoice(document: PurchaseDocument): Promise<void> {
  showDocument(document, await findOrder(orderNumberOf(document)));
}

async function findOrder(number: string): Promise<PurchaseOrder | undefined> {
  const order = number ? await purchaseOrdersRepository.getByNumber(number) : undefined;
  return order?.deletedAt ? undefined : order;
}

function orderNumberOf(document: PurchaseDocument | null): string {
  return document?.purchaseOrderLink?.purchaseOrderNumber.trim() ?? '';
}

/** In the order of their labels, as lists offer them. */
function useActiveProducts() {
  const { records } = useLiveRecords(PRODUCTS);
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

async function resolveLines(document: PurchaseDocument): Promise<PurchaseDocument> {
  return autoResolvePurchaseDocument(document, await productsRepository.listActive());
}

/** For an invoice that has moved nothing: a newer version may read more of its file. */
async function readFileAgain(document: PurchaseDocument): Promise<PurchaseDocument> {
  const xmlContent = document.fileEvidence?.rawContent;
  if (!xmlContent || hasDownstreamImpact(document)) return document;
  const fileName = document.sourceFileName.trim() || 'arquivo.xml';
  try {
    return mergeReanalyzedTraceability(document, await invoices.analyze.analyzeXml({ xmlContent, fileName }));
  } catch {
    return document;
  }
}

function describeKnown(stored: PurchaseDocument): string {
  return hasDownstreamImpact(stored)
    ? 'Documento já existente encontrado. O snapshot operacional foi preservado. Abra a revisão para reprocessar com segurança e registrar nova revisão formal.'
    : 'Documento já existente encontrado com dados de lote/validade atualizados. Abra a revisão para reprocessar com segurança.';
}

function isBalanced({ installments, totals }: PurchaseDocument): boolean {
  const gap = sumCents(installments.map(({ amount }) => amount)) - toCents(totals.totalAmount);
  return Math.abs(gap) <= 1;
}
