/*
 * Holds the clients that the table, record and long-list samples share, along with the ways to
 * draw one: as columns, as a short summary and as row actions. All three work from the same
 * `SampleClient`, and the status badge is shared by the column and the summary. The WhatsApp
 * buttons have no handler; only opening a client calls back to the screen.
 */
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { Button } from '../buttons/button.tsx';
import { IconButton } from '../buttons/icon-button.tsx';
import { Badge } from '../figures/badge.tsx';
import { WhatsAppIcon } from '../icons.tsx';
import type { Column, RowSummary } from '../table/columns.ts';

export interface SampleClient {
  id: string;
  name: string;
  tradeName?: string;
  /**
   * Empty when unknown; the column then has its `missing` text and the summary leaves the part
   * out.
   */
  document: string;
  city: string;
  isActive: boolean;
  balance: number;
}

/**
 * Kept in ascending order of name, since the sorted table sample only reverses this list. Ids are
 * unique, and '2' is selected at first in two samples.
 */
export const SAMPLE_CLIENTS: readonly SampleClient[] = [
  {
    id: '1',
    name: 'Ana Paula Teles',
    document: '312.884.906-11',
    city: 'Itabirito',
    isActive: true,
    balance: 0,
  },
  {
    id: '2',
    name: 'Centro Hípico Vale Verde Ltda',
    tradeName: 'CH Vale Verde',
    document: '18.442.907/0001-63',
    city: 'Nova Lima',
    isActive: true,
    balance: 1275.5,
  },
  {
    id: '3',
    name: 'Cláudia Amaral Nogueira',
    document: '',
    city: 'Ouro Preto',
    isActive: false,
    balance: 11840,
  },
];

function StatusOf({ client }: { client: SampleClient }) {
  return (
    <Badge size="sm" tone={client.isActive ? 'success' : 'neutral'}>
      {client.isActive ? 'Ativo' : 'Inativo'}
    </Badge>
  );
}

export const CLIENT_COLUMNS: readonly Column<SampleClient>[] = [
  {
    id: 'name',
    title: 'Cliente',
    cell: (client) => client.name,
    // Undefined for clients without a trade name.
    detail: (client) => client.tradeName,
    sortable: true,
  },
  {
    id: 'document',
    title: 'Documento',
    kind: 'code',
    cell: (client) => client.document,
    missing: 'Não informado',
  },
  { id: 'city', title: 'Cidade', width: 6.5, cell: (client) => client.city },
  {
    id: 'status',
    title: 'Status',
    kind: 'status',
    width: 6.5,
    cell: (client) => <StatusOf client={client} />,
  },
  { id: 'balance', title: 'Em aberto', kind: 'money', cell: (client) => formatCurrencyBRL(client.balance) },
];

/**
 * Joins only the parts that have text: client '3' has no document, so its detail is just "Ouro
 * Preto", with no dangling separator. An active client gets `false` as status, so only inactive
 * ones carry a badge here.
 */
export function summarizeClient(client: SampleClient): RowSummary {
  return {
    title: client.name,
    detail: [client.city, client.document].filter(Boolean).join(' · '),
    status: !client.isActive && <StatusOf client={client} />,
    action: (
      <IconButton
        icon={<WhatsAppIcon className="icon--20" />}
        label={`Enviar WhatsApp para ${client.name}`}
      />
    ),
  };
}

/**
 * The visible texts repeat on each row, so the labels add the client's name to tell the buttons
 * apart.
 */
export function clientActions(client: SampleClient, open: (client: SampleClient) => void) {
  return (
    <>
      <Button size="sm" icon={<WhatsAppIcon />} aria-label={`Enviar WhatsApp para ${client.name}`}>
        WhatsApp
      </Button>
      <Button size="sm" aria-label={`Abrir ficha de ${client.name}`} onClick={() => open(client)}>
        Abrir
      </Button>
    </>
  );
}
