/*
 * Asks which past items to correct and which product they belong to. The choices live in the hook:
 * each field sends its own part through `change`, and the hook answers with a new list of
 * `targets`. The product itself may also be the target, which then means that just the name kept
 * in the past items is updated.
 */
import { TextField } from '@/app/fields/text-field.tsx';
import { EmptyState } from '@/ui/index.ts';
import type { HistoryCorrectionState } from './use-history-correction.ts';

export function TargetStep({ correction }: { correction: HistoryCorrectionState }) {
  const { candidate, choice, targets, change } = correction;
  // The hook has a candidate once `choose` has run, so there is nothing to ask before that.
  if (!candidate) return null;
  const { productId } = candidate;
  // The "keep this product" option and the search results share one radio name, so the browser
  // treats them as one group although they stand apart on the page. The origin is left out of
  // `targets` by the hook, so no two radios carry the same product id.
  const radio = (targetId: string) => ({
    type: 'radio',
    name: 'history-correction-target',
    value: targetId,
    checked: choice.targetId === targetId,
    onChange: () => change({ targetId }),
  });
  return (
    <>
      <p>
        <strong>Origem (errado):</strong> {candidate.currentName}
        <small>ID: {productId}</small>
      </p>
      <TextField
        id="history-correction-filter"
        label="Filtrar por snapshot histórico (opcional)"
        helper="Use para corrigir apenas itens com um nome específico. Vazio = todos os itens."
        value={choice.filter}
        onChange={(filter) => change({ filter })}
      />
      <label className="erp-checkcard">
        <input id="history-correction-keep-current" {...radio(productId)} />
        <span>
          <strong>Manter este produto e apenas atualizar o snapshot</strong> · Use quando o nome histórico era
          apenas um typo e o produto atual já está correto.
        </span>
      </label>
      <TextField
        id="history-correction-target-search"
        label="Ou buscar outro produto destino (correto)"
        placeholder="Nome, código ou EAN"
        value={choice.targetSearch}
        onChange={(targetSearch) => change({ targetSearch })}
      />
      <div className="history-correction__targets" role="radiogroup" aria-label="Selecione o produto destino">
        {targets.length === 0 && (
          <EmptyState
            title="Nenhum produto encontrado"
            description="Refine a busca ou cadastre o produto correto antes de prosseguir."
          />
        )}
        {targets.map((product) => (
          <label key={product.id} className="erp-checkcard">
            <input id={`history-correction-target-${product.id}`} {...radio(product.id)} />
            <span>
              <strong>{product.name}</strong> · {product.code || 's/código'} · EAN {product.ean || 's/EAN'} ·
              estoque {product.stockQuantity}
            </span>
          </label>
        ))}
      </div>
    </>
  );
}
