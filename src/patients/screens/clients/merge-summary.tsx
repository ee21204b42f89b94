/*
 * Shows the two entries of a merge in their roles, one kept and one archived, each with its name
 * and the records tied to it. It decides nothing itself: the parent assigns the roles.
 */
import { Badge, Button, InlineEmptyState } from '@/ui/index.ts';
import { type CountedClient, describeMergeImpact, nameOf } from './use-link-counts.ts';

interface MergeSummaryProps {
  kept: CountedClient;
  archived: CountedClient;
  /**
   * Only reports the wish to swap; the entries change places here once the parent passes kept and
   * archived the other way round.
   */
  onSwap: () => void;
}

/** Which of the two entries stays. */
export function MergeSummary({ kept, archived, onSwap }: MergeSummaryProps) {
  return (
    <section className="client-merge">
      <dl>
        <dt>
          <Badge size="sm" tone="success">
            Mantém
          </Badge>
        </dt>
        <Entry {...kept} />
        <dt>
          <Badge size="sm" tone="warning">
            Arquiva
          </Badge>
        </dt>
        <Entry {...archived} />
      </dl>
      <Button size="sm" onClick={onSwap}>
        Inverter (manter o outro)
      </Button>
      <InlineEmptyState tone="info">
        Recomendamos manter o cadastro mais completo (mais animais e cobranças). Campos vazios no mantido
        (ex.: CPF) são preenchidos a partir do arquivado.
      </InlineEmptyState>
    </section>
  );
}

function Entry(entry: CountedClient) {
  return (
    <dd>
      <b>{nameOf(entry.client)}</b>
      <small>{describeMergeImpact(entry)}</small>
    </dd>
  );
}
