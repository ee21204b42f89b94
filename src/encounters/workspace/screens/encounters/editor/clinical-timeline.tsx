/*
 * Lists earlier visits of the chosen animals in a collapsible block, loading each animal's visits
 * in parallel through one live query.
 */
import { ChevronDown } from 'lucide-react';
import { memo, useCallback } from 'react';
import { useLiveQuery } from '@/app/live-query.ts';
import { encountersRepository } from '@/container/index.ts';
import { listPastEncounters } from '@/encounters/workspace/model/past-encounters.ts';
import { localDateOf } from '@/lib/dates.ts';
import { formatDateBR, pluralize } from '@/lib/formats.ts';
import { InlineEmptyState } from '@/ui/index.ts';
import './clinical-timeline.css';

/**
 * A diagnosis of exactly 80 characters is shown whole; one of 81 is cut to 80 and gets an
 * ellipsis.
 */
const SHOWN_DIAGNOSIS = 80;

interface ClinicalTimelineProps {
  encounterId: string;
  animalIds: readonly string[];
}

/** What was found the last times. */
export const ClinicalTimeline = memo(function ClinicalTimeline(props: ClinicalTimelineProps) {
  const { encounterId, animalIds } = props;
  // A string compares by value, so a new array with the same ids does not change `load` and start
  // the query again.
  const animals = animalIds.join(' ');
  const load = useCallback(async () => {
    // Splitting an empty string gives one empty part; the filter drops it, so without animals
    // nothing is looked up.
    const visits = animals
      .split(' ')
      .filter(Boolean)
      .map((id) => encountersRepository.listByAnimal(id));
    return listPastEncounters(encounterId, (await Promise.all(visits)).flat());
  }, [encounterId, animals]);
  const { result: past = [] } = useLiveQuery(load);
  return (
    <details className="encounter-timeline">
      <summary>
        <b>Timeline Clínica</b>{' '}
        {past.length > 0 ? pluralize(past.length, 'anterior', 'anteriores') : 'Sem histórico'}
        <ChevronDown className="icon" aria-hidden="true" />
      </summary>
      {past.length === 0 && <InlineEmptyState>Nenhum atendimento anterior.</InlineEmptyState>}
      <ol>
        {past.map(({ id, encounterDate, openedAt, encounterNumber, clinicalRecord: { diagnosis } }) => (
          <li key={id}>
            <time>{formatDateBR(localDateOf(encounterDate || openedAt))}</time> <b>{encounterNumber}</b>
            {diagnosis && (
              <p>
                {diagnosis.slice(0, SHOWN_DIAGNOSIS)}
                {diagnosis.length > SHOWN_DIAGNOSIS && '…'}
              </p>
            )}
          </li>
        ))}
      </ol>
    </details>
  );
});
