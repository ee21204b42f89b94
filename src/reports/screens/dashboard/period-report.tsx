/*
 * Presents the analytic report of a chosen period: filters first, then a note on its origin, the
 * figures and two charts. The period state holds both the filters and the report, and changes go
 * back to it through setPreset and typeDate. The day's snapshot is a second source, giving the
 * accumulated balances set beside the period's and the time of calculation, so the report waits
 * for both. An outdated report stays in view, marked as such and as busy.
 */
import { useOnlineStatus } from '@/app/app-state.tsx';
import { showDate, showTime } from '@/clinical/model/shown-dates.ts';
import { formatCurrencyBRL, MISSING_VALUE, pluralize } from '@/lib/formats.ts';
import { isOneOf } from '@/lib/values.ts';
import { REPORT_PERIOD_OPTIONS } from '@/reports/model/dashboard-period.ts';
import type { DashboardSnapshot } from '@/reports/model/dashboard-snapshot.ts';
import { type OperationalReport, REPORT_RULE, REPORT_SOURCE } from '@/reports/model/operational-report.ts';
import { ChartCard } from '@/reports/widgets/chart-card.tsx';
import { FinancialCompositionChart } from '@/reports/widgets/composition-chart.tsx';
import { FinancialEvolutionChart } from '@/reports/widgets/evolution-chart.tsx';
import { DateField, type Figure, FigureRow, joinClassNames, Section, Select, Skeleton } from '@/ui/index.ts';
import type { PeriodReportState } from './use-period-report.ts';
import './period-report.css';

interface PeriodReportProps {
  period: PeriodReportState;
  day: DashboardSnapshot | undefined;
}

/**
 * The bare values serve a check at run time: a select yields any string, and isOneOf lets through
 * only those that are a preset.
 */
const PRESETS = REPORT_PERIOD_OPTIONS.map(({ value }) => value);

export function PeriodReport({ period, day }: PeriodReportProps) {
  // `typeDate` does more than hold the text: a whole date also switches the preset to 'custom', so
  // the select follows the date fields without further code here.
  const { report, isOutdated, preset, setPreset, dates, typeDate } = period;
  return (
    <Section
      className="period-report"
      title="Relatórios do Dashboard"
      description="Período analítico separado do cockpit operacional. Gráficos usam projeções locais e navegam para o módulo dono quando houver ação."
      actions="Relatórios"
    >
      <div className="period-report__filters">
        <Select
          label="Período"
          options={REPORT_PERIOD_OPTIONS}
          value={preset}
          onChange={({ target }) => isOneOf(PRESETS, target.value) && setPreset(target.value)}
        />
        <DateField label="Início" value={dates.startDate} onChange={(date) => typeDate('startDate', date)} />
        <DateField label="Fim" value={dates.endDate} onChange={(date) => typeDate('endDate', date)} />
      </div>
      <div
        className={joinClassNames('period-report__figures', isOutdated && 'is-outdated')}
        aria-busy={!report || isOutdated}
      >
        {report && day ? <ReportFigures report={report} day={day} /> : <LoadingReport />}
      </div>
    </Section>
  );
}

/**
 * Rendered only once report and snapshot both exist, so neither needs a guard. The same totals
 * feed the figure row and the composition chart, which therefore agree, while the evolution chart
 * draws the report's buckets.
 */
function ReportFigures({ report, day }: { report: OperationalReport; day: DashboardSnapshot }) {
  const { revenue, receivable, overdue } = report.totals;
  return (
    <>
      <ReportOrigin report={report} computedAt={day.computedAt} />
      <FigureRow figures={figuresOf(report, day)} />
      <ChartCard
        eyebrow="Evolução"
        title="Evolução financeira"
        description="Recebido, a receber e vencido por dia ou mês."
      >
        <FinancialEvolutionChart points={report.buckets} />
      </ChartCard>
      <ChartCard
        eyebrow="Composição"
        title="Composição financeira"
        description="Distribuição proporcional dos valores do período."
      >
        <FinancialCompositionChart
          parts={[
            { series: 'paid', label: 'Recebido', value: revenue },
            { series: 'open', label: 'A receber', value: receivable },
            { series: 'late', label: 'Vencido', value: overdue },
          ]}
        />
      </ChartCard>
    </>
  );
}

/**
 * Tells how fresh the numbers are. `computedAt` is the moment of the day's snapshot, not of
 * reading the period, so choosing other dates does not by itself move the time shown. Being
 * offline changes only the wording of the first note; the calculation time below it stays, with
 * the source and rule of the report in its title.
 */
function ReportOrigin({ report, computedAt }: { report: OperationalReport; computedAt: string }) {
  const isOnline = useOnlineStatus();
  return (
    <div className="period-report__origin">
      <p>
        <b>{report.range.label}</b>
        <span>
          {isOnline
            ? `Dados locais · atualizado às ${showTime(computedAt)}`
            : 'Dados locais · offline · pode estar desatualizado'}
        </span>
        <span title={`Fonte: ${REPORT_SOURCE} · Regra: ${REPORT_RULE}`}>
          Calculado em {showDate(computedAt)} às {showTime(computedAt)}
        </span>
      </p>
      <div>
        <b>Base temporal</b>
        <ul>
          <li>Pagamentos por data de recebimento.</li>
          <li>Parcelas por vencimento.</li>
          <li>Atendimentos por data do atendimento.</li>
        </ul>
      </div>
    </div>
  );
}

/**
 * Keeps two scopes apart: the values belong to the period, while the descriptions of receivable
 * and overdue quote the accumulated totals of the snapshot. A period may thus show 300 receivable
 * beside an open portfolio of 1200, without the two contradicting each other.
 */
function figuresOf({ totals }: OperationalReport, day: DashboardSnapshot): Figure<string>[] {
  // `encounters` includes the billed ones, so those in progress come by subtraction: 12 with 9
  // billed read as 9 closed and 3 in progress. `averageTicket` is null where there is no average
  // to show, and it is compared with null strictly because a ticket of 0 is still a value to
  // format. Its description spells out the division, such as 900 ÷ 3.
  const { encounters, billedEncounters, billed, averageTicket } = totals;
  return [
    {
      id: 'revenue',
      label: 'Recebido no período',
      value: formatCurrencyBRL(totals.revenue),
      tone: 'success',
      description: 'Estornos já descontados',
    },
    {
      id: 'receivable',
      label: 'A receber (vence no período)',
      value: formatCurrencyBRL(totals.receivable),
      tone: 'warning',
      description: `Carteira total em aberto: ${formatCurrencyBRL(day.pendingChargesTotal)}`,
    },
    {
      id: 'overdue',
      label: 'Vencido (venceu no período)',
      value: formatCurrencyBRL(totals.overdue),
      tone: 'danger',
      description: `Vencido acumulado: ${formatCurrencyBRL(day.overdueChargesTotal)}`,
    },
    {
      id: 'encounters',
      label: 'Atendimentos no período',
      value: pluralize(encounters, 'atendimento', 'atendimentos'),
      tone: 'info',
      description: `${billedEncounters} fechado(s) · ${encounters - billedEncounters} em andamento`,
    },
    {
      id: 'ticket',
      label: 'Ticket médio',
      value: averageTicket === null ? MISSING_VALUE : formatCurrencyBRL(averageTicket),
      tone: 'info',
      description:
        averageTicket === null
          ? 'Nenhum atendimento fechado no período'
          : `${formatCurrencyBRL(billed)} ÷ ${billedEncounters} fechado(s)`,
    },
  ];
}

/**
 * The blocks stand roughly where the origin, the figures and the charts will appear, so the
 * section keeps some height while it waits.
 */
function LoadingReport() {
  return (
    <>
      <Skeleton width={220} height={18} />
      <Skeleton height={132} />
      <Skeleton height={230} />
      <Skeleton height={120} />
    </>
  );
}
