import { formatDateTimeBR, MISSING_VALUE } from '@/lib/formats.ts';
import type { SyncStatus } from '@/sync/model/monitor.ts';
import { syncEntityLabel } from '@/sync/model/quarantine.ts';
import type { AlertTone } from '@/ui/index.ts';

export const SYNC_STATUS_LABELS: Readonly<Record<SyncStatus, string>> = {
  offline: 'Offline',
  pending: 'Pendências locais',
  syncing: 'Sincronizando',
  synced: 'Sincronizado',
  degraded: 'Degradado',
  conflict: 'Conflitos',
  error: 'Erro',
};

export function syncCenterTone(
  status: SyncStatus,
  conflictsAndQuarantine: number,
  failures: number,
): AlertTone {
  if (status === 'error' || conflictsAndQuarantine > 0 || failures > 0) return 'danger';
  if (status === 'syncing') return 'info';
  return status === 'offline' || status === 'degraded' || status === 'pending' ? 'warning' : 'success';
}

/** Servers count revisions; a device names its own by their time. */
export function revisionLabel(revision: string | null | undefined): string {
  return revision?.includes('T') ? formatDateTimeBR(revision) : revision || MISSING_VALUE;
}

/** Kinds of record that were never named in the singular. */
const KIND_LABELS: Readonly<Record<string, string>> = {
  encounterItems: 'Item de atendimento',
  prescriptions: 'Prescrição',
  hospitalizations: 'Internação',
  agendaAppointments: 'Agendamento',
  reproducao: 'Ficha de reprodução',
  products: 'Produto',
  services: 'Serviço',
  exams: 'Exame',
  purchaseOrders: 'Pedido de compra',
  xmlImports: 'Documento de compra',
  suppliers: 'Fornecedor',
  payableTitles: 'Conta a pagar',
  notasFiscais: 'Nota fiscal',
  notasFiscaisItems: 'Item de nota fiscal',
  company: 'Empresa',
  legalAcceptances: 'Aceite dos termos',
};

/** "Atendimento" for "encounters": changes go out under the names of their tables. */
export function kindLabel(entityName: string): string {
  return KIND_LABELS[entityName] ?? syncEntityLabel(entityName.replace(/s$/, ''));
}

/** The engine names the saved record or the signal that set a cycle off: words for its log. */
export function triggerLabel(trigger: string): string {
  return trigger.startsWith('manual') ? 'Manual' : 'Automática';
}
