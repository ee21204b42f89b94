/*
 * Lists the newest visits of one animal, up to SHOWN_RECORDS, from a live query that depends on
 * the animal's id. While there is no row to show, NoRecords takes over and reads the same query to
 * tell failure, emptiness and waiting apart.
 */
import { encounterHistoryLine } from '@/clinical/model/animal-history.ts';
import { ENCOUNTER_STATUS_LABELS } from '@/encounters/domain/model/status.ts';
import { formatEncounterDateTime } from '@/patients/model/animal-texts.ts';
import { Badge } from '@/ui/index.ts';
import { NoRecords, SHOWN_RECORDS } from './no-records.tsx';
import { useClinicalHistory } from './use-animal-records.ts';

/** What was found and done at the last visits. */
export function ClinicalHistory({ animalId }: { animalId: string }) {
  const history = useClinicalHistory(animalId);
  // An undefined result and an empty array both end here. No loading texts are passed, so a
  // reading still under way renders nothing.
  if (!history.result?.length) {
    return (
      <NoRecords
        reading={history}
        none={{
          title: 'Sem atendimentos registrados',
          description: 'Os atendimentos concluídos aparecerão nesta timeline clínica.',
        }}
        failed={{
          title: 'Não foi possível ler os atendimentos',
          description: 'Feche e abra o prontuário para tentar de novo.',
        }}
      />
    );
  }
  // The cut relies on the order of the query: of eleven visits the first eight are drawn.
  return (
    <ol className="animal-history">
      {history.result.slice(0, SHOWN_RECORDS).map((encounter) => (
        <li key={encounter.id}>
          <b>{encounter.encounterNumber || 'Atendimento'}</b>
          <time dateTime={encounter.encounterDate}>{formatEncounterDateTime(encounter.encounterDate)}</time>
          <Badge size="sm" tone="info">
            {ENCOUNTER_STATUS_LABELS[encounter.status] ?? encounter.status}
          </Badge>
          <p>{encounterHistoryLine(encounter)}</p>
        </li>
      ))}
    </ol>
  );
}
