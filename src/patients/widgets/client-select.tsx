import { useMemo } from 'react';
import { LongSelect, type LongSelectProps } from '@/app/fields/long-select.tsx';
import { firstNonBlankText } from '@/lib/values.ts';
import { type Client, clientDisplayName } from '@/patients/model/client.ts';
import { describeClient } from '@/patients/model/client-contact.ts';
import { offerClients, prepareClientSearch } from '@/patients/model/client-search.ts';

export interface ClientSelectProps
  extends Omit<LongSelectProps, 'text' | 'beside' | 'find' | 'nothingFound'> {
  /** In the order in which they are offered; none until they have been read. The value is a client's id, or empty. */
  clients: readonly Client[] | undefined;
  /** By which the record itself knows the chosen client. */
  chosenName?: string;
}

/** One of the clinic's clients, found by name, city, document or phone. */
export function ClientSelect({ clients, chosenName, ...select }: ClientSelectProps) {
  const find = useMemo(() => {
    const searchable = prepareClientSearch(clients ?? []);
    return (search: string) => offerClients(searchable, search).map(toOffer);
  }, [clients]);
  const chosen = clients?.find(({ id }) => id === select.value);
  // One that was deleted since has a name too, or its animals would seem to have no owner yet.
  const names = [chosenName, chosen && clientDisplayName(chosen), clients && select.value && 'Desconhecido'];
  return (
    <LongSelect
      {...select}
      text={firstNonBlankText(...names)}
      beside={chosen?.city.trim()}
      find={find}
      nothingFound={describeNothing(clients)}
    />
  );
}

function describeNothing(clients: readonly Client[] | undefined): string {
  if (!clients) return 'Carregando clientes…';
  return clients.length > 0
    ? 'Nenhum cliente encontrado.'
    : 'Nenhum cliente cadastrado. Cadastre em Clínico › Clientes.';
}

function toOffer(client: Client) {
  return { value: client.id, name: clientDisplayName(client), detail: describeClient(client) };
}
