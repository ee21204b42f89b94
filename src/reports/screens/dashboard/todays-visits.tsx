/*
 * Lists the visits of today with their number, client, animals, hour and status. Undefined
 * `visits` are still being read and show as loading, while an empty array brings an invitation to
 * open the visits module. The number, the row and the button of the empty state all lead to that
 * module as a whole, not to the visit clicked. hourOf serves both the time column and the row
 * summary, so the two show the same hour.
 */
import { CalendarCheck } from 'lucide-react';
import { useModuleNavigation } from '@/app/navigation.ts';
import { showTime } from '@/clinical/model/shown-dates.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { EncounterStatusBadge } from '@/encounters/domain/widgets/status-badge.tsx';
import { formatVisitNumber } from '@/finance/model/receivable-row.ts';
import { MISSING_VALUE, pluralize } from '@/lib/formats.ts';
import { timeOfVisit } from '@/reports/model/dashboard-snapshot.ts';
import { Badge, Button, type Column, DataTable, EmptyState, Section } from '@/ui/index.ts';

export function TodaysVisits({ visits }: { visits: readonly Encounter[] | undefined }) {
  const navigate = useModuleNavigation();
  const openVisits = () => navigate('atendimentos');
  const columns: readonly Column<Encounter>[] = [
    {
      id: 'number',
      title: 'Número',
      width: 9,
      // A real button inside the cell keeps the way to the module reachable by keyboard.
      cell: (visit) => (
        <button type="button" className="link" onClick={openVisits}>
          {formatVisitNumber(visit)}
        </button>
      ),
    },
    {
      id: 'patient',
      title: 'Cliente / Animal',
      // `||` rather than `??`, because an empty name must give way to the missing-value mark too.
      cell: ({ clientName }) => clientName || MISSING_VALUE,
      // A visit can cover several animals; without any, the line is an empty text.
      detail: ({ animalNames }) => animalNames.join(', '),
    },
    { id: 'time', title: 'Hora', width: 4.5, cell: hourOf },
    {
      id: 'status',
      title: 'Status',
      kind: 'status',
      width: 10,
      cell: ({ status }) => <EncounterStatusBadge status={status} size="sm" />,
    },
  ];
  return (
    <Section
      title="Atendimentos de hoje"
      actions={visits && <Badge>{pluralize(visits.length, 'atendimento', 'atendimentos')}</Badge>}
    >
      <DataTable
        label="Atendimentos de hoje"
        rows={visits ?? []}
        rowKey={({ id }) => id}
        columns={columns}
        summary={(visit) => ({
          title: visit.clientName || MISSING_VALUE,
          detail: [hourOf(visit), ...visit.animalNames].join(' · '),
          status: <EncounterStatusBadge status={visit.status} size="sm" />,
        })}
        onOpen={openVisits}
        loading={!visits && { rows: 3, title: 'Carregando atendimentos de hoje' }}
        empty={
          <EmptyState
            icon={<CalendarCheck className="icon" />}
            title="Sem atendimentos hoje"
            description="Nenhum atendimento aberto para hoje."
            actions={<Button onClick={openVisits}>Abrir atendimentos</Button>}
          />
        }
      />
    </Section>
  );
}

/** A bare date tells no hour. */
function hourOf(visit: Encounter): string {
  // The 'T' of an ISO moment parts day and time. Without it there is only a day, which Date would
  // parse as midnight UTC, so formatting it would show an hour that was never recorded.
  const time = timeOfVisit(visit);
  return time.includes('T') ? showTime(time) : MISSING_VALUE;
}
