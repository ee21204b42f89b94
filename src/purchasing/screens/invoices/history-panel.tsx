/*
 * Lists the purchase entries with filters and offers to reverse or reopen each one. Records,
 * loading state and permissions come from `entry`; the panel itself keeps only the filters and
 * narrows the records in memory. The buttons hand the chosen entry to `onReverse` or `onReopen`,
 * and the caller does the work. Filters, table columns and the compact summary share the same
 * labels, so an entry reads alike in all of them.
 */
import { useMemo, useState } from 'react';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import {
  canTransitionPurchaseDocument,
  isPurchaseDocumentEnded,
  PURCHASE_DOCUMENT_STATUS_LABELS,
  purchaseDocumentStatusLabel,
  purchaseDocumentStatusTone,
} from '@/purchasing/model/document-status.ts';
import {
  filterHistory,
  NO_HISTORY_FILTERS,
  type PurchaseHistoryEntry,
  type PurchaseHistoryFilters,
} from '@/purchasing/model/entry-history.ts';
import {
  Badge,
  Button,
  type Column,
  DataTable,
  EmptyState,
  FormGrid,
  Input,
  Menu,
  Section,
  Select,
} from '@/ui/index.ts';
import { ORIGIN_LABELS } from './entry-figures.ts';
import type { PurchaseEntry } from './use-purchase-entry.ts';

/**
 * Built from the labels that the table shows, so an origin added there becomes a filter option
 * too.
 */
const ORIGINS = Object.entries(ORIGIN_LABELS).map(([value, label]) => ({ value, label }));
/**
 * Listed by hand, which fixes the order of the options; a status left out here can't be chosen as
 * a filter. `as const` keeps the literal names, so that each can index the labels.
 */
const STATUSES = (
  [
    'EM_DIGITACAO',
    'EM_ANALISE',
    'EM_REVISAO',
    'FINALIZADO',
    'REPROCESSADO',
    'ESTORNADO_COMPENSATORIAMENTE',
  ] as const
).map((value) => ({ value, label: PURCHASE_DOCUMENT_STATUS_LABELS[value] }));

/**
 * Stands outside the component, so the table gets the same array at each render. `describeStatus`
 * can be used here before its definition because function declarations are hoisted.
 */
const COLUMNS: readonly Column<PurchaseHistoryEntry>[] = [
  {
    id: 'document',
    title: 'Documento',
    kind: 'code',
    width: 16,
    cell: ({ name }) => name,
    detail: ({ id }) => id,
  },
  { id: 'supplier', title: 'Fornecedor', width: 14, cell: ({ supplierName }) => supplierName },
  { id: 'origin', title: 'Origem', width: 8, spare: true, cell: ({ origin }) => ORIGIN_LABELS[origin] },
  { id: 'status', title: 'Status', kind: 'status', width: 11, cell: describeStatus },
];

interface HistoryPanelProps {
  entry: PurchaseEntry;
  onReopen: (invoice: PurchaseHistoryEntry) => void;
  onReverse: (invoice: PurchaseHistoryEntry) => void;
}

export function HistoryPanel({ entry, onReopen, onReverse }: HistoryPanelProps) {
  // `records` is undefined until something has been read, and the table then has no rows. Loading
  // shows only while the reading is neither complete nor failed; after a failure the retry notice
  // stands above the table instead.
  const { records = [], isComplete, hasFailed, reload } = entry.history;
  const [filters, setFilters] = useState(NO_HISTORY_FILTERS);
  // Filters anew only when the records or a filter change, not at each render.
  const rows = useMemo(() => filterHistory(records, filters), [records, filters]);
  // Gives a control its value and its handler in one spread, so inputs and selects are wired
  // alike. The name must be a key of the filters: typing "12" under `invoiceNumber` replaces that
  // key and leaves the other filters as they were.
  const field = (name: keyof PurchaseHistoryFilters) => ({
    value: filters[name],
    onChange: ({ target }: { target: { value: string } }) => setFilters({ ...filters, [name]: target.value }),
  });
  // Permissions are asked once per render and apply to all rows; `actionsOf` combines them with
  // the status of the single entry.
  const [mayReopen, mayReverse] = [entry.may('reopen'), entry.may('reverse')];
  return (
    <Section
      className="invoice-history"
      title="Histórico"
      description="Filtros por chave, origem, fornecedor, número e status para reabertura, reprocessamento e estorno."
    >
      <FormGrid>
        <Input
          className="c3 whole-on-phone"
          aria-label="Chave ou número interno"
          placeholder="Chave ou número interno"
          {...field('key')}
        />
        <Input
          className="c3 whole-on-phone"
          aria-label="Fornecedor"
          placeholder="Fornecedor"
          {...field('supplier')}
        />
        <Input
          className="c2 whole-on-phone"
          aria-label="Número do documento"
          placeholder="Número do documento"
          {...field('invoiceNumber')}
        />
        <Select
          className="c2"
          aria-label="Origem"
          placeholder="Todas as origens"
          options={ORIGINS}
          {...field('origin')}
        />
        <Select
          className="c2"
          aria-label="Status"
          placeholder="Todos os status"
          options={STATUSES}
          {...field('status')}
        />
      </FormGrid>
      {hasFailed && <ReadingFailure records="as entradas de compras" onRetry={reload} />}
      <DataTable
        label="Histórico de entradas"
        rows={rows}
        rowKey={({ id }) => id}
        columns={COLUMNS}
        summary={(invoice) => ({
          title: invoice.supplierName || invoice.name,
          detail: invoice.name,
          status: describeStatus(invoice),
          action: <Menu label={`Ações de ${invoice.name}`}>{actionsOf(invoice)}</Menu>,
        })}
        actions={actionsOf}
        actionsTitle="Ações"
        loading={
          !isComplete &&
          !hasFailed && {
            title: 'Carregando base de compras',
            description: 'Histórico, fornecedores e produtos estão sendo preparados para a operação.',
          }
        }
        empty={
          <EmptyState
            title="Nenhum documento encontrado"
            description="Ajuste os filtros para localizar entradas já processadas."
          />
        }
      />
    </Section>
  );

  // Serves both the actions column and the menu of the compact summary, so the two can't differ in
  // what they allow. Buttons are disabled rather than hidden. Reversal needs the permission and a
  // status from which that transition is allowed; reopening needs its own permission and an entry
  // that has not ended.
  function actionsOf(invoice: PurchaseHistoryEntry) {
    return (
      <>
        <Button
          size="sm"
          tone="ghost"
          disabled={
            !mayReverse || !canTransitionPurchaseDocument(invoice.status, 'ESTORNADO_COMPENSATORIAMENTE')
          }
          onClick={() => onReverse(invoice)}
        >
          Estornar
        </Button>
        <Button
          size="sm"
          disabled={!mayReopen || isPurchaseDocumentEnded(invoice.status)}
          onClick={() => onReopen(invoice)}
        >
          Reabrir
        </Button>
      </>
    );
  }
}

/**
 * Takes the whole entry, so that it can be a column's `cell` as it stands and also be called for
 * the summary.
 */
function describeStatus({ status }: PurchaseHistoryEntry) {
  return (
    <Badge tone={purchaseDocumentStatusTone(status)} size="sm">
      {purchaseDocumentStatusLabel(status)}
    </Badge>
  );
}
