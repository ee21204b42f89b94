/*
 * Turns a stored exam into the texts that its dialog edits, and those back into a record. On
 * saving, a form is made afresh from the stored exam and the changes are laid over it, so a field
 * missing from the changes keeps its stored value. Name and type are checked before the record is
 * put together.
 */
import { formatMoneyInput, parseMoneyInput } from '@/lib/money-input.ts';
import { refuseErrors } from '@/lib/refusal.ts';
import { normalizeExamCode } from './billable-codes.ts';
import { type BillableStatus, EXAM_SCHEMA_VERSION, type Exam, type ExamType } from './billables.ts';

/** An exam as its dialog edits it. */
export interface ExamForm {
  name: string;
  code: string;
  /** Empty until chosen. */
  type: ExamType | '';
  baseCost: string;
  salePrice: string;
  status: BillableStatus;
  notes: string;
}

export function examToForm(exam?: Exam, code = ''): ExamForm {
  return {
    name: exam?.name ?? '',
    code: normalizeExamCode(exam?.code ?? code),
    type: exam?.type ?? '',
    baseCost: formatMoneyInput(exam?.baseCost ?? 0),
    salePrice: formatMoneyInput(exam?.salePrice ?? 0),
    status: exam?.status ?? 'ATIVO',
    notes: exam?.notes ?? '',
  };
}

export function applyExamForm(stored: Exam | undefined, changes: Partial<ExamForm>, id: string): Exam {
  const form = { ...examToForm(stored), ...changes };
  const { type } = form;
  refuseErrors({
    name: form.name.trim() ? undefined : 'Informe o nome do exame.',
    type: type ? undefined : 'Selecione o tipo do exame.',
  });
  const now = new Date().toISOString();
  // Saved again, a deleted exam loses its deletion mark.
  const { deletedAt: _deletion, ...kept } = stored ?? {};
  // An amount that nobody changed is taken as the number in the record, without a detour through
  // its formatted text.
  const readAmount = (field: 'baseCost' | 'salePrice') =>
    changes[field] === undefined && stored ? stored[field] : parseMoneyInput(form[field]);
  // What is kept comes after the defaults, so an edited exam retains its createdAt; what was typed
  // comes after both.
  return {
    schemaVersion: EXAM_SCHEMA_VERSION,
    syncStatus: 'pending_create',
    createdAt: now,
    ...kept,
    id,
    name: form.name.trim(),
    code: form.code,
    type: type || 'LABORATORIAL',
    baseCost: readAmount('baseCost'),
    salePrice: readAmount('salePrice'),
    status: form.status,
    notes: form.notes.trim(),
    updatedAt: now,
  };
}
