import { Badge, Button, InlineEmptyState } from '@/ui/index.ts';
import { type CountedClient, describeMergeImpact, nameOf } from './use-link-counts.ts';

interface MergeSummaryProps {
  kept: CountedClient;
  archived: CountedClient;
  onSwap: () => void;
}

/** Which of the two entries stays. */
export function MergeSummary({ kept, archived, onSwap }: MergeSummaryProps) {
  return (
    <section>
      <dl>
        <div>
          <dt>
            <Badge size="sm" tone="success">
              Mantém
            </Badge>
          </dt>
          <dd>
            <b>{nameOf(kept.client)}</b>
            <small>{describeMergeImpact(kept)}</small>
          </dd>
        </div>
        <div>
          <dt>
            <Badge size="sm" tone="warning">
              Arquiva
            </Badge>
          </dt>
          <dd>
            <b>{nameOf(archived.client)}</b>
            <small>{describeMergeImpact(archived)}</small>
          </dd>
        </div>
      </dl>
      <InlineEmptyState tone="info">
        Recomendamos manter o cadastro mais completo (mais animais e cobranças). Campos vazios no mantido
        (ex.: CPF) são preenchidos a partir do arquivado.
      </InlineEmptyState>
      <Button size="sm" onClick={onSwap}>
        Inverter (manter o outro)
      </Button>
    </section>
  );
}
