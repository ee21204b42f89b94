/*
 * Shows the reproduction worklist: key figures, filters and the table of fichas. All of it reads
 * from the one screen object, and the search and status controls write their values back into
 * screen.filters, so nothing is kept locally. The search box is exported because the list beside
 * an open record uses it too.
 */
import { useOnlineStatus } from '@/app/app-state.tsx';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { WorklistPage } from '@/app/worklist-page.tsx';
import { REPRODUCTION_STATUS_LABELS } from '@/clinical/model/reproduction.ts';
import { pluralize } from '@/lib/formats.ts';
import { ContentStack, Field, FigureRow, SearchInput, Section, StatusMark } from '@/ui/index.ts';
import { FichasTable } from './fichas-table.tsx';
import type { ReproductionState } from './use-reproduction-state.ts';

/**
 * A failed reading replaces the table, since an empty table would claim that no ficha was found.
 * Figures and filters stay in place, and the retry runs the same reload as the page. The count is
 * that of the filtered rows, not of all fichas.
 */
export function FichasWorklist({ screen }: { screen: ReproductionState }) {
  return (
    <WorklistPage
      kicker="Clínico"
      title="Reprodução Equina"
      description="Acompanhamento reprodutivo: coberturas, USG, gestação, protocolos hormonais e parto."
      createLabel="Nova ficha"
      onCreate={screen.startFicha}
      onReload={screen.reload}
      tools={
        <ContentStack>
          <FichaFigures screen={screen} />
          <FichaFilters screen={screen} />
        </ContentStack>
      }
      listDescription="Uma ficha por égua e temporada; depois do parto, uma nova."
      listed={pluralize(screen.filtered.length, 'ficha listada', 'fichas listadas')}
    >
      {screen.hasFailed ? (
        <ReadingFailure records="as fichas reprodutivas" onRetry={screen.reload} />
      ) : (
        <FichasTable screen={screen} />
      )}
    </WorklistPage>
  );
}

/**
 * The counts arrive ready from screen.summary. The 30 days are written here in the label alone, so
 * another window has to be changed both here and where the summary is counted.
 */
function FichaFigures({ screen }: { screen: ReproductionState }) {
  const { total, pregnant, foalingSoon, empty } = screen.summary;
  return (
    <FigureRow
      figures={[
        { id: 'total', label: 'Total fichas', value: total, tone: 'neutral' },
        { id: 'pregnant', label: 'Gestantes', value: pregnant, tone: 'success' },
        { id: 'foaling', label: 'Partos ≤ 30d', value: foalingSoon, tone: 'warning' },
        { id: 'empty', label: 'Vazias/Anestro', value: empty, tone: 'neutral' },
      ]}
    />
  );
}

/**
 * Being offline changes only the mark; the filters stay usable. setFilters receives a whole
 * object, so the other filters are spread in first: without that, choosing a status would drop the
 * search text.
 */
function FichaFilters({ screen }: { screen: ReproductionState }) {
  const isOnline = useOnlineStatus();
  return (
    <Section
      title="Contexto e filtros"
      description="Busca por égua, proprietário, garanhão, temporada e status reprodutivo."
      actions={
        <StatusMark tone={isOnline ? 'success' : 'warning'}>{isOnline ? 'Online' : 'Offline'}</StatusMark>
      }
    >
      <search className="reproduction-filters">
        <Field label="Busca rápida" htmlFor="reproduction-search">
          <FichaSearch screen={screen} />
        </Field>
        <CodeSelect
          label="Status"
          labels={{ '': 'Todos os status', ...REPRODUCTION_STATUS_LABELS }}
          value={screen.filters.status}
          onChange={(status) => screen.setFilters({ ...screen.filters, status })}
        />
      </search>
    </Section>
  );
}

/**
 * The fixed id is what the "Busca rápida" label points to through htmlFor, so two of these boxes
 * must not stand on a page at once. The text lives in screen.filters and therefore survives the
 * move between the worklist and an open record.
 */
export function FichaSearch({ screen }: { screen: ReproductionState }) {
  return (
    <SearchInput
      id="reproduction-search"
      value={screen.filters.search}
      onChange={(search) => screen.setFilters({ ...screen.filters, search })}
      placeholder="Buscar por égua, proprietário, garanhão, temporada..."
    />
  );
}
