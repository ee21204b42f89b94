/*
 * Lays out the list page with its figures, search field and table, all fed by the one screen state
 * it receives. Typing in the search changes that state, and the table, the listed figure and the
 * count text follow from the same visible clients. Nothing is stored in this part of the screen.
 */
import { WorklistPage } from '@/app/worklist-page.tsx';
import { pluralize } from '@/lib/formats.ts';
import { Field, FigureRow, SearchInput, WorklistTools } from '@/ui/index.ts';
import { ClientsTable } from './clients-table.tsx';
import type { ClientsScreenState } from './use-clients-state.ts';

export function ClientsWorklist({ screen }: { screen: ClientsScreenState }) {
  return (
    <WorklistPage
      kicker="CRM · Cadastro"
      title="Clientes"
      description="Workspace de cadastro e manutenção de clientes com lista operacional previsível."
      createLabel="Novo cliente"
      onCreate={screen.open.create}
      onReload={screen.reload}
      tools={
        <WorklistTools>
          <ClientFigures screen={screen} />
          <search aria-label="Filtros de clientes">
            <Field label="Busca rápida" htmlFor="clients-search">
              <ClientSearch screen={screen} />
            </Field>
          </search>
        </WorklistTools>
      }
      listDescription="Worklist com leitura rápida, seleção direta e acesso imediato à ficha do cliente."
      listed={countListed(screen)}
    >
      <ClientsTable screen={screen} />
    </WorklistPage>
  );
}

/**
 * The metrics are counted over the whole list, so they stand still while the user searches; only
 * the last figure follows the search.
 */
function ClientFigures({ screen }: { screen: ClientsScreenState }) {
  const { total, active, withDocument } = screen.metrics;
  // Derived by subtraction, so that the two document figures add up to the total: 120 clients of
  // which 95 have a document leave 25, shown as a warning. At 0 the tone turns to success.
  const withoutDocument = total - withDocument;
  return (
    <FigureRow
      figures={[
        { id: 'total', label: 'Total', value: total, description: 'clientes cadastrados' },
        { id: 'active', label: 'Ativos', value: active, description: 'com cadastro ativo', tone: 'success' },
        {
          id: 'documented',
          label: 'Com documento',
          value: withDocument,
          description: 'com CPF/CNPJ informado',
          tone: 'info',
        },
        {
          id: 'undocumented',
          label: 'Sem documento',
          value: withoutDocument,
          description: 'exigem revisão cadastral',
          tone: withoutDocument > 0 ? 'warning' : 'success',
        },
        {
          id: 'listed',
          label: 'Listados',
          value: screen.visibleClients.length,
          description: 'no recorte atual',
        },
      ]}
    />
  );
}

/**
 * The text lives in the screen state, so it survives when an open record replaces the list. The id
 * must stay equal to the htmlFor of the surrounding field, or the label loses its input.
 */
export function ClientSearch({ screen }: { screen: ClientsScreenState }) {
  return (
    <SearchInput
      id="clients-search"
      value={screen.search}
      onChange={screen.setSearch}
      placeholder="Nome, documento, telefone ou cidade"
      ariaLabel="Buscar cliente por nome, documento, telefone ou cidade"
    />
  );
}

export function countListed({ visibleClients }: ClientsScreenState): string {
  return pluralize(visibleClients.length, 'cliente listado', 'clientes listados');
}
