/*
 * Lists the visits that a batch charge covers, with a note in place of an empty list. Each date is
 * reduced to its local day before formatting, a visit without animal names gets a fixed text, and
 * a visit carrying `otherClientName` is flagged in bold as belonging to somebody else.
 */
import type { BatchVisit } from '@/finance/model/receivable-detail.ts';
import { localDateOf } from '@/lib/dates.ts';
import { formatDateBR, pluralize } from '@/lib/formats.ts';

export function BatchVisits({ visits }: { visits: readonly BatchVisit[] }) {
  return (
    <section>
      <h3>Atendimentos do lote</h3>
      {visits.length === 0 && <p className="muted">Nenhum atendimento encontrado para este lote.</p>}
      <ul className="charge-lines">
        {visits.map(({ id, encounterNumber, encounterDate, animalNames, itemCount, otherClientName }) => (
          <li key={id}>
            <b>#{encounterNumber}</b>
            <span>{formatDateBR(localDateOf(encounterDate))}</span>
            <span className="charge-lines__text">
              {animalNames.join(', ') || 'Animal não informado'}
              <span className="muted"> • {pluralize(itemCount, 'item', 'itens')}</span>
              {otherClientName && <b> • Atenção: é de {otherClientName}</b>}
            </span>
          </li>
        ))}
      </ul>
    </section>
  );
}
