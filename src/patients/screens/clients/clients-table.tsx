/*
 * Renders the clients that the search has left as a table, together with their actions and
 * whatever stands in for the rows when there are none. The columns are fixed at module level, and
 * their cells trim stored text so that blanks count as absent. Opening, selecting and revealing a
 * row all go through the open record in the shared screen state.
 */
import { Plus, Search } from 'lucide-react';
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { useAppField } from '@/app/app-state.tsx';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { WhatsAppButton } from '@/app/whatsapp-button.tsx';
import { formatDocument, formatPhone } from '@/lib/input-masks.ts';
import { CLIENT_STATUS_LABELS, type Client, clientDisplayName } from '@/patients/model/client.ts';
import { clientWhatsAppLink } from '@/patients/model/client-contact.ts';
import { Badge, Button, type Column, DataTable, EmptyState } from '@/ui/index.ts';
import type { ClientsScreenState } from './use-clients-state.ts';

const COLUMNS: readonly Column<Client>[] = [
  {
    id: 'name',
    title: 'Cliente',
    width: 14,
    // A name made of blanks trims to an empty string, which is falsy, so the row still gets a
    // label.
    cell: ({ name }) => name.trim() || 'Sem nome',
    detail: ({ tradeName }) => tradeName.trim(),
  },
  {
    id: 'document',
    title: 'Documento',
    kind: 'code',
    cell: ({ document, type }) => formatDocument(document, type),
    missing: 'Não informado',
  },
  { id: 'contact', title: 'Contato', width: 9.5, cell: contactOf, missing: 'Não informado' },
  { id: 'city', title: 'Cidade', width: 8.5, cell: ({ city }) => city.trim(), missing: 'Não informada' },
  {
    id: 'status',
    title: 'Status',
    kind: 'status',
    width: 6.5,
    cell: (client) => <ClientStatusBadge {...client} />,
  },
];

interface ClientsTableProps {
  screen: ClientsScreenState;
  /** Beside an open record there is room for names only. */
  isBesideRecord?: boolean;
}

/**
 * The company profile is read once here because the row callbacks below are plain functions and
 * may not call hooks. In the summary an active client gets no badge, so only an unusual status
 * stands out, and an empty city or contact is filtered out before joining: a city without any
 * contact shows no stray separator.
 */
export function ClientsTable({ screen, isBesideRecord = false }: ClientsTableProps) {
  const companyProfile = useAppField('companyProfile');
  return (
    <DataTable
      label="Clientes"
      rows={screen.visibleClients}
      rowKey={({ id }) => id}
      columns={COLUMNS}
      summary={(client) => ({
        title: clientDisplayName(client),
        detail: [client.city.trim(), contactOf(client)].filter(Boolean).join(' · '),
        status: client.status !== 'ativo' && <ClientStatusBadge {...client} />,
        action: !isBesideRecord && <WhatsAppButton {...whatsAppOf(client, companyProfile)} isIcon />,
      })}
      actions={(client) => (
        <>
          <WhatsAppButton {...whatsAppOf(client, companyProfile)} />
          <Button
            size="sm"
            aria-label={`Abrir ficha de ${client.name.trim() || 'cliente sem nome'}`}
            onClick={() => screen.open.view(client)}
          >
            Abrir
          </Button>
        </>
      )}
      actionsWidth={13}
      onOpen={screen.open.view}
      selectedKey={screen.open.record?.id}
      revealKey={screen.open.lastId}
      anchorScope={screen.open.name}
      loading={
        screen.loading && {
          title: 'Carregando clientes',
          description: 'Os cadastros e indicadores comerciais estão sendo preparados.',
        }
      }
      empty={<NoClients screen={screen} />}
    />
  );
}

/**
 * The result is spread as props, so its keys must match those of the button. The label has its own
 * fallback for a blank name.
 */
function whatsAppOf(client: Client, companyProfile: CompanyProfile) {
  return {
    link: clientWhatsAppLink(client, companyProfile),
    label: `Enviar WhatsApp para ${client.name.trim() || 'cliente'}`,
  };
}

function ClientStatusBadge({ status }: Pick<Client, 'status'>) {
  return (
    <Badge size="sm" tone={status === 'ativo' ? 'success' : 'neutral'}>
      {CLIENT_STATUS_LABELS[status]}
    </Badge>
  );
}

/**
 * The order of the checks matters. A failed reading can also leave the total at zero, and would
 * then invite the user to create a first client. With 40 clients stored and none visible, the
 * search is the reason; only a total of 0 offers the creation button.
 */
function NoClients({ screen }: { screen: ClientsScreenState }) {
  if (screen.hasFailed) return <ReadingFailure records="os clientes" onRetry={screen.reload} />;
  if (screen.metrics.total > 0) {
    return (
      <EmptyState
        icon={<Search className="icon" />}
        title="Nenhum cliente encontrado"
        description="Ajuste o termo da busca para localizar um cadastro existente."
      />
    );
  }
  return (
    <EmptyState
      title="Nenhum cliente cadastrado"
      description="Comece criando o primeiro cadastro para alimentar atendimentos, agenda e faturamento."
      actions={
        <Button icon={<Plus className="icon" />} onClick={screen.open.create}>
          Novo cliente
        </Button>
      }
    />
  );
}

/**
 * The phone wins; the e-mail is used only when the formatted phone is empty. With neither, the
 * result is an empty string.
 */
function contactOf({ phone, email }: Client): string {
  return formatPhone(phone) || email.trim();
}
