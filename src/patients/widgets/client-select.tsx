import { useMemo } from 'react';
import { LongSelect, type LongSelectProps } from '@/app/fields/long-select.tsx';
import { groupBy } from '@/lib/group-by.ts';
import { formatDocument } from '@/lib/input-masks.ts';
import { type Client, clientDisplayName, hasClientName } from '@/patients/model/client.ts';

export interface ClientSelectProps extends Omit<LongSelectProps, 'options' | 'unofferedLabel'> {
  /** In the order in which they are offered. The value is a client's id, or empty. */
  clients: readonly Client[];
}

/** One of the clinic's clients. */
export function ClientSelect({ clients, ...select }: ClientSelectProps) {
  const options = useMemo(() => describeClients(clients), [clients]);
  // Also stands for a deleted client, whose animals would seem to have no owner yet.
  return <LongSelect {...select} options={options} unofferedLabel="Desconhecido" />;
}

function describeClients(clients: readonly Client[]) {
  const named = clients.filter(hasClientName);
  return [...groupBy(named, clientDisplayName)].flatMap(([name, namesakes]) =>
    namesakes.map((client) => ({
      value: client.id,
      label: namesakes.length > 1 ? [name, whatTellsApart(client)].filter(Boolean).join(' · ') : name,
    })),
  );
}

function whatTellsApart({ city, document, type }: Client): string {
  return city.trim() || formatDocument(document, type);
}
