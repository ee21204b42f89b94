/*
 * Shows a searchable worklist of 5000 generated clients that gives way to a record screen and
 * comes back. The search text filters the rows, opening a row remembers its id, and going back
 * uses that id to return to the same row. All of this state lives in `LongListSample`, so it
 * outlasts the table, which leaves the tree while the record is open.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../buttons/button.tsx';
import { SearchInput } from '../fields/search-input.tsx';
import { FigureRow } from '../figures/figure-row.tsx';
import { focusScreenFlowAnchor } from '../focus/focus.ts';
import { WorklistTools } from '../layout/containers.tsx';
import { Section } from '../layout/section.tsx';
import { EmptyState } from '../states/messages.tsx';
import { DataTable } from '../table/data-table.tsx';
import {
  CLIENT_COLUMNS,
  clientActions,
  SAMPLE_CLIENTS,
  type SampleClient,
  summarizeClient,
} from './sample-clients.tsx';

/** As many clients as a large clinic has after ten years. */
const CLIENTS = Array.from({ length: 5000 }, (_, place): SampleClient => {
  // Cycles through the samples: with three of them, place 4 gives 4 % 3 = 1, so the second sample
  // is copied with id `c4` and a name ending in 5.
  const [client] = SAMPLE_CLIENTS.slice(place % SAMPLE_CLIENTS.length);
  // An empty sample list makes the remainder NaN, which `slice` takes as 0, so nothing comes out
  // and the module fails while loading.
  if (!client) throw new Error('There are no sample clients.');
  // The id must be unique, as it serves as row key and as the way back to a row.
  return { ...client, id: `c${place}`, name: `${client.name} ${place + 1}` };
});

export function LongListSample() {
  const [search, setSearch] = useState('');
  const [isOpen, setIsOpen] = useState(false);
  // Undefined until a first client is opened; afterwards it is kept, even when the list is showing
  // again.
  const [lastOpened, setLastOpened] = useState<string>();
  // An empty search matches every name. Case is ignored, but accents and spaces count.
  const visible = CLIENTS.filter(({ name }) => name.toLowerCase().includes(search.toLowerCase()));

  function open(client: SampleClient) {
    setLastOpened(client.id);
    setIsOpen(true);
  }

  function goBack() {
    setIsOpen(false);
    // The scope must equal the table's `anchorScope`, and the id must be one that `rowKey` yields.
    focusScreenFlowAnchor(lastOpened, 'clients');
  }

  if (isOpen) {
    return <Section title="Ficha do cliente" actions={<Button onClick={goBack}>Voltar lista</Button>} />;
  }
  return (
    <>
      <WorklistTools>
        <FigureRow
          figures={[
            { id: 'total', label: 'Total', value: CLIENTS.length, description: 'clientes cadastrados' },
            { id: 'listed', label: 'Listados', value: visible.length, description: 'no recorte atual' },
          ]}
        />
        <SearchInput value={search} onChange={setSearch} placeholder="Nome do cliente" />
      </WorklistTools>
      <Section
        title="Fila operacional"
        description="Cinco mil clientes, desenhados conforme a rolagem."
        actions={
          <>
            <span>{visible.length} clientes listados</span>
            <Button size="sm" icon={<Plus className="icon" />}>
              Novo cliente
            </Button>
          </>
        }
      >
        <DataTable
          label="Fila operacional"
          rows={visible}
          rowKey={(client) => client.id}
          columns={CLIENT_COLUMNS}
          summary={summarizeClient}
          actions={(client) => clientActions(client, open)}
          onOpen={open}
          revealKey={lastOpened}
          anchorScope="clients"
          empty={
            <EmptyState
              title="Nenhum cliente encontrado"
              description="Ajuste o termo da busca para localizar um cadastro existente."
            />
          }
        />
      </Section>
    </>
  );
}
