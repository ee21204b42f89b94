import { useMemo } from 'react';
import { LongSelect, type LongSelectProps } from '@/app/fields/long-select.tsx';
import { type Client, clientDisplayName, hasClientName } from '@/patients/model/client.ts';

export interface ClientSelectProps extends Omit<LongSelectProps, 'options' | 'unofferedLabel'> {
  /** In the order in which they are offered. The value is a client's id, or empty. */
  clients: readonly Client[];
}

/** One of the clinic's clients. */
export function ClientSelect({ clients, ...select }: ClientSelectProps) {
  const options = useMemo(
    () =>
      clients.filter(hasClientName).map((client) => ({ value: client.id, label: clientDisplayName(client) })),
    [clients],
  );
  // Also stands for a deleted client, whose animals would seem to have no owner yet.
  return <LongSelect {...select} options={options} unofferedLabel="Desconhecido" />;
}
