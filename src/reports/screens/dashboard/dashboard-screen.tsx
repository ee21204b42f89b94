/*
 * Lays out the dashboard from the state of a single hook, which supplies the day's figures, the
 * period, the loading flags and the reload action. The screen hands parts of that state down to
 * the panels and makes no requests in its own code. While the day's figures are absent, the panels
 * receive undefined and the grid is marked busy. The same reload serves the header, the foot bar
 * and both error notices.
 */
import { RefreshCw } from 'lucide-react';
import { ConnectionBadge } from '@/app/connection-badge.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { Button, ErrorState, FootBar, Page, PageHeader, WithSupport } from '@/ui/index.ts';
import { AgingPanel } from './aging-panel.tsx';
import { DebtorsPanel } from './debtors-panel.tsx';
import { FirstSteps } from './first-steps.tsx';
import { OperationalSummary } from './operational-summary.tsx';
import { OverdueCharges } from './overdue-charges.tsx';
import { PeriodReport } from './period-report.tsx';
import { TodaysVisits } from './todays-visits.tsx';
import { UpcomingAppointments } from './upcoming-appointments.tsx';
import { type DashboardState, useDashboard } from './use-dashboard.ts';
import { VaccineAlerts } from './vaccine-alerts.tsx';
import './dashboard.css';

const FAILURE = 'Não foi possível carregar o dashboard agora. Tente novamente.';

/**
 * Both formatters are built once for the module, since creating them is much slower than
 * formatting. They use the time zone of the device.
 */
const longDate = new Intl.DateTimeFormat('pt-BR', { dateStyle: 'full' });
const clockTime = new Intl.DateTimeFormat('pt-BR', { timeStyle: 'medium' });

export function DashboardModuleScreen() {
  const dashboard = useDashboard();
  const { today, day, period, hasFailed, isLoading, reload } = dashboard;
  const isPhone = useIsPhone();
  // Separates two failures: with no figures at all, the error replaces the whole content; with
  // earlier figures at hand, they stay visible under a warning.
  const isMissing = hasFailed && !day;
  // Noon is added to the header date because a bare day is parsed as midnight UTC, which west of
  // Greenwich would print the day before. The refresh button sits in the header on wide screens
  // and in the foot bar on phones, never in both. The overdue count is the length of the debts
  // list, not of the charges shown beside it, and is 0 until the figures arrive.
  return (
    <Page className="dashboard">
      <PageHeader
        kicker={longDate.format(new Date(`${today}T12:00:00`))}
        title="Dashboard"
        description={day && `Atualizado às ${clockTime.format(new Date(day.computedAt))}.`}
        actions={
          <>
            <ConnectionBadge />
            {!isPhone && <RefreshButton {...dashboard} />}
          </>
        }
      />
      {isMissing && (
        <ErrorState
          title="Falha ao carregar o dashboard"
          description={FAILURE}
          actions={<Button onClick={reload}>Tentar novamente</Button>}
        />
      )}
      {!isMissing && (
        <>
          <FirstSteps />
          {hasFailed && (
            <ErrorState
              tone="warning"
              title="Atualização parcial indisponível"
              description={FAILURE}
              actions={<RefreshButton isLoading={isLoading} reload={reload} />}
            />
          )}
          <WithSupport className="dashboard__grid" aria-busy={!day}>
            <section className="dashboard__queues" aria-label="Fila operacional prioritária do dashboard">
              <OverdueCharges charges={day?.overdueCharges} count={day?.overdueDebts.length ?? 0} />
              <div className="dashboard__pair">
                <TodaysVisits visits={day?.todayEncounters} />
                <OperationalSummary day={day} />
              </div>
            </section>
            <aside className="erp-support dashboard__side" aria-label="Monitoramento próximo">
              <UpcomingAppointments day={day} />
              <VaccineAlerts today={today} isWaiting={!day} />
              <AgingPanel installments={day?.installments} today={today} />
              <DebtorsPanel debts={day?.overdueDebts} />
            </aside>
            <PeriodReport period={period} day={day} />
          </WithSupport>
        </>
      )}
      {isPhone && (
        <FootBar>
          <RefreshButton {...dashboard} />
        </FootBar>
      )}
    </Page>
  );
}

/**
 * Needs just these two fields, though some callers spread the whole dashboard state into it. Label
 * and loading mark follow the same flag, so every copy on the screen changes together.
 */
function RefreshButton({ isLoading, reload }: Pick<DashboardState, 'isLoading' | 'reload'>) {
  return (
    <Button icon={<RefreshCw className="icon" />} loading={isLoading} onClick={reload}>
      {isLoading ? 'Atualizando...' : 'Atualizar dados'}
    </Button>
  );
}
