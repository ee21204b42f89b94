/*
 * Joins an open purchase order to the form typed over it, and returns both with the flags and
 * actions the dialog needs. Edits are the difference between the opened and the typed form.
 * Saving, receiving and cancelling run through `form.save`, and then `show` reopens the form on
 * the order that came back. `shownVersion` holds the `updatedAt` the form was last opened on: a
 * changed order refreshes an unedited form at once, while begun edits wait to be laid over it.
 * Edits on an order that is no longer editable are dropped with a warning.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { type Question, useConfirmation } from '@/app/confirmation.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { attempt, showRefusal } from '@/app/outcomes.ts';
import { textsIn, useRecordForm } from '@/app/record-form.ts';
import { PRODUCTS } from '@/catalog/widgets/live-catalog.ts';
import { comprasUseCases } from '@/container/purchasing.ts';
import { isOneOf } from '@/lib/values.ts';
import type { PurchaseOrder } from '@/purchasing/model/order.ts';
import { LAST_ITEM_MESSAGE } from '@/purchasing/model/order-edits.ts';
import {
  changeLineUnit,
  describeDoubtfulReceipts,
  layEditsOver,
  listPurchaseOrderEdits,
  type PurchaseOrderForm,
  type PurchaseOrderLineForm,
  previewPurchaseOrder,
  purchaseOrderToForm,
  readProposedCost,
  readReceipts,
  refuseWrongFigures,
} from '@/purchasing/model/order-form.ts';
import { ORDER_PARTS } from '@/purchasing/model/order-parts.ts';
import { isPurchaseOrderEditable } from '@/purchasing/model/order-status.ts';
import type { DocumentActionResult } from '@/purchasing/model/order-texts.ts';
import { applyPurchaseReceipts, type PurchaseReceipt } from '@/purchasing/model/order-totals.ts';
import { PURCHASE_ORDERS } from '@/purchasing/widgets/live-purchase-orders.ts';
import { showToast } from '@/ui/index.ts';
import type { PurchasingScreen } from './use-purchasing.ts';

const DISCARD: Question = {
  title: 'Descartar o que foi digitado?',
  description: 'As alterações não salvas do pedido serão perdidas.',
  confirmLabel: 'Descartar',
};

/** What is typed into the open order, and what can be done with it. */
export function usePurchaseOrder(
  { order, typed }: NonNullable<PurchasingScreen['open']>,
  screen: PurchasingScreen,
) {
  const { user, requireStepUp } = screen;
  const { id: orderId, status } = order;
  const form = useRecordForm({
    name: 'purchase-order',
    id: orderId,
    shared: textsIn(PURCHASE_ORDERS, orderId, purchaseOrderToForm, ORDER_PARTS),
    createForm: () => purchaseOrderToForm(order),
    typed,
  });
  const confirmation = useConfirmation();
  const { records: products } = useLiveRecords(PRODUCTS);
  const edits = listPurchaseOrderEdits(form.opened, form.form);
  // `show` has to set this to the order's `updatedAt`. It is called during rendering, and if the
  // two stayed different the condition would hold again on each pass and React would stop with an
  // error.
  const [shownVersion, setShownVersion] = useState(order.updatedAt);
  // Another window, or a step, changed it. An edit that has begun is laid over the order when it is saved.
  if (order.updatedAt !== shownVersion && !edits) show(order, form.form);

  const isEditable = isPurchaseOrderEditable(order);
  // For example, a draft is being edited here while it is approved in another window: `edits` is
  // still there, but the new status no longer lets it be saved.
  const isOvertaken = edits !== null && !isEditable;
  // As an effect event it sees the latest order and form, while the effect depends on
  // `isOvertaken` alone. The warning therefore comes when that turns true, not on each keystroke
  // or render.
  const giveUpEdits = useEffectEvent(() => {
    show(order, form.form);
    showToast(
      'O pedido avançou em outra janela ou aparelho. As alterações não salvas foram descartadas.',
      'warning',
    );
  });
  // They can't be saved any more, and would keep the order from being sent.
  useEffect(() => {
    if (isOvertaken) giveUpEdits();
  }, [isOvertaken]);

  // Replaces the header fields and lines with those of `changed`, and takes from `kept` just the
  // receipts and the two reasons. Callers leave out what has been used up: `receive` keeps the
  // cancellation reason, `cancel` keeps nothing.
  function show(changed: PurchaseOrder, kept: Partial<PurchaseOrderForm>) {
    const { receipts, receiptReason, cancellationReason } = kept;
    form.open(purchaseOrderToForm(changed), { receipts, receiptReason, cancellationReason });
    setShownVersion(changed.updatedAt);
  }

  function showSaved(saved: PurchaseOrder, done: string, kept: Partial<PurchaseOrderForm>) {
    show(saved, kept);
    screen.showChanged(saved, `Pedido ${saved.number} ${done}.`);
  }

  async function receive(receipts: readonly PurchaseReceipt[]): Promise<void> {
    const { receiptReason: reason, cancellationReason } = form.form;
    // The result is used for `hasDivergence` alone, so that the step-up is asked before saving and
    // just for receipts that need it. If it is refused, nothing is sent and the typed figures stay
    // in the form.
    const { hasDivergence } = applyPurchaseReceipts(order, receipts, order.updatedAt);
    if (hasDivergence && !(await requireStepUp('autorizar divergência de recebimento'))) return;
    const received = await form.save(() => {
      refuseWrongFigures(form.form);
      return comprasUseCases.mutations.receive({ orderId, user, receipts, reason });
    }, 'Falha ao registrar recebimento.');
    if (!received) return;
    show(received.order, { cancellationReason });
    screen.showChanged(received.order, `Recebimento do pedido ${received.order.number} registrado.`);
  }

  async function hand(over: () => Promise<DocumentActionResult>, failed: string): Promise<void> {
    const result = await attempt(over, failed);
    // Without a result there is no toast from here. A result that isn't `done` is still an answer,
    // and its message is shown as a warning.
    if (result) showToast(result.message, result.done ? 'success' : 'warning');
  }

  const changeLine = (id: string, change: Partial<PurchaseOrderLineForm>) =>
    form.update(({ lines }) => ({
      lines: lines.map((line) => (line.id === id ? { ...line, ...change } : line)),
    }));

  return {
    order,
    form,
    confirmation,
    preview: previewPurchaseOrder(order, form.form),
    isEdited: edits !== null,
    isEditable,
    isReceivable: isOneOf(['sent', 'partially_received', 'divergent'], status),
    hasReceipts: readReceipts(form.form.receipts).length > 0,
    isCancellable: !isOneOf(['received', 'closed', 'cancelled'], status),
    isBusy: form.saving || screen.isWorking,

    addLine: (line: PurchaseOrderLineForm) => form.update(({ lines }) => ({ lines: [...lines, line] })),
    changeLine,
    changeUnit(line: PurchaseOrderLineForm, unit: string) {
      // The products may not have been read yet, or may lack this one. Then just the unit changes
      // and the line's other figures stay as typed, since `changeLineUnit` needs the product.
      const product = products?.find(({ id }) => id === line.productId);
      const proposed = readProposedCost(order, line.id);
      changeLine(line.id, product ? changeLineUnit(line, unit, product, proposed) : { unit });
    },
    removeLine({ id, productName }: PurchaseOrderLineForm) {
      // Counts the lines in the form, not those in the order: if one of two was already removed
      // but not saved, removing the other is refused.
      if (form.form.lines.length === 1) return showRefusal(LAST_ITEM_MESSAGE);
      confirmation.ask(
        {
          title: 'Excluir item do pedido?',
          description: `O item ${productName} será removido do rascunho do pedido. A exclusão só será persistida ao salvar as alterações.`,
          confirmLabel: 'Excluir item',
          cancelLabel: 'Manter item',
        },
        () => form.update(({ lines }) => ({ lines: lines.filter((line) => line.id !== id) })),
      );
    },

    async save(): Promise<void> {
      const saved = await form.save(() => {
        refuseWrongFigures(form.form);
        // Lays the edits over the current `order`, which may be newer than the one the form was
        // opened on. Without edits `laid` is null, and spreading null adds no fields to the
        // update.
        const laid = edits && layEditsOver(order, edits, form.form);
        return comprasUseCases.mutations.updateDraft({ orderId, user, ...laid });
      }, 'Falha ao salvar pedido.');
      if (saved) showSaved(saved.order, 'atualizado', form.form);
    },
    receive(): unknown {
      const receipts = readReceipts(form.form.receipts);
      const description = describeDoubtfulReceipts(order, receipts);
      // `receive` here means the function declared above, not this method, because a method's
      // short form doesn't bind its own name. A doubtful total is thus confirmed first, then
      // checked for divergence and its step-up, and saved last.
      if (!description) return receive(receipts);
      const question = { title: 'O total recebido está certo?', description, confirmLabel: 'Registrar' };
      return confirmation.ask(question, () => receive(receipts));
    },
    async cancel(): Promise<void> {
      // Comes before the save, so a refused step-up leaves the order and the typed reason as they
      // are.
      if (!(await requireStepUp('cancelar pedido de compra'))) return;
      const cancelled = await form.save(
        () => comprasUseCases.mutations.cancel({ orderId, user, reason: form.form.cancellationReason }),
        'Falha ao cancelar pedido.',
      );
      if (cancelled) showSaved(cancelled.order, 'cancelado', {});
    },

    print: () => hand(() => comprasUseCases.documents.print(order), 'Falha ao imprimir pedido.'),
    hand,
    leave(): void {
      // The typed text is forgotten only when closing is settled. Someone who turns down the
      // question returns to the form with everything still in it.
      const close = () => {
        form.forget();
        screen.closeOrder();
      };
      if (form.hasChanges) confirmation.ask(DISCARD, close);
      else close();
    },
  };
}

/**
 * Derived from the hook, so a member added to the returned object is at once known to the sections
 * that take `opened`.
 */
export type OpenPurchaseOrder = ReturnType<typeof usePurchaseOrder>;
