/*
 * Presents the last check before a history correction is applied: what is corrected, into which
 * product, and how many items are estimated. All values come from the shared correction state, and
 * the typed reason goes back to it through `change`. The button that applies the correction sits
 * in the dialog's footer.
 */
import { StaticFields } from '@/app/fields/static-fields.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { InlineEmptyState } from '@/ui/index.ts';
import type { HistoryCorrectionState } from './use-history-correction.ts';

export function ConfirmStep({ correction }: { correction: HistoryCorrectionState }) {
  const { candidate, target, choice, estimate, change } = correction;
  // Both the candidate and the target are needed for the texts below; without either, the step
  // stays empty.
  if (!candidate || !target) return null;
  // Compares ids, because names may differ for one product. If product 5 was recorded as "A" and
  // the target is product 5, now "B", the texts speak of a name update only; with target 8 they
  // warn about stock movements.
  const isSameProduct = target.id === candidate.productId;
  return (
    <>
      {isSameProduct ? (
        <InlineEmptyState tone="info">
          <strong>Correção de typo:</strong> origem e destino são o mesmo produto. O sistema apenas vai
          atualizar o snapshot do nome nos atendimentos antigos. <strong>Estoque NÃO será afetado.</strong>{' '}
          Operação auditada e idempotente.
        </InlineEmptyState>
      ) : (
        <InlineEmptyState tone="warning">
          <strong>Atenção:</strong> esta operação reaponta itens de atendimento históricos, gera REVERSAL no
          produto de origem e novos OUT no produto de destino. É auditada e idempotente, mas afeta estoque e
          relatórios históricos.
        </InlineEmptyState>
      )}
      <StaticFields
        fields={[
          ['Origem (errado):', candidate.currentName],
          ['Destino (correto):', target.name],
          ['Filtro de snapshot:', choice.filter.trim() || '(todos os itens deste produto)'],
          ['Itens estimados a reapontar:', String(estimate.items)],
          ['Quantidade total estimada:', String(estimate.quantity)],
        ]}
      />
      <p className="muted">
        {isSameProduct
          ? `Mesmo produto: nenhuma baixa nem reversão de estoque. Apenas o nome gravado nos atendimentos antigos será atualizado para "${target.name}".`
          : `A baixa real no produto destino respeitará FEFO. Estoque atual do destino: ${target.stockQuantity} unidades.`}
      </p>
      <TextField
        id="history-correction-reason"
        label="Motivo da correção (obrigatório)"
        rows={3}
        helper="Será gravado no audit log."
        value={choice.reason}
        onChange={(reason) => change({ reason })}
      />
    </>
  );
}
