/*
 * Turns the sync status and the counts of open work into the tone and words that the top bar
 * shows. describeSync gathers them from helpers that each test their conditions in order and stop
 * at the first match. Those orders differ on purpose of space and urgency, so the title and the
 * subtitle may speak of different things. describeSyncTrigger then joins a finished headline into
 * one accessible name.
 */
import { pluralize } from '@/lib/formats.ts';
import type { SyncStatus } from '@/sync/model/monitor.ts';
import type { AlertTone } from '@/ui/index.ts';
import type { SyncCounts } from '../frame/sync-counts.ts';

/** The state of sync in the words of the top bar. */
export interface SyncHeadline {
  tone: AlertTone;
  toneLabel: string;
  title: string;
  subtitle: string;
  /** "2 conflitos", or nothing when nothing is open. */
  openWork: string;
  /** All that a phone has room for. */
  brief: string;
}

/**
 * Typed over every AlertTone, so a new tone doesn't compile until it has a label here.
 */
const TONE_LABELS: Readonly<Record<AlertTone, string>> = {
  success: 'Estável',
  warning: 'Atenção',
  danger: 'Crítico',
  info: 'Sincronizando',
};

/**
 * A constant because describeSync compares the title with it to choose the brief text.
 */
const HEALTHY_TITLE = 'Operação saudável';

/**
 * The brief text prefers open work: offline with 3 pending changes gives "3 pendências", offline
 * with nothing open gives "Offline". The healthy title is replaced by the shorter tone label, such
 * as "Estável".
 */
export function describeSync(status: SyncStatus, counts: SyncCounts): SyncHeadline {
  const tone = syncTone(status, counts);
  const toneLabel = TONE_LABELS[tone];
  const title = syncTitle(status, counts);
  const openWork = summarizeSyncCounts(counts);
  return {
    tone,
    toneLabel,
    title,
    subtitle: syncSubtitle(status, counts),
    openWork,
    brief: openWork || (title === HEALTHY_TITLE ? toneLabel : title),
  };
}

/** The accessible name of the control that opens the sync centre. */
export function describeSyncTrigger({ toneLabel, title, subtitle, openWork }: SyncHeadline): string {
  const state = `Status: ${title}. Condição: ${toneLabel}. ${subtitle}`;
  // An empty openWork makes the && expression an empty string, so the summary disappears without
  // leaving its label behind.
  return `Abrir central de sincronização. ${state}${openWork && ` Resumo: ${openWork}.`}`;
}

/**
 * Danger is tested before syncing, so a conflict keeps its tone while a sync runs. Pending changes
 * alone give a warning, and success is left for when no condition holds.
 */
function syncTone(status: SyncStatus, counts: SyncCounts): AlertTone {
  if (status === 'error' || counts.conflicts > 0 || counts.irrecoverableAttachments > 0) return 'danger';
  if (status === 'syncing') return 'info';
  const isWaiting = status === 'offline' || status === 'degraded' || counts.texts > 0;
  return isWaiting || counts.pending > 0 || counts.failedAttachments > 0 ? 'warning' : 'success';
}

/**
 * Conflicts outrank even a running sync: with 1 conflict and 4 pending changes while syncing, the
 * title is "Conflitos operacionais".
 */
function syncTitle(status: SyncStatus, counts: SyncCounts): string {
  if (counts.conflicts > 0) return 'Conflitos operacionais';
  if (status === 'syncing') return 'Sincronizando';
  if (status === 'offline') return 'Offline';
  if (counts.texts > 0) return 'Escolha um texto';
  if (counts.failedAttachments > 0) return 'Anexos em revisão';
  return counts.pending > 0 ? 'Pendências locais' : HEALTHY_TITLE;
}

/**
 * Here offline and syncing come before conflicts, unlike in the title. Offline with 2 conflicts,
 * the title names the conflicts and this line says that sync resumes on reconnecting.
 */
function syncSubtitle(status: SyncStatus, counts: SyncCounts): string {
  const { conflicts, texts, irrecoverableAttachments, failedAttachments, pending } = counts;
  if (status === 'offline') {
    return 'Base local ativa. Sincronização retoma automaticamente ao reconectar.';
  }
  if (status === 'syncing') return 'Sincronização automática em processamento.';
  if (conflicts > 0) return pluralize(conflicts, 'item exige revisão.', 'itens exigem revisão.');
  if (texts > 0) return 'Duas pessoas escreveram no mesmo lugar. Escolha qual texto fica.';
  if (irrecoverableAttachments > 0) {
    return pluralize(irrecoverableAttachments, 'anexo exige reanexo.', 'anexos exigem reanexo.');
  }
  if (failedAttachments > 0) {
    return pluralize(failedAttachments, 'anexo aguarda reenvio.', 'anexos aguardam reenvio.');
  }
  if (pending > 0) return pluralize(pending, 'alteração aguarda envio.', 'alterações aguardam envio.');
  return 'Base local, sincronização e backend sem exceções abertas.';
}

/**
 * Names one kind of work only: 2 conflicts and 5 pending changes give "2 conflitos". Attachments
 * don't count here; they show in the tone and the subtitle.
 */
function summarizeSyncCounts({ conflicts, texts, pending }: SyncCounts): string {
  if (conflicts > 0) return pluralize(conflicts, 'conflito', 'conflitos');
  if (texts > 0) return pluralize(texts, 'texto a escolher', 'textos a escolher');
  return pending > 0 ? pluralize(pending, 'pendência', 'pendências') : '';
}
