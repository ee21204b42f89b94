/*
 * Puts the management reports screen together from one state hook, which is handed to the filters
 * and actions and supplies the data for the sections. The headline, item table and timeline show
 * the filtered view; the cash book and the source counts take the report itself. A first reading
 * shows the placeholder layout, and a later one leaves the old report in place, marked as
 * outdated. A failure is shown above whatever report there is.
 */
import { useSyncStatus } from '@/app/app-state.tsx';
import { ConnectionBadge } from '@/app/connection-badge.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import {
  Badge,
  Button,
  ErrorState,
  joinClassNames,
  Page,
  PageHeader,
  Section,
  SupportingPanel,
  WithSupport,
} from '@/ui/index.ts';
import { CashBookSection } from './cash-book-section.tsx';
import { HeadlineFigures, RevenueByType } from './headline-figures.tsx';
import { ItemProfitSection } from './item-profit-section.tsx';
import { LoadingReport } from './loading-report.tsx';
import { ProjectionSources } from './projection-sources.tsx';
import { ReportActions } from './report-actions.tsx';
import { ReportTimeline } from './report-timeline.tsx';
import { ReportsFilters } from './reports-filters.tsx';
import { useReportsState } from './use-reports-state.ts';
import './reports.css';

/**
 * The state hook is called once, here: a second call elsewhere would have filters and readings of
 * its own. The actions appear in one of two places, among the filters or, on a phone, after the
 * report, where they form the foot bar. The placeholder gives way to the error when reading fails
 * before any report exists, so the two don't show together. The view is derived from the report,
 * so both are present or neither is.
 */
export function ReportsModuleScreen() {
  const state = useReportsState();
  const isPhone = useIsPhone();
  const { report, view } = state;
  return (
    <Page className="reports">
      <PageHeader
        kicker="Relatórios & BI"
        title="Relatórios gerenciais"
        description="Financeiro, vendas por período, lucro por produto, serviço, exame e item, com leitura contínua mesmo sem internet e alertas anti-regressão."
        actions={<ConnectionBadges />}
      />
      <ReportsFilters state={state}>
        {!isPhone && <ReportActions state={state} isPhone={false} />}
      </ReportsFilters>
      {state.hasFailed && (
        <ErrorState
          title="Relatórios indisponíveis"
          description="Não foi possível carregar os relatórios agora. Tente novamente."
          actions={<Button onClick={state.reload}>Tentar novamente</Button>}
        />
      )}
      {!report && !state.hasFailed && <LoadingReport />}
      {report && view && (
        <div
          className={joinClassNames('reports__report', state.isOutdated && 'is-outdated')}
          aria-busy={state.isOutdated}
        >
          <HeadlineFigures view={view} />
          <RevenueByType summary={view.summary} />
          <CashBookSection report={report} hasBalances={state.hasBalances} />
          <ItemProfitSection report={report} rows={view.rows} />
          <ReportTimeline points={view.timeSeries} isFiltered={view.hasActiveItemFilter} />
          <WithSupport>
            {view.consistencyNotes.length > 0 && (
              <Section title="Consistência e leitura operacional">
                <ul className="reports__notes">
                  {view.consistencyNotes.map((note) => (
                    <li key={note}>{note}</li>
                  ))}
                </ul>
              </Section>
            )}
            <SupportingPanel
              title="Fontes da projeção"
              description="Leitura local somente consulta; nenhuma mutação foi executada."
            >
              <ProjectionSources sources={report.sourceSummary} />
            </SupportingPanel>
          </WithSupport>
        </div>
      )}
      {isPhone && <ReportActions state={state} isPhone />}
    </Page>
  );
}

/**
 * Subscribes to the sync status itself, so a change of status need not render the whole screen
 * through this hook. The status is shown as its raw value, and anything but "synced" gets the info
 * tone.
 */
function ConnectionBadges() {
  const { syncStatus } = useSyncStatus();
  return (
    <>
      <ConnectionBadge />
      <Badge tone={syncStatus === 'synced' ? 'success' : 'info'}>Sync: {syncStatus}</Badge>
    </>
  );
}
