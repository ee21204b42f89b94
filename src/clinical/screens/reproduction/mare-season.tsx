/*
 * Shows one ficha as a page: heading card with figures and quick statuses, then covers, exams,
 * protocols, foaling and notes, with the other fichas listed alongside. The page keeps no copy of
 * the record; it draws the ficha it is given and sends actions back through screen. OtherFichas is
 * exported so that the form for a new ficha can show the same list at its side.
 */
import { Plus } from 'lucide-react';
import { RecordFoot } from '@/app/record-foot.tsx';
import { RecordPage } from '@/app/record-page.tsx';
import { useSettling } from '@/app/settling.ts';
import { useIsPhone } from '@/app/window-width.ts';
import {
  REPRODUCTION_STATUS_LABELS,
  type ReproductionFicha,
  reproductionStatusTone,
} from '@/clinical/model/reproduction.ts';
import { expectedFoalingDay, gestationOf } from '@/clinical/model/reproduction-list.ts';
import { formatDateBR, joinPresent, pluralize } from '@/lib/formats.ts';
import { TextChoice } from '@/sync/widgets/sync-centre/text-choice.tsx';
import { Button, type Figure, FigureRow, joinClassNames, RecordDetail, SurfaceCard } from '@/ui/index.ts';
import { FichasTable } from './fichas-table.tsx';
import { FichaSearch } from './fichas-worklist.tsx';
import { FoalingSection } from './foaling-section.tsx';
import { SeasonNotes } from './season-notes.tsx';
import { CoversSection, describeStallion, ExamsSection, ProtocolsSection } from './season-tables.tsx';
import type { ReproductionState } from './use-reproduction-state.ts';

/**
 * The statuses that can be set with one tap; the label table may hold more. The const assertion
 * keeps the literal codes, so the compiler can check them against the label table and
 * changeStatus.
 */
const QUICK_STATUSES = ['em_estro', 'vazia', 'anestro', 'problema_reprodutivo'] as const;

interface SeasonProps {
  screen: ReproductionState;
  ficha: ReproductionFicha;
}

/** One mare's season, from the first cover to the foal. */
export function MareSeason({ screen, ficha }: SeasonProps) {
  // Decides only whether the foot offers the button for a new cover. Further down, SeasonNotes is
  // keyed by screen.restored: when that value changes, React mounts the notes afresh and any state
  // they held inside starts over. Without the key, they would keep that state.
  const isPhone = useIsPhone();
  return (
    <RecordPage
      kicker="Clínico"
      title="Reprodução Equina"
      description="Acompanhamento reprodutivo: coberturas, USG, gestação, protocolos hormonais e parto."
      onBack={screen.close}
      list={<OtherFichas screen={screen} />}
    >
      <RecordDetail className="mare-season">
        <h2 className="sr">Ficha reprodutiva</h2>
        <TextChoice kind="reproducao" id={ficha.id} />
        <SurfaceCard title={ficha.animalNome} description={describeFicha(ficha)}>
          <SeasonFigures ficha={ficha} />
          <QuickStatuses screen={screen} ficha={ficha} />
        </SurfaceCard>
        <CoversSection screen={screen} ficha={ficha} />
        <ExamsSection screen={screen} ficha={ficha} />
        <ProtocolsSection screen={screen} ficha={ficha} />
        <FoalingSection screen={screen} ficha={ficha} />
        <SeasonNotes key={screen.restored} screen={screen} ficha={ficha} />
        <RecordFoot
          seldom={[{ label: 'Excluir', tone: 'danger', onSelect: () => screen.askDeletion(ficha) }]}
        >
          <Button tone="ghost" onClick={screen.close}>
            ← Lista
          </Button>
          {!isPhone && (
            <Button icon={<Plus className="icon" />} onClick={() => screen.openEntry('cover')}>
              Registrar cobertura
            </Button>
          )}
        </RecordFoot>
      </RecordDetail>
    </RecordPage>
  );
}

/** With all that was typed when it was begun, and stands nowhere else. */
function describeFicha(ficha: ReproductionFicha): string {
  // Conditions that fail leave false or an empty value in the list for joinPresent to pass over.
  // The counts are compared with zero first, so that a mare without earlier foalings gets no "0
  // partos prévios"; with 2 the line reads "2 partos prévios".
  const { partosPrevios, abortosPrevios, ultimoPartoData } = ficha;
  const stallion = describeStallion(ficha);
  return joinPresent([
    ficha.temporada,
    ficha.proprietarioNome,
    stallion && `garanhão ${stallion}`,
    partosPrevios > 0 && pluralize(partosPrevios, 'parto prévio', 'partos prévios'),
    abortosPrevios > 0 && pluralize(abortosPrevios, 'aborto prévio', 'abortos prévios'),
    ultimoPartoData && `último parto em ${formatDateBR(ultimoPartoData)}`,
  ]);
}

/**
 * Status and season stand in the row whatever the ficha holds; gestation and expected foaling are
 * appended when there is something to show, so the number of figures varies from two to four.
 */
function SeasonFigures({ ficha }: { ficha: ReproductionFicha }) {
  const days = gestationOf(ficha);
  const figures: Figure<string>[] = [
    {
      id: 'status',
      label: 'Status',
      value: REPRODUCTION_STATUS_LABELS[ficha.status] ?? ficha.status,
      tone: reproductionStatusTone(ficha.status),
    },
    { id: 'season', label: 'Temporada', value: ficha.temporada },
  ];
  if (days > 0) {
    // Weeks are full weeks, rounded down: 100 days give 100 / 7 = 14.28, shown as "100d / 14sem".
    const value = `${days}d / ${Math.floor(days / 7)}sem`;
    figures.push({ id: 'gestation', label: 'Gestação', value, tone: 'info' });
  }
  // The stored date decides whether the figure appears, while the day printed comes from
  // expectedFoalingDay, as in the list.
  if (ficha.dataPrevistaParto) {
    const value = formatDateBR(expectedFoalingDay(ficha));
    figures.push({ id: 'foaling', label: 'Parto Previsto', value, tone: 'warning' });
  }
  return <FigureRow figures={figures} />;
}

function QuickStatuses({ screen, ficha }: SeasonProps) {
  // Where the mare was tapped in the list, they may lie now: a second tap would take her foal from her.
  const settlingClass = useSettling(ficha.id);
  // The button matching the current status is marked by tone for the eye and by aria-pressed for
  // screen readers. When the ficha has a status outside the quick ones, none is pressed. The
  // settling class is tied to the ficha id, so moving to another ficha concerns it anew.
  return (
    <fieldset className={joinClassNames('mare-season__statuses', settlingClass)}>
      <legend>Alterar status:</legend>
      {QUICK_STATUSES.map((status) => (
        <Button
          key={status}
          size="sm"
          tone={status === ficha.status ? 'primary' : 'secondary'}
          aria-pressed={status === ficha.status}
          onClick={() => screen.changeStatus(ficha, status)}
        >
          {REPRODUCTION_STATUS_LABELS[status]}
        </Button>
      ))}
    </fieldset>
  );
}

/** The worklist beside an open ficha. */
export function OtherFichas({ screen }: { screen: ReproductionState }) {
  // Rows, count and search all come from the screen passed in, which lets a caller replace
  // screen.open and so decide what a tap on a row does. There is no status control here, yet the
  // count and rows still follow screen.filtered, including a status chosen earlier in the
  // worklist.
  return (
    <>
      <FichaSearch screen={screen} />
      <div className="erp-rail__head">
        <span>{pluralize(screen.filtered.length, 'ficha listada', 'fichas listadas')}</span>
        <Button size="sm" icon={<Plus className="icon" />} onClick={screen.startFicha}>
          Nova ficha
        </Button>
      </div>
      <FichasTable screen={screen} isBesideRecord />
    </>
  );
}
