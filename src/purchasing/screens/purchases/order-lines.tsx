/*
 * Shows the lines of an open order as a table, with fields that can be edited in place, and the
 * totals beneath. Three sources meet here: the form gives the lines and what is typed in them, the
 * preview gives the calculated amounts, and the stored order gives what was received and each
 * line's status. They are matched by the line's id. Changes go back through the functions of
 * `opened`, so the table keeps no state of its own.
 */
import { Plus, Trash2 } from 'lucide-react';
import { UnitField } from '@/app/fields/unit-field.tsx';
import { formatQuantityPtBr } from '@/catalog/model/quantity.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import type { PurchaseOrderLineForm } from '@/purchasing/model/order-form.ts';
import { Badge, Button, IconButton, NumberField } from '@/ui/index.ts';
import { LINE_SITUATIONS } from './order-steps.ts';
import type { OpenPurchaseOrder } from './use-purchase-order.ts';

interface OrderLinesProps {
  opened: OpenPurchaseOrder;
  onAdd: () => void;
}

export function OrderLines({ opened, onAdd }: OrderLinesProps) {
  // `isEditable` decides whether the add button and the action column exist at all, whereas
  // `isBusy` only disables what is there. Header and rows must test the same flag, or their
  // columns would no longer line up.
  const { form, preview, isEditable, isBusy } = opened;
  return (
    <section>
      <header className="purchase-order__head">
        <h3>Itens do pedido</h3>
        {isEditable && (
          <Button size="sm" icon={<Plus className="icon" />} disabled={isBusy} onClick={onAdd}>
            Incluir produto
          </Button>
        )}
      </header>
      <table className="erp-table order-lines" aria-label="Itens do pedido">
        <thead>
          <tr>
            <th scope="col">Produto</th>
            <th scope="col" className="order-lines__unit">
              Un.
            </th>
            <th scope="col" className="right order-lines__figure">
              Qtd.
            </th>
            <th scope="col" className="right order-lines__figure">
              Custo
            </th>
            <th scope="col" className="right order-lines__figure">
              Desc.
            </th>
            <th scope="col" className="right order-lines__total">
              Total
            </th>
            {isEditable && (
              <th scope="col" className="order-lines__action">
                <span className="sr">Ação</span>
              </th>
            )}
          </tr>
        </thead>
        <tbody>
          {form.form.lines.map((line) => (
            <OrderLine key={line.id} line={line} opened={opened} />
          ))}
        </tbody>
      </table>
      {/* biome-ignore lint/a11y/useSemanticElements: figures are no fields */}
      <p className="purchase-order__totals" role="group" aria-label="Totais do pedido">
        <Badge tone="neutral">Subtotal {formatCurrencyBRL(preview.subtotalAmount)}</Badge>
        <Badge tone="warning">Descontos {formatCurrencyBRL(preview.discountAmount)}</Badge>
        <Badge tone="success">Total {formatCurrencyBRL(preview.totalAmount)}</Badge>
      </p>
    </section>
  );
}

/**
 * One row, found again in the preview and the stored order by the id of its form line.
 */
function OrderLine({ line, opened }: { line: PurchaseOrderLineForm; opened: OpenPurchaseOrder }) {
  const { order, preview, isEditable, isBusy, changeLine, changeUnit, removeLine } = opened;
  const { id, productName } = line;
  // A line added to the form but not stored yet has no match in the order. The empty object then
  // lets the defaults apply: nothing received, status open.
  const { quantityReceived: received = 0, status = 'open' } =
    order.items.find((item) => item.id === id) ?? {};
  // Taken from the preview so that it agrees with the totals below; a line the preview does not
  // hold shows zero.
  const total = preview.items.find((item) => item.id === id)?.totalAmount ?? 0;
  // Fields are locked while the order is busy too, so nothing can be typed that the running
  // operation would not know of.
  const readOnly = !isEditable || isBusy;
  // Builds the props that the three number fields share. The field name serves as the key of the
  // change, so typing 12 as the quantity calls changeLine with `{ quantityOrdered: '12' }`. The
  // value stays text here, as typed.
  const number = (field: 'quantityOrdered' | 'unitCost' | 'discountAmount', name: string) => ({
    value: line[field],
    readOnly,
    'aria-label': `${name} de ${productName}`,
    onChange: (typed: string) => changeLine(id, { [field]: typed }),
  });
  // A line can be removed only while nothing of it has been received: with 3 received the button
  // is disabled, even if the order is still editable. The unit has its own `changeUnit`, which
  // gets the whole line and not just its id.
  return (
    <tr>
      <th scope="row">
        {productName}
        <small>
          Recebido: {formatQuantityPtBr(received)} · Status {LINE_SITUATIONS[status][0]}
        </small>
      </th>
      <td data-title="Un.">
        <UnitField
          aria-label={`Unidade de ${productName}`}
          value={line.unit}
          readOnly={readOnly}
          onChange={(unit) => changeUnit(line, unit)}
        />
      </td>
      <td data-title="Qtd." className="right">
        <NumberField {...number('quantityOrdered', 'Quantidade')} />
      </td>
      <td data-title="Custo" className="right">
        <NumberField {...number('unitCost', 'Custo unitário')} isAmount />
      </td>
      <td data-title="Desc." className="right">
        <NumberField {...number('discountAmount', 'Desconto')} isAmount />
      </td>
      <td data-title="Total" className="right">
        {formatCurrencyBRL(total)}
      </td>
      {isEditable && (
        <td>
          <IconButton
            icon={<Trash2 className="icon" />}
            label={`Excluir ${productName} do pedido`}
            disabled={isBusy || received > 0}
            onClick={() => removeLine(line)}
          />
        </td>
      )}
    </tr>
  );
}
