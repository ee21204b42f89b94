/*
 * Joins two live sources, the calculated recommendations and the stored purchase orders, with the
 * local state of filter, search, selection and open dialog. Creating an order goes from the
 * selected recommendations through a fresh check against colleagues' orders to the use case, and
 * the result comes back through showChanged. The steps on an open order take the same way: news
 * first, then a comparison with what the user saw, then the mutation. Both run inside work, which
 * sets the busy flag and turns a failure into a falsy result. The open order that is handed out is
 * the stored copy once that has a later updatedAt.
 */
import { useCallback, useEffect, useMemo, useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { useColleaguesNews } from '@/app/colleagues-news.ts';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useLiveQuery } from '@/app/live-query.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { attempt, showRefusal } from '@/app/outcomes.ts';
import { comprasUseCases } from '@/container/purchasing.ts';
import { useStepUp } from '@/identity/widgets/step-up.tsx';
import { refuse } from '@/lib/refusal.ts';
import { requestSync } from '@/platform/window-events.ts';
import type { PurchaseOrder } from '@/purchasing/model/order.ts';
import { PROPOSED_NOTES } from '@/purchasing/model/order-texts.ts';
import { orderUnitOf, resolveSuggestedUnitCost } from '@/purchasing/model/purchase-suggestion.ts';
import {
  filterOrders,
  filterRecommendations,
  type PurchaseFilter,
} from '@/purchasing/model/purchasing-lists.ts';
import { isBoughtTogether, type ReplenishmentRecommendation } from '@/purchasing/model/replenishment.ts';
import { findSupplier, supplierDisplayName } from '@/purchasing/model/supplier-lookup.ts';
import { PURCHASE_ORDERS } from '@/purchasing/widgets/live-purchase-orders.ts';
import { SUPPLIERS } from '@/purchasing/widgets/live-suppliers.ts';
import { showToast } from '@/ui/index.ts';
import { ORDER_STEPS, type OrderStep } from './order-steps.ts';

/**
 * One shared empty list keeps its identity between renders, so the memoized lists below aren't
 * filtered again while nothing has been read.
 */
const NO_RECOMMENDATIONS: readonly ReplenishmentRecommendation[] = [];
const NO_ORDERS: readonly PurchaseOrder[] = [];

/**
 * Declared outside the hook, it is the same function on every render. refuseOrderedMeanwhile calls
 * it directly as well, to calculate anew instead of trusting the rendered result.
 */
const recommend = () => comprasUseCases.replenishment.execute();

interface OpenOrder {
  /** As it was opened or last changed here. */
  order: PurchaseOrder;
  /**
   * What was typed into a form that was left behind. Opening an order from the list or showing a
   * changed one sets an object without it, which drops the old input.
   */
  typed?: unknown;
}

/** What runs out, the orders under way, and the one that is open. */
export function usePurchasing() {
  const { user } = useCurrentUser();
  const requireStepUp = useStepUp();
  const fetchNews = useColleaguesNews();
  const replenishment = useLiveQuery(recommend);
  const live = useLiveRecords(PURCHASE_ORDERS);
  const { records: suppliers = [] } = useLiveRecords(SUPPLIERS);
  const recommendations = replenishment.result ?? NO_RECOMMENDATIONS;
  const orders = live.records ?? NO_ORDERS;
  const [filter, setFilter] = useState<PurchaseFilter>('all');
  const [search, setSearch] = useState('');
  const [selectedIds, setSelectedIds] = useState<readonly string[]>([]);
  const [open, setOpen] = useState<OpenOrder | null>(null);
  const [isWorking, setIsWorking] = useState(false);
  const openId = open?.order.id ?? '';
  // Cancelled elsewhere it leaves the list, and the supplier must not get it from a window that still shows it.
  const stored = useLiveQuery(useCallback(() => PURCHASE_ORDERS.getById(openId), [openId])).result;

  // Depends on the id alone: opening another order or closing the dialog asks for a sync, while a
  // new version of the same order doesn't.
  useEffect(() => requestSync({ reason: `purchase-order:${openId}` }), [openId]);

  // With a dialog already open no reader is passed, so a form left behind can't take its place. An
  // order that isn't found opens nothing.
  useFormLeftBehind('purchase-order', open ? undefined : PURCHASE_ORDERS.getById, (order, typed) => {
    if (order) setOpen({ order, typed });
  });

  /** The dialog goes on with the order as it is now. */
  function showChanged(order: PurchaseOrder, message: string): void {
    // The list and the dialog get the same record at once, before any live reading brings it. The
    // new open object has no typed input, as that belonged to the order before the change.
    live.show(order);
    setOpen({ order });
    showToast(message, 'success');
  }

  // Callers take a falsy result for a failure and stop there. That is why Result must be an
  // object: a successful operation can't then return something falsy by accident.
  async function work<Result extends object>(operation: () => Promise<Result>, failed: string) {
    setIsWorking(true);
    const done = await attempt(operation, failed);
    setIsWorking(false);
    return done;
  }

  /** A colleague may have ordered the same a moment ago: it would come twice. */
  async function refuseOrderedMeanwhile(selected: readonly ReplenishmentRecommendation[]): Promise<void> {
    // Has to finish before the recommendations are calculated again, or the comparison would run
    // on the same old orders.
    await fetchNews('purchase-order-create');
    const current = new Map((await recommend()).map((each) => [each.productId, each]));
    // Chosen with 0 on order, a product that a colleague has since ordered 10 of gives 10 !== 0
    // and is found. Goods that arrived lower the quantity and count too. A product that is no
    // longer recommended gives undefined, which also differs.
    const ordered = selected.find(
      ({ productId, openPurchaseQuantity }) =>
        current.get(productId)?.openPurchaseQuantity !== openPurchaseQuantity,
    );
    if (!ordered) return;
    // The selection rests on outdated figures, so it is emptied before the refusal. createOrder
    // goes on to create the order as soon as this function returns, so refuse has to end it by
    // throwing.
    setSelectedIds([]);
    refuse(`${ordered.productName} acabou de ser pedido ou de chegar. Confira o que ainda falta.`);
  }

  return {
    recommendations,
    listedRecommendations: useMemo(
      () => filterRecommendations(recommendations, filter, search),
      [recommendations, filter, search],
    ),
    listedOrders: useMemo(() => filterOrders(orders, search), [orders, search]),
    isCalculating: !replenishment.result && !replenishment.hasFailed,
    hasCalculationFailed: replenishment.hasFailed,
    isReadingOrders: !live.records && !live.hasFailed,
    hasReadingFailed: live.hasFailed,
    // Starts both readings, but whoever awaits the result waits for the orders, not for the
    // recommendations.
    reload() {
      replenishment.reload();
      return live.reload();
    },
    counts: {
      critical: recommendations.filter(({ severity }) => severity === 'critical').length,
      warning: recommendations.filter(({ severity }) => severity === 'warning').length,
      openOrders: orders.filter(({ status }) => status !== 'received').length,
    },

    filter,
    setFilter,
    search,
    setSearch,
    clearFilters() {
      setFilter('all');
      setSearch('');
    },

    selectedIds,
    // Works on the ids that React passes in rather than on the rendered ones, so two quick toggles
    // don't undo each other.
    toggle: ({ productId }: ReplenishmentRecommendation) =>
      setSelectedIds((ids) =>
        ids.includes(productId) ? ids.filter((id) => id !== productId) : [...ids, productId],
      ),
    clearSelection: () => setSelectedIds([]),
    async createOrder(): Promise<void> {
      // Taken from the whole list, not from the filtered one: what the search hides stays selected
      // and is ordered too. Ids whose recommendation has gone drop out here.
      const selected = recommendations.filter(({ productId }) => selectedIds.includes(productId));
      const [first] = selected;
      if (!first) return showRefusal('Selecione ao menos uma recomendação.');
      // The first recommendation stands for the whole order, which the check below allows. Its
      // supplier is looked up by id and then by name; found by neither, the order keeps the
      // recommendation's name and a term of 0 days.
      const { supplierId, supplierName } = first;
      if (!selected.every((other) => isBoughtTogether(first, other))) {
        return showRefusal('Selecione recomendações do mesmo fornecedor para gerar um pedido.');
      }
      // Without its usual term, the paper would tell the supplier "0 dia(s)".
      const supplier = findSupplier(suppliers, supplierId) ?? findSupplier(suppliers, supplierName);
      // The check for colleagues' orders runs inside the operation, so the screen is busy
      // meanwhile and a refusal is handled like any other failure.
      const created = await work(async () => {
        await refuseOrderedMeanwhile(selected);
        return comprasUseCases.mutations.createFromRecommendations({
          recommendations: selected.map((recommendation) => ({
            ...recommendation,
            productCode: recommendation.product.code,
            unit: orderUnitOf(recommendation.product),
            unitCost: resolveSuggestedUnitCost(recommendation.product),
          })),
          supplierId,
          // The product still knows the name that the supplier had when the goods came.
          supplierName:
            supplier && !findSupplier([supplier], supplierName)
              ? supplierDisplayName(supplier)
              : supplierName,
          paymentTermDays: supplier?.paymentTermDays ?? 0,
          notes: PROPOSED_NOTES.notes,
          user,
        });
      }, 'Falha ao criar pedido.');
      if (!created) return;
      // Emptied after success: when the creation itself fails, the selection is still there for
      // another try.
      setSelectedIds([]);
      setFilter('open');
      showChanged(created.order, `Pedido ${created.order.number} criado como sugestão.`);
    },

    isWorking,
    open: open && { ...open, order: stored && stored.updatedAt > open.order.updatedAt ? stored : open.order },
    openOrder: (order: PurchaseOrder) => setOpen({ order }),
    closeOrder: () => setOpen(null),
    showChanged,
    async takeStep(step: OrderStep, { id: orderId, auditTrail }: PurchaseOrder): Promise<void> {
      const { passwordFor, done, failed } = ORDER_STEPS[step];
      // A colleague may have corrected it a moment ago: approved without that, the supplier gets the mistake.
      const news = fetchNews(`purchase-order:${orderId}`);
      // Comes before work, so the screen isn't marked busy while the password is asked for. The
      // news is already being fetched by then and loses no time to the typing. Without a
      // confirmation nothing is changed.
      if (passwordFor && !(await requireStepUp(passwordFor))) return;
      const taken = await work(async () => {
        await news;
        // Read after the news has come in, to compare the stored order with the one that the user
        // saw. With 3 audit entries seen and 4 stored, the step is refused.
        const order = await PURCHASE_ORDERS.getById(orderId);
        // Approved all the same, it would be unread. The sync dates an order anew without any change.
        if (order && order.auditTrail.length !== auditTrail.length) {
          // Puts the newer order into the dialog first, so that the refusal's request to check it
          // makes sense.
          setOpen({ order });
          refuse('O pedido acabou de ser alterado. Confira antes de continuar.');
        }
        // The step's name is also the name of the mutation, so a new step needs a mutation of the
        // same name besides its entry in ORDER_STEPS.
        return comprasUseCases.mutations[step]({ orderId, user });
      }, failed);
      if (taken) showChanged(taken.order, `Pedido ${taken.order.number} ${done}.`);
    },
    user,
    requireStepUp,
  };
}

export type PurchasingScreen = ReturnType<typeof usePurchasing>;
