/*
 * Shows the filtered services as a table whose rows open the service for editing. Columns are
 * fixed, while rows, loading and failure come from the screen's state. Formatting is left to the
 * catalog's helpers, so the columns and the short summary of a row show category and price alike.
 */
import { Plus } from 'lucide-react';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { EXAM_STATUS_LABELS, type ServiceRecord } from '@/catalog/model/billables.ts';
import { WORKFLOW_GRID_LABELS } from '@/catalog/model/service-form.ts';
import { formatServiceCategory } from '@/catalog/model/service-list.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { Badge, Button, type Column, DataTable, EmptyState } from '@/ui/index.ts';
import type { ServicesScreenState } from './use-services-state.ts';

/**
 * Kept outside the component, so the table receives the same array on each render.
 */
const COLUMNS: readonly Column<ServiceRecord>[] = [
  { id: 'name', title: 'Serviço', width: 16, cell: ({ name }) => name.trim(), detail: ({ code }) => code },
  {
    id: 'category',
    title: 'Categoria',
    cell: ({ category }) => formatServiceCategory(category),
    missing: 'Não informado',
  },
  { id: 'price', title: 'Preço', kind: 'money', cell: ({ salePrice }) => formatCurrencyBRL(salePrice) },
  { id: 'grid', title: 'Grade', width: 8, cell: ({ workflowGrid }) => WORKFLOW_GRID_LABELS[workflowGrid] },
  { id: 'status', title: 'Status', kind: 'status', cell: (service) => <StatusBadge {...service} /> },
];

/**
 * An empty table can have two reasons, and hasFailed tells them apart: a failed reading offers a
 * retry, otherwise the user may create a service. The latter also appears when the filters leave
 * nothing. In the summary, empty parts are dropped before joining, so a service with a code but no
 * category text shows no stray separator.
 */
export function ServicesTable({ screen }: { screen: ServicesScreenState }) {
  return (
    <DataTable
      label="Serviços"
      rows={screen.listed}
      rowKey={({ id }) => id}
      columns={COLUMNS}
      summary={(service) => ({
        title: service.name,
        detail: [service.code, formatServiceCategory(service.category)].filter(Boolean).join(' · '),
        status: formatCurrencyBRL(service.salePrice),
      })}
      actions={(service) => (
        <Button
          size="sm"
          aria-label={`Abrir ficha de ${service.name.trim() || 'serviço sem nome'}`}
          onClick={() => screen.edit(service)}
        >
          Abrir
        </Button>
      )}
      actionsWidth={6}
      onOpen={screen.edit}
      loading={
        screen.loading && {
          title: 'Carregando serviços',
          description: 'O catálogo de serviços está sendo preparado.',
        }
      }
      empty={
        screen.hasFailed ? (
          <ReadingFailure records="os serviços" onRetry={screen.reload} />
        ) : (
          <EmptyState
            title="Nenhum serviço encontrado"
            description="Cadastre serviços para lançamento nos atendimentos e para composição financeira do fluxo clínico."
            actions={
              <Button icon={<Plus className="icon" />} onClick={screen.create}>
                Novo serviço
              </Button>
            }
          />
        )
      }
    />
  );
}

function StatusBadge({ status }: Pick<ServiceRecord, 'status'>) {
  // Any status other than ATIVO is shown as INATIVO, so the label lookup gets one of these two
  // keys.
  const isActive = status === 'ATIVO';
  return (
    <Badge size="sm" tone={isActive ? 'success' : 'neutral'}>
      {EXAM_STATUS_LABELS[isActive ? 'ATIVO' : 'INATIVO']}
    </Badge>
  );
}
