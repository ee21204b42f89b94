/*
 * Shows the filtered suppliers as a table whose columns are fixed data, with a summary form of
 * each row built from the same helpers. Opening a row and pressing its button both lead to the
 * screen's edit. What appears without rows depends on the state of the reading: a loading text, a
 * failure with a retry, or an invitation to register a supplier.
 */
import { Plus } from 'lucide-react';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { MISSING_VALUE } from '@/lib/formats.ts';
import { SUPPLIER_STATUS_LABELS, type Supplier, type SupplierStatus } from '@/purchasing/model/supplier.ts';
import { supplierDisplayName } from '@/purchasing/model/supplier-lookup.ts';
import { Badge, Button, type Column, DataTable, EmptyState, type StatusTone } from '@/ui/index.ts';
import type { SuppliersScreen } from './use-suppliers.ts';

/**
 * The Record type demands a tone for each status, so a new status doesn't compile until it has one
 * here.
 */
const STATUS_TONES: Record<SupplierStatus, StatusTone> = {
  active: 'success',
  approved: 'info',
  draft: 'neutral',
  blocked: 'danger',
  inactive: 'neutral',
};

/**
 * Built when the module loads, and it already refers to placeOf. That works because function
 * declarations are hoisted; turned into a const arrow further down, placeOf would make the import
 * throw.
 */
const COLUMNS: readonly Column<Supplier>[] = [
  {
    id: 'name',
    title: 'Razão Social',
    width: 16,
    cell: supplierDisplayName,
    // Uses || and not ??, so that an empty trade name gets the substitute text as well as a
    // missing one.
    detail: ({ tradeName }) => tradeName || 'Sem nome fantasia',
  },
  {
    id: 'document',
    title: 'CNPJ/CPF',
    kind: 'code',
    cell: ({ document }) => document,
    missing: MISSING_VALUE,
  },
  { id: 'city', title: 'Cidade / UF', cell: placeOf, missing: MISSING_VALUE },
  {
    id: 'term',
    title: 'Prazo (dias)',
    kind: 'number',
    spare: true,
    // A term of 30 reads "30d" and one of 0 reads "0d": zero is shown, not treated as missing.
    cell: ({ paymentTermDays }) => `${paymentTermDays}d`,
  },
  {
    id: 'source',
    title: 'Origem',
    width: 5.5,
    spare: true,
    // Whatever didn't come from XML counts as manual, so a further source would be labelled so
    // too.
    cell: ({ source }) => (source === 'xml' ? 'XML' : 'Manual'),
  },
  {
    id: 'status',
    title: 'Status',
    kind: 'status',
    cell: (supplier) => <SupplierStatusBadge {...supplier} />,
  },
];

/**
 * The summary leaves out the badge of an active supplier, so a badge there points to something
 * unusual. An empty document or place is filtered out and leaves no stray separator. A failed
 * reading is told apart from an empty list, as inviting the user to register suppliers that merely
 * couldn't be read would lead to duplicates.
 */
export function SuppliersTable({ screen }: { screen: SuppliersScreen }) {
  return (
    <DataTable
      label="Fornecedores"
      rows={screen.listed}
      rowKey={({ id }) => id}
      columns={COLUMNS}
      summary={(supplier) => ({
        title: supplierDisplayName(supplier),
        detail: [supplier.document, placeOf(supplier)].filter(Boolean).join(' · '),
        status: supplier.status !== 'active' && <SupplierStatusBadge {...supplier} />,
      })}
      actions={(supplier) => (
        <Button
          size="sm"
          aria-label={`Editar ${supplierDisplayName(supplier)}`}
          onClick={() => screen.edit(supplier)}
        >
          Editar
        </Button>
      )}
      actionsWidth={6}
      onOpen={screen.edit}
      loading={
        screen.loading && {
          title: 'Carregando fornecedores',
          description: 'Os cadastros fiscais e comerciais estão sendo preparados.',
        }
      }
      empty={
        screen.hasFailed ? (
          <ReadingFailure records="os fornecedores" onRetry={screen.reload} />
        ) : (
          <EmptyState
            title="Nenhum fornecedor encontrado"
            description="Cadastre fornecedores manualmente ou importe via NF-e XML."
            actions={
              <Button icon={<Plus className="icon" />} onClick={screen.create}>
                Novo fornecedor
              </Button>
            }
          />
        )
      }
    />
  );
}

function SupplierStatusBadge({ status }: Pick<Supplier, 'status'>) {
  return (
    <Badge size="sm" tone={STATUS_TONES[status]}>
      {SUPPLIER_STATUS_LABELS[status]}
    </Badge>
  );
}

/**
 * "Campinas" with "SP" gives "Campinas / SP", and without a state just "Campinas". A state without
 * a city gives an empty text, so the column falls back to its mark for missing values.
 */
function placeOf({ city, stateCode }: Supplier): string {
  return city ? [city, stateCode].filter(Boolean).join(' / ') : '';
}
