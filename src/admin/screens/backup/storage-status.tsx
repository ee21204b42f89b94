/*
 * Shows how much of this device's storage is used, whether it is persistent, how many records it
 * holds and when a backup was last made. Everything comes in as props, and nothing is loaded here.
 * StorageStatus adds up the counts for the total and hands the same list to StoreCountGrid, while
 * StorageBar draws the use with a tone from toneOf.
 */
import type { StoreCount } from '@/admin/model/store-count.ts';
import { formatDateTimeBR } from '@/lib/formats.ts';
import { Fact, Facts, InlineEmptyState, QuantityBar, Section } from '@/ui/index.ts';
import { formatBytes } from './storage-use.ts';
import { StoreCountGrid } from './store-count-grid.tsx';
import type { StorageUse } from './use-backup-state.ts';

interface StorageStatusProps {
  /**
   * useBackupState leaves this null until the estimate has arrived, and for good where there is
   * none; the two storage facts then give way to the empty-state line.
   */
  storageEstimate: StorageUse | null;
  storeCounts: readonly StoreCount[];
  countsLoading: boolean;
  lastExportedAt: string;
}

export function StorageStatus(props: StorageStatusProps) {
  const { storageEstimate, storeCounts, countsLoading, lastExportedAt } = props;
  const total = storeCounts.reduce((sum, { count }) => sum + count, 0);
  return (
    <Section title="Status do Banco Local" description="Visão geral dos dados armazenados neste dispositivo.">
      {!storageEstimate && (
        <InlineEmptyState>Estimativa de storage não disponível neste ambiente.</InlineEmptyState>
      )}
      <Facts>
        {storageEstimate && (
          <>
            <Fact label="Uso de armazenamento">
              <StorageBar {...storageEstimate} />
            </Fact>
            <Fact label="Armazenamento persistente">
              {storageEstimate.isPersisted
                ? '✓ Ativado (dados protegidos)'
                : '⚠ Não ativado (o dispositivo pode limpar os dados)'}
            </Fact>
          </>
        )}
        <Fact label="Total de registros">
          {countsLoading ? 'Calculando...' : total.toLocaleString('pt-BR')}
        </Fact>
        <Fact label="Último backup gerado">{formatDateTimeBR(lastExportedAt)}</Fact>
      </Facts>
      <h3 className="backup-heading">Registros por Módulo</h3>
      <StoreCountGrid counts={storeCounts} loading={countsLoading} />
    </Section>
  );
}

function StorageBar({ usageBytes, quotaBytes, usagePercent }: StorageUse) {
  return (
    <span className="backup-use">
      {formatBytes(usageBytes)} / {formatBytes(quotaBytes)} ({usagePercent}%)
      <QuantityBar share={usagePercent / 100} tone={toneOf(usagePercent)} />
    </span>
  );
}

/**
 * Both limits belong to the lower tone: 60 is still success, 61 to 85 is warning, and 86 is
 * danger.
 */
function toneOf(percent: number) {
  if (percent > 85) return 'danger';
  return percent > 60 ? 'warning' : 'success';
}
