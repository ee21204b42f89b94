/*
 * Holds the state of the history correction and runs its two use cases. The scan starts on mount
 * and fills `candidates` or `scanFailure`; `choose` then fixes the candidate and opens the target
 * step, `change` collects the choices, and `apply` sends them and ends at the result. The hook
 * sets just the steps 'choose-target' and 'result' itself; other moves come from its caller
 * through `setStep`. Targets and the estimate are computed from this state on each render, so they
 * cannot lag behind it.
 */
import { useEffect, useState } from 'react';
import { attempt, showRefusal } from '@/app/outcomes.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { sumQuantities } from '@/catalog/model/quantity.ts';
import { catalogUseCases } from '@/container/catalog.ts';
import type { HistoryCorrection } from '@/encounters/domain/model/history-correction.ts';
import {
  type MisidentifiedProductCandidate,
  normalizeItemNameKey,
} from '@/encounters/domain/model/misnamed-items.ts';
import type { ActingUser } from '@/identity/model/user.ts';
import { useStepUp } from '@/identity/widgets/step-up.tsx';
import { putNamedFirst, searchedBy } from '@/lib/search-text.ts';

export type CorrectionStep = 'list' | 'choose-target' | 'confirm' | 'result';

const NOTHING_CHOSEN = { filter: '', targetSearch: '', targetId: '', reason: '' };

/** The way from a wrongly named product to its corrected sales. It begins anew with each opening. */
export function useHistoryCorrection(products: readonly Product[], user: ActingUser) {
  const requireStepUp = useStepUp();
  const [step, setStep] = useState<CorrectionStep>('list');
  // Undefined until the scan has answered; an empty array is an answer too.
  const [candidates, setCandidates] = useState<readonly MisidentifiedProductCandidate[]>();
  const [scanFailure, setScanFailure] = useState('');
  const [candidate, setCandidate] = useState<MisidentifiedProductCandidate>();
  const [choice, setChoice] = useState(NOTHING_CHOSEN);
  const [isApplying, setApplying] = useState(false);
  const [result, setResult] = useState<HistoryCorrection>();

  useEffect(() => {
    // The scan may answer after the dialog is gone. The cleanup turns this flag off, and late
    // answers or failures are then dropped.
    let isOpen = true;
    attempt(
      () => catalogUseCases.detectMisidentifiedProducts.execute(),
      'Falha ao varrer produtos reidentificados.',
      undefined,
      (message) => isOpen && setScanFailure(message),
    ).then((found) => isOpen && found && setCandidates(found));
    return () => {
      isOpen = false;
    };
  }, []);

  // Looked up among all products rather than the shown targets: the origin itself is a valid
  // choice, yet `findTargets` leaves it out.
  const target = products.find(({ id }) => id === choice.targetId);

  async function apply(): Promise<void> {
    if (!candidate || !target) return;
    // Identity is confirmed before anything is sent; a refusal leaves the step and the choices as
    // they were.
    if (!(await requireStepUp('corrigir histórico de produto'))) {
      showRefusal('Confirmação cancelada.');
      return;
    }
    setApplying(true);
    const corrected = await attempt(
      () =>
        catalogUseCases.correctMisidentifiedProductHistory.execute({
          fromProductId: candidate.productId,
          toProductId: target.id,
          historicalNameFilter: choice.filter,
          reason: choice.reason,
          user,
        }),
      'Falha ao corrigir histórico de produto.',
    );
    setApplying(false);
    // Without an answer the step stays where it is, with the choices kept for another try.
    if (!corrected) return;
    setResult(corrected);
    setStep('result');
  }

  return {
    step,
    setStep,
    candidates,
    scanFailure,
    candidate,
    choice,
    target,
    targets: findTargets(products, candidate, choice.targetSearch),
    estimate: estimateItems(candidate, choice.filter),
    result,
    isApplying,
    apply,
    // Merges into the latest state, so a change of one field keeps the others.
    change: (changes: Partial<typeof NOTHING_CHOSEN>) => setChoice((current) => ({ ...current, ...changes })),
    /** "Keep this product" was said of another one: its sales must not follow. */
    choose(chosen: MisidentifiedProductCandidate) {
      setCandidate(chosen);
      // Starts the filter with the first historical name, or with an empty one, meaning all items,
      // if there is none.
      setChoice({ ...NOTHING_CHOSEN, filter: chosen.historicalNames[0]?.catalogItemName ?? '' });
      setStep('choose-target');
    },
  };
}

export type HistoryCorrectionState = ReturnType<typeof useHistoryCorrection>;

const MAX_TARGETS = 20;

const findsProduct = searchedBy(({ name, code, ean }: Product) => [name, code, ean]);

function findTargets(
  products: readonly Product[],
  candidate: MisidentifiedProductCandidate | undefined,
  search: string,
): Product[] {
  // The origin has its own "keep" option, and products that are not 'ATIVO' cannot receive sales.
  const found = products
    .filter(({ id, status }) => id !== candidate?.productId && status === 'ATIVO')
    .filter(findsProduct(search));
  // Ordering comes before the cut, so that the products `putNamedFirst` moves up are not lost
  // beyond the first 20.
  return putNamedFirst(found, search).slice(0, MAX_TARGETS);
}

function estimateItems(candidate: MisidentifiedProductCandidate | undefined, filter: string) {
  const key = normalizeItemNameKey(filter);
  // An empty key lets all names through. With names of 3 and 2 items, no filter gives 5 items, and
  // the first name as filter gives 3. Names are compared by normalized key, so a filter that is
  // just part of a name matches nothing.
  const names = (candidate?.historicalNames ?? []).filter(
    ({ normalizedKey }) => !key || normalizedKey === key,
  );
  return {
    items: names.reduce((total, { itemCount }) => total + itemCount, 0),
    quantity: sumQuantities(names.map(({ totalQuantity }) => totalQuantity)),
  };
}
