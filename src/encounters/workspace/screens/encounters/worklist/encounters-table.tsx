/*
 * Shows the filtered visits as a table, with a short summary form of each row, tick boxes for
 * batch closing and the actions a row allows. The rows, ticks and registries come from the
 * worklist passed in; nothing is stored here. Two things happen per row: the amount is worked out
 * from the visit's own lines, and a visit in progress can be handed to the hospital module. When
 * no row is left, the table tells apart a failed reading, filters that match nothing and a clinic
 * without visits.
 */
import { Hospital, Plus, Search } from 'lucide-react';
import { useCallback } from 'react';
import { resolveCompanyKmRate } from '@/admin/model/company-profile.ts';
import { useAppField, useCurrentUser } from '@/app/app-state.tsx';
import { useLiveQuery } from '@/app/live-query.ts';
import { useModuleNavigation } from '@/app/navigation.ts';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { setAdmissionIntent } from '@/clinical/widgets/admission-intent.ts';
import { encounterItemsRepository } from '@/container/index.ts';
import { computeVisitTotals } from '@/encounters/domain/model/visit-totals.ts';
import type { EncounterRow } from '@/encounters/domain/widgets/live-encounters.ts';
import { EncounterStatusBadge } from '@/encounters/domain/widgets/status-badge.tsx';
import {
  describeAnimals,
  describeClient,
  type Registries,
} from '@/encounters/workspace/model/worklist-row.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { localDateOf } from '@/lib/dates.ts';
import { formatCurrencyBRL, formatDateBR } from '@/lib/formats.ts';
import { firstNonBlankText } from '@/lib/values.ts';
import { buildAnimalIdentities } from '@/patients/model/animal-identity.ts';
import { AnimalAvatarGroup } from '@/patients/widgets/animal-identity/animal-avatar-group.tsx';
import { Button, type Column, DataTable, EmptyState, IconButton } from '@/ui/index.ts';
import type { Reopening } from '../use-reopen.ts';
import { type EncounterWorklist, isEligibleForBatch } from './use-encounter-worklist.ts';

interface EncountersTableProps {
  list: EncounterWorklist;
  /**
   * Decides which rows offer reopening and takes the request; the table only shows the button.
   */
  reopening: Reopening;
  /** The visit that was just left. */
  lastId: string | undefined;
  onOpen: (encounterId: string) => void;
  onCreate: () => void;
}

/**
 * Limits the avatars in a row; the text beside them still comes from `describeAnimals`.
 */
const SHOWN_ANIMALS = 3;

/**
 * Partial on purpose: a status without an entry, such as `in_progress`, yields `undefined` and
 * leaves the cell empty.
 */
const BATCH_WORDS: Partial<Record<EncounterRow['status'], string>> = {
  batch_pending: 'Elegível para lote',
  batch_finalized: 'Em lote',
  completed: 'Individual',
};

/**
 * Without any eligible visit in sight, `ticks` is `undefined` and the table gets no tick boxes at
 * all. Otherwise only rows pending for a batch are offered one.
 */
export function EncountersTable({ list, reopening, lastId, onOpen, onCreate }: EncountersTableProps) {
  const { registries, tickedIds } = list;
  return (
    <DataTable
      label="Atendimentos filtrados"
      rows={list.visible}
      rowKey={({ id }) => id}
      columns={listColumns(registries)}
      summary={(row) => ({
        title: describeAnimals(row, registries),
        detail: (
          <>
            {dateOf(row)} · {describeClient(row, registries)}
            <br />
            {row.encounterNumber}
          </>
        ),
        status: <EncounterStatusBadge status={row.status} />,
        action: <AdmitAction row={row} registries={registries} isIcon />,
      })}
      ticks={
        list.eligible.length > 0
          ? {
              isOffered: isEligibleForBatch,
              // Ticks are kept by id rather than by row object, so they survive the rows being
              // rebuilt when records or names change.
              isTicked: ({ id }) => tickedIds.has(id),
              onTick: ({ id }) => list.toggle(id),
              label: ({ encounterNumber }) => `Selecionar atendimento ${encounterNumber}`,
            }
          : undefined
      }
      actions={(row) => (
        <>
          <AdmitAction row={row} registries={registries} />
          {reopening.isOffered(row) && (
            <Button size="sm" onClick={() => reopening.ask(row)}>
              Reabrir
            </Button>
          )}
          <Button
            size="sm"
            aria-label={`Abrir ficha de ${row.encounterNumber}`}
            onClick={() => onOpen(row.id)}
          >
            Abrir
          </Button>
        </>
      )}
      actionsWidth={12}
      onOpen={({ id }) => onOpen(id)}
      revealKey={lastId}
      anchorScope="encounters"
      loading={
        list.loading && {
          title: 'Carregando atendimentos',
          description: 'A fila clínica está sendo preparada.',
        }
      }
      empty={<NoEncounters list={list} onCreate={onCreate} />}
    />
  );
}

/**
 * Builds the columns anew on each render so that the cells read the present registries. It is a
 * plain function and must not call hooks; the amount needs some per row, which is why that cell
 * renders a component.
 */
function listColumns(registries: Registries): readonly Column<EncounterRow>[] {
  return [
    {
      id: 'encounter',
      title: 'Atendimento',
      width: 20,
      cell: (row) => (
        <span className="encounter-row">
          <AnimalAvatarGroup
            size="2xs"
            max={SHOWN_ANIMALS}
            animals={buildAnimalIdentities({ ...row, animalLookup: registries.animals })}
          />
          <b>{row.encounterNumber}</b> {describeAnimals(row, registries)}
        </span>
      ),
      detail: (row) => describeClient(row, registries),
    },
    {
      id: 'status',
      title: 'Status',
      kind: 'status',
      width: 10,
      cell: ({ status }) => <EncounterStatusBadge status={status} />,
    },
    { id: 'date', title: 'Data', kind: 'date', cell: dateOf },
    { id: 'total', title: 'Valor', kind: 'money', cell: (row) => <Total row={row} /> },
    { id: 'batch', title: 'Em lote', width: 8, spare: true, cell: ({ status }) => BATCH_WORDS[status] },
  ];
}

/**
 * `||` rather than `??`, so that an empty `encounterDate` falls back to the opening time as well
 * as a missing one.
 */
function dateOf({ encounterDate, openedAt }: EncounterRow): string {
  return formatDateBR(localDateOf(encounterDate || openedAt));
}

/** Reads the lines of the visits in sight: all of them would be hundreds of thousands. */
function Total({ row }: { row: EncounterRow }) {
  const kmRate = resolveCompanyKmRate(useAppField('companyProfile'));
  // The callback keeps its identity while the row id stays the same, so a new render does not pass
  // a different query; a new id does.
  const { result } = useLiveQuery(
    useCallback(() => encounterItemsRepository.listByEncounter(row.id), [row.id]),
  );
  // The cell stays empty until the lines have arrived. An empty array counts as arrived, so a
  // visit without lines still gets its computed total.
  return result ? formatCurrencyBRL(computeVisitTotals(row, result, kmRate).total) : null;
}

interface AdmitActionProps {
  row: EncounterRow;
  registries: Registries;
  /** For a row that has no room for the word. */
  isIcon?: boolean;
}

/** Hands the patient over to the hospital. */
function AdmitAction({ row, registries, isIcon }: AdmitActionProps) {
  // The hooks must run before the early return below, since a row's status can change between
  // renders and React needs the same hooks each time.
  const { user } = useCurrentUser();
  const navigate = useModuleNavigation();
  // Admission is offered only while the visit is in progress and to users who may edit hospital
  // records.
  if (row.status !== 'in_progress' || !can(user, 'internacao.record.edit')) return null;

  function admit() {
    // Only the first animal is handed over: with `['a', 'b']` the intent carries `a`. Without
    // animals the id is empty, and the name falls back to the first one written on the visit, if
    // there is one.
    const [animalId = ''] = row.animalIds;
    setAdmissionIntent({
      animalId,
      animalName: firstNonBlankText(registries.animals.get(animalId)?.name, row.animalNames[0]),
      clientId: row.clientId,
      clientName: describeClient(row, registries),
      encounterId: row.id,
      encounterNumber: row.encounterNumber,
    });
    // Navigation comes after the intent is set, so the intent is already in place when the
    // hospital module opens.
    navigate('internacao');
  }

  // Carries the visit number so that the same button can be told apart from row to row by a screen
  // reader.
  const label = `Internar paciente de ${row.encounterNumber}`;
  if (isIcon) return <IconButton icon={<Hospital className="icon" />} label={label} onClick={admit} />;
  return (
    <Button size="sm" aria-label={label} onClick={admit}>
      Internar
    </Button>
  );
}

/**
 * The order of the cases matters. A failed reading with no records comes first, as otherwise set
 * filters would be blamed for the empty table. Filters come next, and only then is the user
 * invited to create a first visit. A failure with records at hand is not treated here, because the
 * page above warns of it.
 */
function NoEncounters({ list, onCreate }: Pick<EncountersTableProps, 'list' | 'onCreate'>) {
  if (list.hasFailed && list.total === 0)
    return <ReadingFailure records="os atendimentos" onRetry={list.reload} />;
  if (list.isFiltered) {
    return (
      <EmptyState
        icon={<Search className="icon" />}
        title="Nenhum atendimento corresponde aos filtros"
        description="Revise cliente, animal, status ou periodo para ampliar a fila operacional."
        actions={<Button onClick={list.clearFilters}>Limpar filtros</Button>}
      />
    );
  }
  return (
    <EmptyState
      title="Nenhum atendimento encontrado"
      description="Crie o primeiro atendimento: cliente, animal, prontuário, itens e financeiro — funciona offline."
      actions={
        <Button icon={<Plus className="icon" />} onClick={onCreate}>
          Novo atendimento
        </Button>
      }
    />
  );
}
