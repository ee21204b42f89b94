/*
 * Condenses the purchase history and the invoice being worked on into a row of four figures. Three
 * of them come from `computePurchaseEntryMetrics`; the fourth, the count of parked outbox entries,
 * comes from a live query of its own. Tones turn from success to warning or danger as soon as a
 * count is above zero.
 */
import { useMemo } from 'react';
import { useLiveQuery } from '@/app/live-query.ts';
import { outboxRepository } from '@/container/index.ts';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import {
  computePurchaseEntryMetrics,
  type PurchaseHistoryEntry,
  toHistoryEntry,
} from '@/purchasing/model/entry-history.ts';
import { FigureRow } from '@/ui/index.ts';

/**
 * One shared array: a literal `[]` as the default would be a new value at each render and make the
 * `useMemo` below compute again.
 */
const NONE: readonly PurchaseHistoryEntry[] = [];
/**
 * Defined outside the component so that the query function stays the same one between renders.
 */
const countParked = () => outboxRepository.countByStatus('parked');

interface EntryMetricsProps {
  history: readonly PurchaseHistoryEntry[] | undefined;
  document: PurchaseDocument | null;
}

export function EntryMetrics({ history = NONE, document }: EntryMetricsProps) {
  // Shows 0, in the success tone, until the query has a result.
  const { result: parkedCount = 0 } = useLiveQuery(countParked);
  // With no open invoice, `null` is passed on instead of an entry.
  const figures = useMemo(
    () => computePurchaseEntryMetrics(history, document && toHistoryEntry(document)),
    [history, document],
  );
  return (
    <FigureRow
      figures={[
        {
          id: 'documents',
          label: 'Documentos',
          value: figures.totalDocuments,
          description: `${figures.finalizedDocuments} finalizados`,
          tone: 'info',
        },
        {
          id: 'pending',
          label: 'Pendências',
          value: figures.lotOrExpiryPending,
          description: `${figures.awaitingInspection} aguardando inspeção`,
          tone: figures.lotOrExpiryPending > 0 ? 'warning' : 'success',
        },
        {
          id: 'exceptions',
          label: 'Exceções',
          value: figures.blockedDuplicates,
          description: `${figures.matchingDivergences} divergências com pedido`,
          tone: figures.blockedDuplicates > 0 ? 'danger' : 'success',
        },
        {
          id: 'parked',
          label: 'Aguardando ordem',
          value: parkedCount,
          description: 'lançamentos aguardando a sequência correta',
          tone: parkedCount > 0 ? 'warning' : 'success',
        },
      ]}
    />
  );
}
