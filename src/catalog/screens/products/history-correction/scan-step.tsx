/*
 * Lists the products whose name in past sales differs from the current record, and lets the user
 * pick one to correct. The scan itself runs in the hook; this step reads its progress from
 * `scanFailure` and `candidates`. Picking a product calls `choose`, which resets the earlier
 * choices and moves on to the target step.
 */
import type { HistoricalNameSummary } from '@/encounters/domain/model/misnamed-items.ts';
import { formatDateBR, MISSING_VALUE } from '@/lib/formats.ts';
import { Badge, Button, EmptyState, ErrorState, Spinner } from '@/ui/index.ts';
import type { HistoryCorrectionState } from './use-history-correction.ts';

export function ScanStep({ correction }: { correction: HistoryCorrectionState }) {
  const { candidates, scanFailure, choose } = correction;
  // Must come before the check of `candidates`: after a failed scan these stay undefined, and the
  // spinner would turn forever.
  if (scanFailure) return <ErrorState title={scanFailure} />;
  if (!candidates) {
    return (
      <p>
        <Spinner /> Varrendo histórico de itens em busca de divergências...
      </p>
    );
  }
  // An empty list means the scan has finished and found nothing, unlike undefined, which means it
  // is still running.
  if (candidates.length === 0) {
    return (
      <EmptyState
        title="Nenhum produto reidentificado encontrado"
        description="A varredura comparou o nome atual de cada produto com os snapshots históricos nos atendimentos e não detectou divergências."
      />
    );
  }
  return (
    <>
      <p>
        <strong>{candidates.length}</strong> produto(s) com snapshot histórico diferente do cadastro atual.
        Cada candidato pode ter sido renomeado, teve mudança de código ou EAN.
      </p>
      <ul>
        {candidates.map((candidate) => (
          <li key={candidate.productId} className="history-correction__candidate">
            <div>
              <strong>{candidate.currentName}</strong>{' '}
              <Badge size="sm" tone="warning">
                {`${candidate.totalAffectedItems} item(s) afetado(s)`}
              </Badge>
              <small>
                Código atual: {candidate.currentCode || MISSING_VALUE} · ID: {candidate.productId}
              </small>
              <strong>Snapshots históricos encontrados:</strong>
              <ul>
                {candidate.historicalNames.map((name) => (
                  <li key={name.normalizedKey}>
                    <strong>{name.catalogItemName}</strong> — {formatHistoricalNameSummary(name)}
                  </li>
                ))}
              </ul>
            </div>
            <Button size="sm" onClick={() => choose(candidate)}>
              Corrigir este produto
            </Button>
          </li>
        ))}
      </ul>
    </>
  );
}

/**
 * Gives, for 3 items with 5 units in all, "3 item(s), 5 un · first day → last day".
 */
function formatHistoricalNameSummary(name: HistoricalNameSummary): string {
  const { itemCount, totalQuantity, firstOccurrence, lastOccurrence } = name;
  // The Set compares the formatted days, so a name seen twice on one day shows that date once,
  // without an arrow.
  const days = [...new Set([firstOccurrence, lastOccurrence].map(formatDateBR))];
  return `${itemCount} item(s), ${totalQuantity} un · ${days.join(' → ')}`;
}
