/*
 * Renders the waiting page of a first sync from two pieces of app state: whether the device is
 * online and the progress in the sync monitor. Offline it shows fixed texts, with neither a bar
 * nor a busy state. Online it hands the monitor's figures to a bar that copes with values out of
 * range.
 */
import { useAppState } from '@/app/app-state.tsx';
import { EntrancePage } from '@/app/entrance-page.tsx';

/** While a new device receives its clinic's data. */
export function InitialSyncScreen() {
  const { online, syncMonitor } = useAppState().state;
  const { status, message } = syncMonitor.progress;
  // While idle the page still counts as busy, and the general text replaces any message the
  // monitor holds.
  const isWaiting = status === 'idle';
  return (
    <EntrancePage isBusy={online && (isWaiting || status === 'running')}>
      <h1>{online ? 'Carregando seus dados' : 'Configurando acesso offline'}</h1>
      <p className="erp-desc" role="status">
        {online
          ? (!isWaiting && message) || 'Conectando ao servidor e transferindo dados…'
          : 'Sem conexão com a internet. O sistema abrirá com os dados disponíveis localmente.'}
      </p>
      {online && <Progress {...syncMonitor.progress} />}
    </EntrancePage>
  );
}

interface ProgressProps {
  processedItems: number;
  totalItems: number;
  percent: number;
}

function Progress({ processedItems, totalItems, percent }: ProgressProps) {
  // Keeps the figure within the bar's range: 130 shows as 100, and -5 as 0.
  const shown = Math.min(100, Math.max(0, percent));
  // At 0 the value attribute is left out, so the browser draws an indeterminate bar instead of an
  // empty one.
  const hasBegun = shown > 0;
  // It counts what this device had to send. How much the server has, nobody knows.
  const total = totalItems >= processedItems ? totalItems : '?';
  return (
    <div className="erp-first-sync">
      <progress
        aria-label="Progresso da sincronização inicial"
        max={100}
        {...(hasBegun && { value: shown })}
      />
      <span>
        {processedItems > 0 ? `${processedItems} de ${total} itens` : 'Aguardando resposta do servidor…'}
      </span>
      {hasBegun && <b>{shown}%</b>}
    </div>
  );
}
