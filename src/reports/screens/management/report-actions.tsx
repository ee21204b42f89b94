/*
 * Offers reloading, the spreadsheet and the printout, as icon buttons in a foot bar on a phone and
 * as labelled buttons elsewhere. Both layouts share one state and one pair of export handlers.
 * Reloading stays enabled throughout, as it is also the way on after a failed reading.
 */
import { FileSpreadsheet, Printer, RefreshCw } from 'lucide-react';
import { Button, FootBar, IconButton } from '@/ui/index.ts';
import { useReportExports } from './use-report-exports.ts';
import type { ReportsState } from './use-reports-state.ts';

/** Out of reach until the cash book knows its balances: a half-finished one must not go to the accountant. */
export function ReportActions({ state, isPhone }: { state: ReportsState; isPhone: boolean }) {
  const { report, hasBalances, reload } = state;
  // Without balances the hook gets no report, so its handlers return at once even if called; the
  // disabled buttons are the visible half of the same rule.
  const { exportSpreadsheet, print } = useReportExports(hasBalances ? report : undefined);
  const isWaiting = !report || !hasBalances;
  const printButton = (
    <Button tone="primary" icon={<Printer className="icon" />} disabled={isWaiting} onClick={print}>
      Exportar PDF (contador)
    </Button>
  );
  if (isPhone)
    return (
      <FootBar>
        <IconButton
          icon={<RefreshCw className="icon icon--20" />}
          label="Atualizar projeção"
          onClick={reload}
        />
        <IconButton
          icon={<FileSpreadsheet className="icon icon--20" />}
          label="Exportar planilha (CSV)"
          disabled={isWaiting}
          onClick={exportSpreadsheet}
        />
        {printButton}
      </FootBar>
    );
  return (
    <div className="reports-filters__actions">
      <Button icon={<RefreshCw className="icon" />} onClick={reload}>
        Atualizar projeção
      </Button>
      <Button icon={<FileSpreadsheet className="icon" />} disabled={isWaiting} onClick={exportSpreadsheet}>
        Exportar planilha (CSV)
      </Button>
      {printButton}
    </div>
  );
}
