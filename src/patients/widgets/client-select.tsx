import { memo, useDeferredValue } from 'react';
import { type Client, clientDisplayName, hasClientName } from '@/patients/model/client.ts';
import { Select, type SelectProps } from '@/ui/index.ts';

export interface ClientSelectProps extends Omit<SelectProps, 'options' | 'value' | 'onChange'> {
  /** In the order in which they are offered. */
  clients: readonly Client[];
  /** A client's id, or empty. */
  value: string;
  onChange: (clientId: string) => void;
}

const NONE: readonly Client[] = [];

/** One of the clinic's clients. */
export function ClientSelect({ clients, value, onChange, ...select }: ClientSelectProps) {
  // Thousands of options would hold up the form that opens with them.
  const offered = useDeferredValue(clients, NONE);
  const isOffered = value === '' || offered.some(({ id }) => id === value);
  const chosen = clients.find(({ id }) => id === value);
  return (
    <Select {...select} value={value} onChange={({ target }) => onChange(target.value)}>
      {/* Also stands for a deleted client, whose animals would seem to have no owner yet. */}
      {!isOffered && <option value={value}>{chosen ? clientDisplayName(chosen) : 'Desconhecido'}</option>}
      <ClientOptions clients={offered} />
    </Select>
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
