/*
 * Lists the fichas in two shapes: a full table for the worklist and a narrow list without columns
 * beside an open record. The rows are screen.filtered, already narrowed by the screen state, and
 * opening one goes back through screen.open. The status mark and the gestation text serve both the
 * columns and the row summary, so the two shapes word them alike.
 */
import {
  REPRODUCTION_STATUS_LABELS,
  type ReproductionFicha,
  reproductionStatusTone,
} from '@/clinical/model/reproduction.ts';
import { expectedFoalingDay, gestationOf } from '@/clinical/model/reproduction-list.ts';
import { formatDateBR, MISSING_VALUE } from '@/lib/formats.ts';
import { Button, type Column, DataTable, EmptyState, StatusMark } from '@/ui/index.ts';
import type { ReproductionState } from './use-reproduction-state.ts';

/**
 * Built once when the module loads. Naming describeGestation before its definition works because
 * function declarations are hoisted; turned into a const arrow further down, it would throw at
 * load.
 */
const COLUMNS: readonly Column<ReproductionFicha>[] = [
  { id: 'mare', title: 'Égua', cell: ({ animalNome }) => animalNome, detail: describeGestation },
  {
    id: 'owner',
    title: 'Proprietário',
    cell: ({ proprietarioNome }) => proprietarioNome,
    missing: MISSING_VALUE,
  },
  { id: 'season', title: 'Temporada', width: 7, cell: ({ temporada }) => temporada },
  {
    id: 'stallion',
    title: 'Garanhão',
    spare: true,
    cell: ({ garanhaoNome }) => garanhaoNome,
    missing: MISSING_VALUE,
  },
  { id: 'status', title: 'Status', kind: 'status', width: 11.5, cell: (ficha) => <FichaStatus {...ficha} /> },
  {
    id: 'foaling',
    title: 'Parto previsto',
    kind: 'date',
    width: 8,
    // Shows the day worked out by expectedFoalingDay, the same function the open record uses, so
    // list and record agree.
    cell: (ficha) => formatDateBR(expectedFoalingDay(ficha)),
  },
];

interface FichasTableProps {
  screen: ReproductionState;
  isBesideRecord?: boolean;
}

/**
 * Beside a record, the columns and the button are left out and a row is opened through onOpen,
 * which leads to the same screen.open as the button. The summary drops empty parts before joining:
 * with 45 days it reads "2025/2026 · 45d gestação · owner", and without a gestation "2025/2026 ·
 * owner", with no doubled separator.
 */
export function FichasTable({ screen, isBesideRecord = false }: FichasTableProps) {
  return (
    <DataTable
      label="Fichas reprodutivas"
      rows={screen.filtered}
      rowKey={({ id }) => id}
      columns={isBesideRecord ? [] : COLUMNS}
      summary={(ficha) => ({
        title: ficha.animalNome,
        detail: [ficha.temporada, describeGestation(ficha), ficha.proprietarioNome]
          .filter(Boolean)
          .join(' · '),
        status: <FichaStatus {...ficha} />,
      })}
      onOpen={screen.open}
      actions={
        isBesideRecord
          ? undefined
          : (ficha) => (
              <Button
                size="sm"
                tone="ghost"
                aria-label={`Abrir ficha de ${ficha.animalNome}`}
                onClick={() => screen.open(ficha)}
              >
                Abrir
              </Button>
            )
      }
      actionsWidth={4.5}
      selectedKey={screen.ficha?.id}
      anchorScope="reproducao"
      loading={
        screen.loading && {
          title: 'Carregando fichas reprodutivas',
          description: 'Os históricos e cronogramas reprodutivos estão sendo preparados.',
        }
      }
      empty={
        <EmptyState
          title="Nenhuma ficha encontrada"
          description="Crie a primeira ficha reprodutiva para começar o acompanhamento."
          actions={<Button onClick={screen.startFicha}>Nova ficha</Button>}
        />
      }
    />
  );
}

/**
 * A status without an entry in the label table is shown as its raw code, so the mark is not left
 * blank.
 */
export function FichaStatus({ status }: Pick<ReproductionFicha, 'status'>) {
  return (
    <StatusMark tone={reproductionStatusTone(status)}>
      {REPRODUCTION_STATUS_LABELS[status] ?? status}
    </StatusMark>
  );
}

/**
 * Zero or negative days count as no gestation and give an empty text, which the summary filters
 * out. A count of 45 gives "45d gestação".
 */
function describeGestation(ficha: ReproductionFicha): string {
  const days = gestationOf(ficha);
  return days > 0 ? `${days}d gestação` : '';
}
