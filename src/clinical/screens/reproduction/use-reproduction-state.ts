import { useMemo, useState } from 'react';
import { useConfirmation } from '@/app/confirmation.ts';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { scrollToTopNextFrame } from '@/app/navigation.ts';
import { attempt, changeWithUndo } from '@/app/outcomes.ts';
import { RecordDrafts } from '@/app/record-drafts.tsx';
import type { ReproductionFicha, ReproductionFichaStatus } from '@/clinical/model/reproduction.ts';
import {
  filterFichas,
  type ReproductionFilters,
  summarizeFichas,
} from '@/clinical/model/reproduction-list.ts';
import { REPRODUCTION_FICHAS } from '@/clinical/widgets/live-reproduction.ts';
import { reproductionFichas } from '@/container/clinical.ts';
import { useAnimalNames } from '@/patients/widgets/live-animal-names.ts';
import { useClientNames } from '@/patients/widgets/live-client-names.ts';
import { focusScreenFlowAnchor, showToast } from '@/ui/index.ts';

export const SAVED = 'Ficha salva com sucesso.';
/** What is half written of them is kept under this name. */
export const NOTES = 'notes';
export const NOT_SAVED = 'Erro ao salvar ficha.';

export type EntryKind = 'cover' | 'exam' | 'protocol' | 'foaling';

export interface RecordedEntry {
  readonly id: string;
}

interface OpenEntry {
  kind: EntryKind;
  /** None for a new one. */
  corrected?: RecordedEntry | undefined;
  typed?: unknown;
}

/** The ficha as it was opened. What is entered belongs to it: no other mare's page may open with it. */
interface OpenFicha {
  mode: 'view';
  opened: ReproductionFicha;
  entry?: OpenEntry;
  /** For its half-written notes. What was typed last, in a form over another mare, still has to come back. */
  isRestored?: boolean;
}

type Shown = { mode: 'list' } | { mode: 'create'; typed?: unknown } | OpenFicha;

const NONE: readonly ReproductionFicha[] = [];
const ignore = () => {};

/** Data, filters and actions of the mares' seasons. */
export function useReproductionState() {
  const live = useLiveRecords(REPRODUCTION_FICHAS);
  const nameAnimal = useAnimalNames();
  const nameClient = useClientNames();
  const fichas = useMemo(
    () =>
      (live.records ?? NONE).map((ficha) => ({
        ...ficha,
        animalNome: nameAnimal(ficha.animalId, ficha.animalNome),
        proprietarioNome: nameClient(ficha.proprietarioId, ficha.proprietarioNome),
      })),
    [live.records, nameAnimal, nameClient],
  );
  const confirmation = useConfirmation();
  const [filters, setFilters] = useState<ReproductionFilters>({ search: '', status: '' });
  const [shown, setShown] = useState<Shown>({ mode: 'list' });
  const [lastId, setLastId] = useState<string>();
  /** Notes half written, of every mare that was looked at. */
  const [drafts] = useState(() => new RecordDrafts(ignore));
  const [restored, setRestored] = useState(0);
  const ficha = shown.mode === 'view' ? findShown(shown) : undefined;
  // Deleted, perhaps on another device.
  if (shown.mode === 'view' && !ficha) setShown({ mode: 'list' });

  const isFree = shown.mode === 'list' || (shown.mode === 'view' && shown.isRestored);
  const getById = isFree ? REPRODUCTION_FICHAS.getById : undefined;
  useFormLeftBehind('reproduction', getById, (_ficha, typed) => setShown({ mode: 'create', typed }));
  const getEntry = getById && findEntryLeft;
  const reopenEntry = (kind: EntryKind) => (left: EntryLeft | undefined, typed: unknown) => {
    if (left)
      setShown({ mode: 'view', opened: left.ficha, entry: { kind, corrected: left.corrected, typed } });
  };
  useFormLeftBehind('reproduction-cover', getEntry, reopenEntry('cover'));
  useFormLeftBehind('reproduction-exam', getEntry, reopenEntry('exam'));
  useFormLeftBehind('reproduction-protocol', getEntry, reopenEntry('protocol'));
  useFormLeftBehind('reproduction-foaling', getEntry, reopenEntry('foaling'));

  /** One that somebody types into stays although it was deleted: a save brings it back. */
  function findShown({ opened, entry }: OpenFicha): ReproductionFicha | undefined {
    const isTypedInto = entry !== undefined || drafts.read(opened.id, NOTES) !== undefined;
    const stored = fichas.find(({ id }) => id === opened.id);
    return stored ?? (isTypedInto || !live.isComplete ? opened : undefined);
  }

  function open(opened: ReproductionFicha) {
    setShown({ mode: 'view', opened });
    setLastId(opened.id);
    scrollToTopNextFrame();
  }

  function close() {
    setShown({ mode: 'list' });
    focusScreenFlowAnchor(lastId, 'reproducao');
  }

  /** Shows the change at once, not only when the database tells of it. */
  async function change(id: string, toChanged: (stored: ReproductionFicha) => ReproductionFicha) {
    const changed = await reproductionFichas.change(id, toChanged);
    if (changed.success) live.show(changed.ficha);
    return changed;
  }

  async function remove(id: string) {
    const removed = await attempt(
      () => reproductionFichas.remove(id),
      'Não foi possível excluir a ficha. Tente novamente.',
    );
    if (!removed) return false;
    drafts.keep(id, NOTES, null);
    live.show(removed.ficha);
    close();
    showToast('Ficha excluída.', 'success');
    return true;
  }

  return {
    loading: !live.records && !live.hasFailed,
    hasFailed: live.hasFailed && !live.records,
    reload: live.reload,
    summary: useMemo(() => summarizeFichas(fichas), [fichas]),
    filters,
    setFilters,
    filtered: useMemo(() => filterFichas(fichas, filters), [fichas, filters]),

    shown,
    ficha,
    open,
    close,
    startFicha() {
      setShown({ mode: 'create' });
      scrollToTopNextFrame();
    },
    drafts,
    restored,
    async handleRestored([id]: readonly string[]) {
      setRestored(restored + 1);
      const opened = id && (await REPRODUCTION_FICHAS.getById(id));
      if (opened) setShown((now) => (now.mode === 'list' ? { mode: 'view', opened, isRestored: true } : now));
    },
    handleCreated(created: ReproductionFicha) {
      live.show(created);
      open(created);
    },

    change,
    /** A slip of the finger empties a mare in foal, and no button leads back to that. */
    async changeStatus({ id, status: before }: ReproductionFicha, status: ReproductionFichaStatus) {
      // Who taps it once more to take it back would get a second "Desfazer" that leads nowhere.
      if (status === before) return;
      await changeWithUndo({
        change: () => change(id, (stored) => ({ ...stored, status })),
        failed: NOT_SAVED,
        done: SAVED,
        undo: () => change(id, (stored) => ({ ...stored, status: before })),
        undoFailed: NOT_SAVED,
      });
    },

    entry: shown.mode === 'view' ? shown.entry : undefined,
    openEntry(kind: EntryKind, corrected?: RecordedEntry) {
      if (ficha) setShown({ mode: 'view', opened: ficha, entry: { kind, corrected } });
    },
    closeEntry() {
      setShown((now) => (now.mode === 'view' ? { mode: 'view', opened: now.opened } : now));
    },

    confirmation,
    askDeletion({ id }: ReproductionFicha) {
      confirmation.ask(
        {
          title: 'Excluir ficha reprodutiva?',
          description: 'Esta ficha será excluída permanentemente. O histórico não poderá ser recuperado.',
          confirmLabel: 'Excluir',
        },
        () => remove(id),
      );
    },
  };
}

interface EntryLeft {
  ficha: ReproductionFicha;
  corrected: RecordedEntry | undefined;
}

/** Under which a half-typed entry is kept: back without the one that it corrects, it would be a second one. */
export function nameEntryLeft(ficha: ReproductionFicha, corrected: RecordedEntry | undefined): string {
  return corrected ? `${ficha.id}/${corrected.id}` : ficha.id;
}

async function findEntryLeft(name: string): Promise<EntryLeft | null | undefined> {
  const [fichaId = '', entryId] = name.split('/');
  const ficha = await REPRODUCTION_FICHAS.getById(fichaId);
  if (!ficha) return ficha;
  const entries = [...ficha.coberturas, ...ficha.exames, ...ficha.protocolosHormonais];
  return { ficha, corrected: entries.find(({ id }) => id === entryId) };
}

export type ReproductionState = ReturnType<typeof useReproductionState>;
