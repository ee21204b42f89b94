/*
 * Shows the receiving part of an open order: one row per item with what was ordered, what has been
 * received and a field for the new total, then one reason for the whole receipt. What is typed
 * goes into the form held by `opened`, keyed by item id, and nothing is saved from here. Each row
 * works out its situation again from the typed text, so a divergence shows before the receipt is
 * registered.
 */
import { TextField } from '@/app/fields/text-field.tsx';
import { formatQuantityPtBr } from '@/catalog/model/quantity.ts';
import { formatNumberInput, parseMoneyInput } from '@/lib/money-input.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { PurchaseOrderItem } from '@/purchasing/model/order.ts';
import { resolvePurchaseItemReceiptStatus } from '@/purchasing/model/order-status.ts';
import { FormGrid, NumberField, StatusMark } from '@/ui/index.ts';
import { LINE_SITUATIONS } from './order-steps.ts';
import type { OpenPurchaseOrder } from './use-purchase-order.ts';

export function OrderReceipt({ opened }: { opened: OpenPurchaseOrder }) {
  const { order, form, isBusy } = opened;
  return (
    <section>
      <h3>Recebimento e conferência</h3>
      <p className="erp-desc">
        Informe a quantidade total recebida por item. Recebimento acima do pedido marca divergência e exige
        permissão e motivo.
      </p>
      <p className="erp-desc">As mercadorias entram no estoque com a nota, em Importação XML.</p>
      <table className="erp-table order-lines" aria-label="Recebimento por item">
        <thead>
          <tr>
            <th scope="col">Produto</th>
            <th scope="col" className="right order-lines__total">
              Pedido
            </th>
            <th scope="col" className="right order-lines__total">
              Recebido
            </th>
            <th scope="col" className="right order-lines__total">
              Receber (total)
            </th>
            <th scope="col" className="order-lines__total">
              Situação
            </th>
          </tr>
        </thead>
        <tbody>
          {order.items.map((item) => (
            <ReceiptLine key={item.id} item={item} opened={opened} />
          ))}
        </tbody>
      </table>
      <FormGrid>
        <TextField
          {...form.field('receiptReason')}
          readOnly={isBusy}
          className="c12"
          label="Motivo (obrigatório em caso de divergência)"
          rows={2}
        />
      </FormGrid>
    </section>
  );
}

function ReceiptLine({ item, opened }: { item: PurchaseOrderItem; opened: OpenPurchaseOrder }) {
  const { form, isBusy } = opened;
  const { id, productName, quantityOrdered, quantityReceived, unit } = item;
  // May be undefined, and then the field shows the recorded quantity. An emptied field holds ''
  // instead and stays empty, because `??` lets '' through.
  const typed = form.form.receipts[id];
  const isCancelled = item.status === 'cancelled';
  // The typed figure is the total received so far, not an addition to it. With 10 ordered and 4
  // received, typing 10 is judged as 10 and not as 14, while a blank field is judged as the
  // recorded 4.
  const total = isNonBlankText(typed) ? parseMoneyInput(typed) : quantityReceived;
  // The quantities alone can't tell that a line was cancelled, so that is decided before they are
  // compared.
  const situation = isCancelled ? 'cancelled' : resolvePurchaseItemReceiptStatus(quantityOrdered, total);
  const [label, tone] = LINE_SITUATIONS[situation];
  // Copies the other entries first: without the spread, typing in one row would drop what was
  // typed in the rest.
  const receive = (received: string) =>
    form.update(({ receipts }) => ({ receipts: { ...receipts, [id]: received } }));
  return (
    <tr>
      <th scope="row">{productName}</th>
      <td data-title="Pedido" className="right">
        {formatQuantityPtBr(quantityOrdered)} {unit}
      </td>
      <td data-title="Recebido" className="right">
        {formatQuantityPtBr(quantityReceived)}
      </td>
      <td data-title="Receber (total)" className="right">
        <NumberField
          aria-label={`Quantidade recebida de ${productName}`}
          value={typed ?? formatNumberInput(quantityReceived)}
          readOnly={isBusy || isCancelled}
          onChange={receive}
          // A "1" typed over the "1" that stood there is no change, but somebody has counted.
          onInput={({ currentTarget }) => receive(currentTarget.value)}
        />
      </td>
      <td data-title="Situação">
        <StatusMark tone={tone}>{label}</StatusMark>
      </td>
    </tr>
  );
}
