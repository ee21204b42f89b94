/*
 * Lays out the lines of the invoice as one table, a row for each item, under a badge with their
 * number. It decides nothing itself: the permissions and callbacks it receives are passed on to
 * the rows as they came. The column widths come from the classes in the `colgroup`, whose order
 * has to match the headings and the cells of `ItemRow`.
 */
import type { PurchaseDocumentItem } from '@/purchasing/model/document-item.ts';
import { Badge, Section } from '@/ui/index.ts';
import { type ItemActions, ItemRow } from './item-row.tsx';

interface ItemsTableProps extends ItemActions {
  items: readonly PurchaseDocumentItem[];
}

/**
 * The rest props are spread onto each row, which lets its memo compare them singly. A row is keyed
 * by its line number, while `place` is the index the callbacks expect; the two are not
 * interchangeable.
 */
export function ItemsTable({ items, ...actions }: ItemsTableProps) {
  return (
    <Section
      title="Itens da entrada"
      description="Cada item aparece uma única vez, com vínculo, rastreabilidade e conversão resolvidos na mesma linha operacional."
      actions={
        <Badge tone="info" size="sm">
          {items.length} itens
        </Badge>
      }
    >
      <p className="erp-desc">
        Resolva produto, lote, validade e conversão em uma única linha por item do documento.
      </p>
      <table
        className="erp-table invoice-lines"
        aria-label="Itens da entrada com vínculo, rastreabilidade e conversão"
      >
        <colgroup>
          <col className="invoice-lines__item" />
          <col />
          <col className="invoice-lines__trace" />
          <col className="invoice-lines__units" />
          <col className="invoice-lines__cost" />
        </colgroup>
        <thead>
          <tr>
            <th scope="col">Item do XML</th>
            <th scope="col">Produto interno</th>
            <th scope="col">Rastreabilidade</th>
            <th scope="col">Conversão / estoque</th>
            <th scope="col">Custo e status</th>
          </tr>
        </thead>
        <tbody>
          {items.map((item, place) => (
            <ItemRow key={item.lineNumber} item={item} place={place} {...actions} />
          ))}
        </tbody>
      </table>
    </Section>
  );
}
