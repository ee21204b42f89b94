/*
 * Shows how the correction ended, from the `result` in the hook's state: nothing while there is
 * none, a plain notice if it had been applied before, and otherwise the counts with the stock of
 * both products.
 */
import { StaticFields } from '@/app/fields/static-fields.tsx';
import { InlineEmptyState } from '@/ui/index.ts';
import type { HistoryCorrectionState } from './use-history-correction.ts';

export function ResultStep({ correction: { result } }: { correction: HistoryCorrectionState }) {
  if (!result) return null;
  // Not a failure: the earlier run is pointed to by its audit event, and no counts are shown
  // because this run changed nothing.
  if (!result.applied) {
    return (
      <InlineEmptyState tone="info">
        {`Esta correção já havia sido aplicada anteriormente (audit event ${result.auditEventId}). Nenhuma mudança nova foi feita.`}
      </InlineEmptyState>
    );
  }
  return (
    <>
      <InlineEmptyState tone="success">Correção aplicada com sucesso.</InlineEmptyState>
      <StaticFields
        fields={[
          ['Itens reapontados:', String(result.reappointedItems)],
          ['Movimentos revertidos:', String(result.reversedMovements)],
          ['Novos OUT criados:', String(result.newOuts)],
          ['Estoque do produto de origem após:', String(result.fromProductStockAfter)],
          ['Estoque do produto de destino após:', String(result.toProductStockAfter)],
          ['Audit event:', result.auditEventId],
        ]}
      />
    </>
  );
}
