import { useMemo, useState } from 'react';
import { useConfirmation } from '@/app/confirmation.ts';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { scrollToTopNextFrame } from '@/app/navigation.ts';
import { attempt } from '@/app/outcomes.ts';
import { RecordDrafts } from '@/app/record-drafts.tsx';
import type { ReproductionFicha, ReproductionFichaStatus } from '@/clinical/model/reproduction.ts';
import {
  filterFichas,
  type ReproductionFilters,
  summarizeFichas,
} from '@/clinical/model/reproduction-list.ts';
import { REPRODUCTION_FICHAS } from '@/clinical/widgets/live-reproduction.ts';
import { reproductionFichas } from '@/container/clinical.ts';
import { focusScreenFlowAnchor, showToast } from '@/ui/index.ts';

export const SAVED = 'Ficha salva com sucesso.';
export const NOT_SAVED = 'Erro ao salvar ficha.';

export type EntryKind = 'cover' | 'exam' | 'protocol' | 'foaling';

interface OpenEntry {
  kind: EntryKind;
  typed?: unknown;
}

type Shown = { mode: 'list' } | { mode: 'create'; typed?: unknown } | { mode: 'view'; id: string };

const NONE: readonly ReproductionFicha[] = [];
const ignore = () => {};

/** Data, filters and actions of the mares' seasons. */
export function useReproductionState() {
  const live = useLiveRecords(REPRODUCTION_FICHAS);
  const fichas = live.records ?? NONE;
  const confirmation = useConfirmation();
  const [filters, setFilters] = useState<ReproductionFilters>({ search: '', status: '' });
  const [shown, setShown] = useState<Shown>({ mode: 'list' });
  const [lastId, setLastId] = useState<string>();
  const [entry, setEntry] = useState<OpenEntry | null>(null);
  /** Notes half written, of every mare that was looked at. */
  const [drafts] = useState(() => new RecordDrafts(ignore));
  const [restored, setRestored] = useState(0);
  const ficha = shown.mode === 'view' ? fichas.find(({ id }) => id === shown.id) : undefined;
  // Deleted, perhaps on another device.
  if (shown.mode === 'view' && !ficha && live.isComplete) setShown({ mode: 'list' });

  const getById = shown.mode === 'list' ? REPRODUCTION_FICHAS.getById : undefined;
  useFormLeftBehind('reproduction', getById, (_ficha, typed) => setShown({ mode: 'create', typed }));
  const reopenEntry = (kind: EntryKind) => (left: ReproductionFicha | undefined, typed: unknown) => {
    if (!left) return;
    setShown({ mode: 'view', id: left.id });
    setEntry({ kind, typed });
  };
  useFormLeftBehind('reproduction-cover', getById, reopenEntry('cover'));
  useFormLeftBehind('reproduction-exam', getById, reopenEntry('exam'));
  useFormLeftBehind('reproduction-protocol', getById, reopenEntry('protocol'));
  useFormLeftBehind('reproduction-foaling', getById, reopenEntry('foaling'));

  function open({ id }: ReproductionFicha) {
    setShown({ mode: 'view', id });
    setLastId(id);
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
    handleRestored([id]: readonly string[]) {
      setRestored(restored + 1);
      if (id && shown.mode === 'list') setShown({ mode: 'view', id });
    },
    handleCreated(created: ReproductionFicha) {
      live.show(created);
      open(created);
    },

    change,
    async changeStatus(id: string, status: ReproductionFichaStatus) {
      const changed = await attempt(() => change(id, (stored) => ({ ...stored, status })), NOT_SAVED);
      if (changed) showToast(SAVED, 'success');
    },

    entry,
    openEntry: (kind: EntryKind) => setEntry({ kind }),
    closeEntry: () => setEntry(null),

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

export type ReproductionState = ReturnType<typeof useReproductionState>;
