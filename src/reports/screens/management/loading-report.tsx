/*
 * Draws grey placeholders while there is no report to show: a card per headline figure, a title
 * bar and some table rows, with a hidden text for screen readers.
 */
import { Skeleton, SkeletonCard } from '@/ui/index.ts';

/**
 * The same names as the ids of the headline cards; here they serve as React keys, and their number
 * sets how many cards appear.
 */
const FIGURES = ['net', 'profit', 'received', 'open', 'unbilled', 'items'];
const ROWS = ['a', 'b', 'c', 'd', 'e', 'f'];

/** The report's own layout in grey. */
export function LoadingReport() {
  return (
    <section className="reports__loading" aria-label="Calculando relatórios" aria-busy="true">
      <p className="sr">Agregando atendimentos, itens, financeiro, catálogo e dados locais.</p>
      <div className="reports__loading-figures">
        {FIGURES.map((figure) => (
          <SkeletonCard key={figure} />
        ))}
      </div>
      <Skeleton width={168} height={14} />
      {ROWS.map((row) => (
        <div key={row} className="reports__loading-row">
          <Skeleton width="9%" height={10} />
          <Skeleton width="26%" height={10} />
          <Skeleton width="14%" height={10} />
          <Skeleton width="12%" height={10} />
          <Skeleton width="12%" height={10} />
        </div>
      ))}
    </section>
  );
}
