/*
 * Holds the state behind the exams screen: the live records, the wanted filters and the open
 * dialog. Counts and the filtered list are derived from the records, and the dialog changes only
 * by replacing the `open` value.
 */
import { useMemo, useState } from 'react';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { attempt } from '@/app/outcomes.ts';
import type { Exam } from '@/catalog/model/billables.ts';
import { countExams, type ExamFilters, filterExams } from '@/catalog/model/exam-list.ts';
import { EXAMS } from '@/catalog/widgets/live-catalog.ts';
import { examCatalog } from '@/container/catalog.ts';

/** What the dialog shows: an exam to read or edit, or a new one under the proposed code. */
export type OpenExam =
  | { readonly mode: 'create'; readonly exam?: undefined; readonly code: string; readonly typed?: unknown }
  | {
      readonly mode: 'view' | 'edit';
      readonly exam: Exam;
      readonly code?: undefined;
      readonly typed?: unknown;
    };

/**
 * One shared array, so the memos below aren't recomputed on each render while there are no
 * records.
 */
const NO_EXAMS: readonly Exam[] = [];
const NO_FILTERS: ExamFilters = { search: '', quickFilter: 'all', type: '', status: '' };

/** Data, filters and the open dialog of the exams screen. */
export function useExamsState() {
  const live = useLiveRecords(EXAMS);
  const exams = live.records ?? NO_EXAMS;
  const [wanted, setWanted] = useState(NO_FILTERS);
  const [open, setOpen] = useState<OpenExam | null>(null);

  async function create(typed?: unknown): Promise<boolean> {
    // The dialog opens only once a code has been proposed. On null nothing opens and the caller
    // gets false.
    const proposed = await attempt(
      async () => ({ code: await examCatalog.proposeCode() }),
      'Não foi possível abrir o cadastro do exame.',
    );
    if (proposed) setOpen({ mode: 'create', ...proposed, typed });
    return proposed !== null;
  }

  // The lookup is passed only while no dialog is open. A form found with its exam reopens as an
  // edit, one without an exam as a new record.
  useFormLeftBehind('exam', open ? undefined : EXAMS.getById, (exam, typed) =>
    exam ? setOpen({ mode: 'edit', exam, typed }) : create(typed),
  );

  return {
    loading: !live.records && !live.hasFailed,
    hasFailed: live.hasFailed,
    reload: live.reload,
    counts: useMemo(() => countExams(exams), [exams]),
    listed: useMemo(() => filterExams(exams, wanted), [exams, wanted]),
    wanted,
    filter: (change: Partial<ExamFilters>) => setWanted((current) => ({ ...current, ...change })),
    clearFilters: () => setWanted(NO_FILTERS),
    open,
    // Drops arguments on purpose: used directly as a click handler, `create` would otherwise take
    // the click event for typed form values.
    create: () => create(),
    view: (exam: Exam) => setOpen({ mode: 'view', exam }),
    edit: (exam: Exam) => setOpen({ mode: 'edit', exam }),
    close: () => setOpen(null),
  };
}

export type ExamsScreenState = ReturnType<typeof useExamsState>;
