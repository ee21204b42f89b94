/*
 * Shows the cash book of a management report: a row of figures, then a table of entries without
 * editing. Summary and entries arrive computed in `report.cashBook`, so the only sum made here is
 * that of pending and failed entries. While `hasBalances` is false, the opening, closing and
 * running balances are skeletons, but inflow, outflow and net flow are shown at once. The table
 * cells and the row summary share the components that draw direction and sync state.
 */
import { formatCount, formatCurrencyBRL, MISSING_VALUE } from '@/lib/formats.ts';
import {
  CASH_SOURCE_LABELS,
  type CashBookEntry,
  type CashSyncStatus,
  nameMethod,
} from '@/reports/model/cash-book.ts';
import { formatDay, formatMoment, formatPeriod } from '@/reports/model/figure-texts.ts';
import type { ManagementReport } from '@/reports/model/report.ts';
import {
  Badge,
  type Column,
  DataTable,
  EmptyState,
  FigureRow,
  Section,
  Skeleton,
  StatusMark,
  type StatusTone,
} from '@/ui/index.ts';
import { syncTone } from './headline-figures.tsx';
import { ItemLine } from './item-line.tsx';

interface CashBookSectionProps {
  report: ManagementReport;
  /** Without them the balances are still being added up. */
  hasBalances: boolean;
}

/** Always the whole period's, whatever items the screen shows. */
export function CashBookSection({ report, hasBalances }: CashBookSectionProps) {
  // All three come from one report, so the period and the time of update in the description belong
  // to the entries listed.
  const { cashBook, period, generatedAt } = report;
  return (
    <Section
      className="reports__further"
      title="Livro Caixa"
      description={`Projeção readonly por regime de caixa · Período ${formatPeriod(period)} · Ledger geral do período · Atualizado ${formatMoment(generatedAt)}`}
    >
      <CashBookFigures cashBook={cashBook} hasBalances={hasBalances} />
      <section className="reports__region" aria-label="Livro Caixa readonly">
        <DataTable
          label="Livro Caixa projetado a partir do ledger financeiro local, sem edição direta."
          rows={cashBook.entries}
          rowKey={({ id }) => id}
          columns={hasBalances ? COLUMNS : COLUMNS_WITHOUT_BALANCE}
          summary={summarizeEntry}
          empty={
            <EmptyState
              title="Nenhum lançamento de caixa no período"
              description="O Livro Caixa é uma projeção readonly de recebimentos, estornos e baixas de contas a pagar já registradas localmente."
            />
          }
        />
      </section>
    </Section>
  );
}

/**
 * Takes the summary alone, so its figures cover whatever that summary covers, independently of how
 * the table presents the entries.
 */
function CashBookFigures({
  cashBook: { summary },
  hasBalances,
}: Pick<ManagementReport, 'cashBook'> & { hasBalances: boolean }) {
  // The failed count includes conflicts, as its description says. With 2 pending and 1 failed the
  // figure reads 3, and the description splits it again. Where syncTone gives no tone, 'success'
  // stands in.
  const { pendingSyncCount, failedSyncCount, netCashFlow } = summary;
  // Yields either text or an element, which is why the two descriptions using it are fragments and
  // not template strings: a skeleton cannot be put into a string.
  const balance = (amount: number) =>
    hasBalances ? formatCurrencyBRL(amount) : <Skeleton className="reports__balance" width={72} height={9} />;
  return (
    <FigureRow<string>
      figures={[
        {
          id: 'in',
          label: 'Entradas',
          value: formatCurrencyBRL(summary.totalInflow),
          description: <>Saldo inicial {balance(summary.openingBalance)}</>,
          tone: 'success',
        },
        {
          id: 'out',
          label: 'Saídas',
          value: formatCurrencyBRL(summary.totalOutflow),
          description: `${formatCount(summary.entryCount)} lançamento(s) no período`,
          tone: 'danger',
        },
        {
          id: 'flow',
          label: 'Fluxo líquido',
          value: formatCurrencyBRL(netCashFlow),
          description: <>Saldo final {balance(summary.closingBalance)}</>,
          tone: netCashFlow < 0 ? 'danger' : 'info',
        },
        {
          id: 'waiting',
          label: 'Pendências do livro',
          value: formatCount(pendingSyncCount + failedSyncCount),
          description: `${pendingSyncCount} pendente(s) · ${failedSyncCount} falha/conflito`,
          tone: syncTone(pendingSyncCount, failedSyncCount) ?? 'success',
        },
      ]}
    />
  );
}

/**
 * The Record type demands a pair for each CashSyncStatus, so adding a status fails to compile
 * until it has a tone and a word. Failure and conflict share the tone and differ only by the word.
 */
const SYNC_WORDS: Readonly<Record<CashSyncStatus, readonly [StatusTone, string]>> = {
  synced: ['success', 'Sincronizado'],
  pending: ['warning', 'Pendente'],
  failed: ['danger', 'Falha'],
  conflict: ['danger', 'Conflito'],
};

/**
 * Defined outside the component, so the array keeps its identity between renders. The id 'balance'
 * is also what COLUMNS_WITHOUT_BALANCE looks for: renamed here alone, balances that are still
 * being added up would be shown as final.
 */
const COLUMNS: readonly Column<CashBookEntry>[] = [
  { id: 'day', title: 'Data', width: 7, cell: ({ dateKey }) => formatDay(dateKey) },
  { id: 'direction', title: 'Tipo', kind: 'status', width: 6.5, cell: (entry) => <Direction {...entry} /> },
  {
    id: 'counterparty',
    title: 'Contraparte',
    width: 14,
    cell: ({ counterpartyName }) => <b>{counterpartyName}</b>,
    // Any level other than 'ledger' is labelled Snapshot.
    detail: ({ integrityLevel }) => (integrityLevel === 'ledger' ? 'Ledger' : 'Snapshot'),
  },
  {
    id: 'source',
    title: 'Origem',
    width: 12,
    cell: ({ sourceType }) => <b>{CASH_SOURCE_LABELS[sourceType]}</b>,
    detail: ({ documentLabel }) => documentLabel,
    spare: true,
  },
  { id: 'method', title: 'Forma', width: 8, cell: nameMethod, spare: true },
  { id: 'in', title: 'Entrada', kind: 'money', cell: (entry) => amountGoing('in', entry) },
  { id: 'out', title: 'Saída', kind: 'money', cell: (entry) => amountGoing('out', entry) },
  {
    id: 'balance',
    title: 'Saldo',
    kind: 'money',
    cell: ({ runningBalance }) => formatCurrencyBRL(runningBalance),
  },
  {
    id: 'sync',
    title: 'Sync',
    kind: 'status',
    width: 8.5,
    cell: (entry) => <SyncState {...entry} />,
    spare: true,
  },
];

/**
 * Only the cell of the balance column is replaced; its title, kind and place remain, so the table
 * keeps its columns when the balances arrive. The other columns are the same objects as in
 * COLUMNS.
 */
const COLUMNS_WITHOUT_BALANCE = COLUMNS.map((column) =>
  column.id === 'balance' ? { ...column, cell: () => <Skeleton width={72} height={9} /> } : column,
);

/**
 * Condenses an entry into two lines: counterparty with amount, then day with direction. The amount
 * is formatted as it stands, so the direction beside the day is what tells money in from money
 * out. The status is false for a synced entry, leaving only those that need attention marked.
 */
function summarizeEntry(entry: CashBookEntry) {
  const { counterpartyName, dateKey, amount, syncStatus } = entry;
  return {
    title: <ItemLine text={counterpartyName} figure={formatCurrencyBRL(amount)} />,
    detail: <ItemLine text={formatDay(dateKey)} figure={<Direction {...entry} />} />,
    status: syncStatus !== 'synced' && <SyncState {...entry} />,
  };
}

/**
 * Each entry fills one of the two money columns: an 'in' entry of 150 shows 150 under Entrada and
 * the missing-value mark under Saída. A 0 there would read like a recorded amount.
 */
function amountGoing(direction: CashBookEntry['direction'], entry: CashBookEntry): string {
  return entry.direction === direction ? formatCurrencyBRL(entry.amount) : MISSING_VALUE;
}

function Direction({ direction }: Pick<CashBookEntry, 'direction'>) {
  return direction === 'in' ? (
    <StatusMark tone="success">Entrada</StatusMark>
  ) : (
    <StatusMark tone="danger">Saída</StatusMark>
  );
}

/**
 * The tone and word come from SYNC_WORDS for any status; only the form differs. Synced entries get
 * the quieter mark, while pending, failed and conflicting ones get a badge that stands out in the
 * column.
 */
function SyncState({ syncStatus }: Pick<CashBookEntry, 'syncStatus'>) {
  const [tone, word] = SYNC_WORDS[syncStatus];
  return syncStatus === 'synced' ? (
    <StatusMark tone={tone}>{word}</StatusMark>
  ) : (
    <Badge size="sm" tone={tone}>
      {word}
    </Badge>
  );
}
