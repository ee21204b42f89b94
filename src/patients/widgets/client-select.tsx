import { memo, useDeferredValue } from 'react';
import { OptionSelect, type OptionSelectProps } from '@/app/fields/option-select.tsx';
import { type Client, clientDisplayName, hasClientName } from '@/patients/model/client.ts';

export interface ClientSelectProps extends Omit<OptionSelectProps, 'options'> {
  /** In the order in which they are offered. The value is a client's id, or empty. */
  clients: readonly Client[];
}

const NONE: readonly Client[] = [];

/** One of the clinic's clients. */
export function ClientSelect({ clients, value, ...select }: ClientSelectProps) {
  // Thousands of options would hold up the form that opens with them.
  const offered = useDeferredValue(clients, NONE);
  const isOffered = value === '' || offered.some(({ id }) => id === value);
  const chosen = clients.find(({ id }) => id === value);
  return (
    <OptionSelect {...select} value={value}>
      {/* Also stands for a deleted client, whose animals would seem to have no owner yet. */}
      {!isOffered && <option value={value}>{chosen ? clientDisplayName(chosen) : 'Desconhecido'}</option>}
      <ClientOptions clients={offered} />
    </OptionSelect>
  );
}

/** Not drawn anew at each letter typed beside them. */
const ClientOptions = memo(function ClientOptions({ clients }: { clients: readonly Client[] }) {
  return clients.filter(hasClientName).map((client) => (
    <option key={client.id} value={client.id}>
      {clientDisplayName(client)}
    </option>
  ));
});
