/*
 * Narrows a list of exams by search text, quick filter, type and status, and counts what each
 * quick filter would show. Both use the same table of conditions, so a count agrees with its list
 * as long as nothing else narrows it.
 */
import { searchedBy } from '@/lib/search-text.ts';
import { type BillableStatus, EXAM_TYPE_LABELS, type Exam, type ExamType } from './billables.ts';

export const EXAM_QUICK_FILTERS = {
  all: 'Todos',
  laboratorial: 'Laboratoriais',
  imagem: 'Imagem',
  active: 'Ativos',
  inactive: 'Inativos',
  'pending-sync': 'A sincronizar',
  ok: 'Sincronizados',
} as const;
export type ExamQuickFilter = keyof typeof EXAM_QUICK_FILTERS;

export interface ExamFilters {
  search: string;
  quickFilter: ExamQuickFilter;
  type: ExamType | '';
  status: BillableStatus | '';
}

/**
 * Typed by the filter's keys: a filter added above doesn't compile until it has its condition
 * here.
 */
const MATCHES: Readonly<Record<ExamQuickFilter, (exam: Exam) => boolean>> = {
  all: () => true,
  laboratorial: ({ type }) => type === 'LABORATORIAL',
  imagem: ({ type }) => type === 'IMAGEM',
  active: ({ status }) => status === 'ATIVO',
  inactive: ({ status }) => status === 'INATIVO',
  'pending-sync': ({ syncStatus }) => syncStatus !== 'synced',
  // Not the opposite of pending-sync: an inactive exam that is synced counts in neither, so the
  // two may add up to less than the total.
  ok: ({ status, syncStatus }) => status === 'ATIVO' && syncStatus === 'synced',
};

const findsExam = searchedBy(({ name, code, type }: Exam) => [name, code, EXAM_TYPE_LABELS[type]]);

/**
 * An exam must meet the four conditions together; an empty type or status asks for nothing.
 */
export function filterExams(exams: readonly Exam[], wanted: ExamFilters): Exam[] {
  const isFound = findsExam(wanted.search);
  return exams.filter(
    (exam) =>
      MATCHES[wanted.quickFilter](exam) &&
      (wanted.type === '' || exam.type === wanted.type) &&
      (wanted.status === '' || exam.status === wanted.status) &&
      isFound(exam),
  );
}

export function countExams(exams: readonly Exam[]): Record<ExamQuickFilter, number> {
  const count = (filter: ExamQuickFilter) => exams.filter(MATCHES[filter]).length;
  return {
    all: exams.length,
    laboratorial: count('laboratorial'),
    imagem: count('imagem'),
    active: count('active'),
    inactive: count('inactive'),
    'pending-sync': count('pending-sync'),
    ok: count('ok'),
  };
}
