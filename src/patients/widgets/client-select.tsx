import { memo } from 'react';
import { type Client, clientDisplayName, hasClientName } from '@/patients/model/client.ts';
import { Select, type SelectProps } from '@/ui/index.ts';

export interface ClientSelectProps extends Omit<SelectProps, 'options' | 'value' | 'onChange'> {
  /** In the order in which they are offered. */
  clients: readonly Client[];
  /** A client's id, or empty. */
  value: string;
  onChange: (clientId: string) => void;
}

/** One of the clinic's clients. */
export function ClientSelect({ clients, value, onChange, ...select }: ClientSelectProps) {
  const isGone = value !== '' && !clients.some(({ id }) => id === value);
  return (
    <Select {...select} value={value} onChange={({ target }) => onChange(target.value)}>
      {/* Without it, the owner of a deleted client's animal would seem not to be chosen yet. */}
      {isGone && <option value={value}>Desconhecido</option>}
      <ClientOptions clients={clients} />
    </Select>
  );
}

/** Thousands: they must not be drawn anew at each letter typed beside them. */
const ClientOptions = memo(function ClientOptions({ clients }: { clients: readonly Client[] }) {
  return clients.filter(hasClientName).map((client) => (
    <option key={client.id} value={client.id}>
      {clientDisplayName(client)}
    </option>
  ));
});
