/*
 * Turns a service record into the text fields of its dialog and merges edited fields back into a
 * record to be stored. Both directions go through `serviceToForm`, so a partial change is
 * completed from the stored service, or from blanks for a new one.
 */
import { formatMoneyInput, parseFormNumber } from '@/lib/money-input.ts';
import { refuseErrors } from '@/lib/refusal.ts';
import { normalizeServiceCode } from './billable-codes.ts';
import type { ServiceRecord } from './billables.ts';

/** A service as its dialog edits it. */
export interface ServiceForm {
  name: string;
  code: string;
  category: string;
  salePrice: string;
  workflowGrid: ServiceRecord['workflowGrid'];
  notes: string;
}

export const WORKFLOW_GRID_LABELS = {
  default: 'Padrão',
  agendamento: 'Agendamento',
} as const satisfies Record<ServiceRecord['workflowGrid'], string>;

export function serviceToForm(service?: ServiceRecord, code = ''): ServiceForm {
  return {
    name: service?.name ?? '',
    code: normalizeServiceCode(service?.code ?? code),
    category: service?.category ?? '',
    salePrice: formatMoneyInput(service?.salePrice ?? 0),
    workflowGrid: service?.workflowGrid ?? 'default',
    notes: service?.notes ?? '',
  };
}

/** Every save leaves the service active: its dialog has no status. */
export function applyServiceForm(
  stored: ServiceRecord | undefined,
  changes: Partial<ServiceForm>,
  id: string,
): ServiceRecord {
  const form = { ...serviceToForm(stored), ...changes };
  refuseErrors({ name: form.name.trim() ? undefined : 'Nome obrigatório.' });
  const now = new Date().toISOString();
  // Dropping the deletion mark means that saving a deleted service brings it back.
  const { deletedAt: _deletion, ...kept } = stored ?? {};
  // Order matters: the values before `kept` only serve a new service, those after it replace what
  // was stored. A price not among the changes is taken from the record, not read back from its
  // formatted text.
  return {
    schemaVersion: 1,
    syncStatus: 'pending_create',
    createdAt: now,
    ...kept,
    id,
    name: form.name.trim(),
    code: form.code,
    category: form.category.trim(),
    salePrice:
      changes.salePrice === undefined && stored
        ? stored.salePrice
        : Math.max(0, parseFormNumber(form.salePrice, 0)),
    workflowGrid: form.workflowGrid,
    status: 'ATIVO',
    notes: form.notes.trim(),
    updatedAt: now,
  };
}
