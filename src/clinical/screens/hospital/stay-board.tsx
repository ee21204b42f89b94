/*
 * Draws the filtered stays as a list of buttons, with the filter fields above them. Everything
 * shown comes from the shared screen state, and changes go back through its select, setIsOpened
 * and updateFilter. Pressing a row hands its id to the board, which selects the stay, marks the
 * record as opened and, in a narrow window, scrolls up. The rows are memoized, so they get plain
 * values and one stable callback instead of the whole screen.
 */
import { SlidersHorizontal } from 'lucide-react';
import { memo, useCallback, useState } from 'react';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { OptionSelect } from '@/app/fields/option-select.tsx';
import { scrollContentToTop } from '@/app/navigation.ts';
import { useHasRoomForBoth } from '@/app/window-width.ts';
import {
  hospitalizationStatusLabel,
  isActiveHospitalization,
  isAdmittedTwice,
  triageLevelLabel,
} from '@/clinical/model/hospitalization.ts';
import { type Hospitalization, TRIAGE_LEVEL_LABELS } from '@/clinical/model/hospitalization-record.ts';
import { countLateDoses } from '@/clinical/model/stay-list.ts';
import { getNextDueTask, treatmentTaskTypeLabel } from '@/clinical/model/treatment-task.ts';
import { formatDateTimeBR } from '@/lib/formats.ts';
import {
  Badge,
  CheckboxCard,
  EmptyState,
  IconButton,
  joinClassNames,
  SearchInput,
  Section,
} from '@/ui/index.ts';
import { AdmitButton } from './admit-button.tsx';
import { triageTone } from './stay-tones.ts';
import type { HospitalState } from './use-hospital-state.ts';

/** Every stay in four lines: who and where, whose, what comes next, how it stands. */
export function StayBoard({ screen }: { screen: HospitalState }) {
  const { filtered, shown, now, select, setIsOpened } = screen;
  const hasRoomForBoth = useHasRoomForBoth();
  // Kept stable because each memoized row receives it: a new function on every render would make
  // all rows render again.
  const open = useCallback(
    (id: string) => {
      select(id);
      setIsOpened(true);
      // From the foot of the board, its doses would show without the patient's name.
      if (!hasRoomForBoth) scrollContentToTop();
    },
    [select, setIsOpened, hasRoomForBoth],
  );
  return (
    <Section
      className="stay-board"
      title="Mural de internação"
      description="Quadro de tratamento: paciente, baia, prioridade, próxima tarefa e atrasos."
    >
      <StayFilterFields screen={screen} />
      {filtered.length === 0 ? (
        <EmptyState
          title="Nenhuma internação encontrada"
          description="Uma nova internação cria o registro do paciente, vincula-o à baia escolhida e atualiza o painel geral com segurança."
          actions={<AdmitButton screen={screen} />}
        />
      ) : (
        <ul>
          {filtered.map((stay) => (
            <StayRow
              key={stay.id}
              stay={stay}
              now={now}
              isShown={stay === shown}
              isTwice={isAdmittedTwice(stay, screen.stays)}
              onOpen={open}
            />
          ))}
        </ul>
      )}
    </Section>
  );
}

/**
 * These props are compared shallowly by memo. The board works out isShown and isTwice itself, so
 * when nothing else changes, choosing another stay redraws just the row that loses the mark and
 * the row that gains it.
 */
interface StayRowProps {
  stay: Hospitalization;
  /**
   * The moment against which doses count as late. A new value redraws the rows, which lets the
   * late count grow although the stay itself has not changed.
   */
  now: string;
  /**
   * True for the very object the screen shows: the board compares identity, so a copy with the
   * same id would not be marked.
   */
  isShown: boolean;
  /**
   * Judged against all stays of the screen and not the filtered ones, so a double admission is
   * flagged even while a filter hides the other stay.
   */
  isTwice: boolean;
  /**
   * Takes the id as an argument, so one function can serve every row.
   */
  onOpen: (id: string) => void;
}

const StayRow = memo(function StayRow({ stay, now, isShown, isTwice, onOpen }: StayRowProps) {
  // Tested below with late > 0, because React would print a bare 0 if the number itself guarded
  // the badge.
  const late = countLateDoses(stay, now);
  // An empty name falls back as well as a missing one, and the button's title uses the same text
  // as the row.
  const name = stay.animalName || 'Animal sem nome';
  return (
    <li className={joinClassNames('stay-row', isShown && 'is-shown')}>
      <button
        type="button"
        aria-pressed={isShown}
        title={`Abrir ficha de ${name}`}
        onClick={() => onOpen(stay.id)}
      >
        <span className="stay-row__line">
          <b>{name}</b>
          <b>{stay.bed.label}</b>
        </span>
        <span className="stay-row__line stay-row__quiet">
          <span>{stay.clientName || 'Proprietário não informado'}</span>
          <span>{stay.ward.name}</span>
        </span>
        <NextTask stay={stay} />
        {isTwice && (
          <span className="stay-row__states">
            <Badge size="sm" tone="danger">
              Internado duas vezes
            </Badge>
          </span>
        )}
        <span className="stay-row__states">
          <Badge size="sm" tone={triageTone(stay.triageLevel)}>
            {triageLevelLabel(stay.triageLevel)}
          </Badge>
          <Badge size="sm" tone={stay.status === 'discharged' ? 'success' : 'info'}>
            {hospitalizationStatusLabel(stay.status)}
          </Badge>
          <small>Sync: {stay.syncStatus}</small>
          {late > 0 && (
            <span className="stay-row__late">
              Atrasos
              <Badge size="sm" tone="danger">
                {late}
              </Badge>
            </span>
          )}
        </span>
      </button>
    </li>
  );
});

/**
 * A stay that is no longer active is not asked for its next task, so doses left open in its plan
 * are not announced. That case and an active stay with nothing due end in the same sentence.
 */
function NextTask({ stay }: { stay: Hospitalization }) {
  const next = isActiveHospitalization(stay) ? getNextDueTask(stay) : undefined;
  if (!next) return <span className="stay-row__next">Sem próxima tarefa programada</span>;
  return (
    <span className="stay-row__next">
      <span>
        {treatmentTaskTypeLabel(next.type)} — {next.title}
      </span>
      <span>às {formatDateTimeBR(next.dueAt)}</span>
    </span>
  );
}

/**
 * The search field is always visible, while ward, priority and lateness sit behind a button. The
 * values live in the screen state, and this component holds just the wish to see the extra fields.
 */
function StayFilterFields({ screen }: { screen: HospitalState }) {
  const { filters, updateFilter, places } = screen;
  // Survives a filter being set and cleared: opened by hand, the fields stay open after the ward
  // goes back to empty. Opened by a filter alone, they fold again once it is cleared.
  const [isAskedFor, setIsAskedFor] = useState(false);
  // The search text does not count, since its field cannot be folded away. With only a text typed
  // this is false and the button works; with a ward chosen it is true, the fields are open and the
  // button is disabled.
  const isNarrowed = filters.wardId !== '' || filters.triageLevel !== '' || filters.onlyDelayed;
  // Folded, they would go on leaving patients off the board, and nobody would miss their doses.
  const isOpen = isAskedFor || isNarrowed;
  return (
    <search className="stay-filters" aria-label="Filtros de internação">
      <SearchInput
        value={filters.search}
        onChange={(search) => updateFilter('search', search)}
        placeholder="Animal, proprietário, veterinário, baia ou motivo"
        ariaLabel="Busca"
      />
      <IconButton
        icon={<SlidersHorizontal className="icon icon--20" />}
        label="Mais filtros"
        aria-expanded={isOpen}
        disabled={isNarrowed}
        onClick={() => setIsAskedFor(!isAskedFor)}
      />
      {isOpen && (
        <div className="stay-filters__more">
          <OptionSelect
            label="Setor"
            placeholder="Todos"
            options={places.wards.map(({ id, name }) => ({ value: id, label: name }))}
            value={filters.wardId}
            onChange={(wardId) => updateFilter('wardId', wardId)}
          />
          <CodeSelect
            label="Prioridade"
            labels={{ '': 'Todas', ...TRIAGE_LEVEL_LABELS }}
            value={filters.triageLevel}
            onChange={(triageLevel) => updateFilter('triageLevel', triageLevel)}
          />
          <CheckboxCard
            checked={filters.onlyDelayed}
            onChange={(onlyDelayed) => updateFilter('onlyDelayed', onlyDelayed)}
          >
            Exibir apenas tarefas atrasadas
          </CheckboxCard>
        </div>
      )}
    </search>
  );
}
