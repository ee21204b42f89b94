/*
 * Shows a worklist and the record chosen from it side by side, with a switch between editing and
 * viewing. The list sets the selected id, which marks the row and finds the client whose name
 * heads the card. The buttons in the foot bar flip the editing flag, which sets the badge, the
 * look of the detail and whether the fields accept input. Nothing is stored: saving only ends
 * editing, and the search box is held empty by its fixed value and idle handler. The row summaries
 * drop their action, leaving the narrow list without the messaging button.
 */
import { ArrowLeft } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../buttons/button.tsx';
import { CheckboxCard } from '../fields/checkbox-card.tsx';
import { FormSection } from '../fields/form-section.tsx';
import { Input } from '../fields/input.tsx';
import { SearchInput } from '../fields/search-input.tsx';
import { Select } from '../fields/select.tsx';
import { Badge } from '../figures/badge.tsx';
import { FootBar } from '../layout/foot-bar.tsx';
import { Page, PageHeader } from '../layout/page.tsx';
import { ListAndRecord, RecordDetail } from '../layout/record.tsx';
import { SurfaceCard } from '../layout/surface-card.tsx';
import { DataTable } from '../table/data-table.tsx';
import { CLIENT_COLUMNS, SAMPLE_CLIENTS, summarizeClient } from './sample-clients.tsx';

/** An open record beside its worklist. */
export function RecordSample() {
  // Must start as the id of a sample for the record to open filled; '2' is the company, whose
  // document number is also the fixed text of the CNPJ field.
  const [selected, setSelected] = useState('2');
  // One flag drives every control, so exactly one of Editar and Salvar is enabled at a time. It
  // starts true: Salvar works, Editar is disabled and the badge reads Edição. Inputs turn
  // `readOnly` when it is false, while the select and the checkbox card are disabled instead.
  const [isEditing, setIsEditing] = useState(true);
  // Derived on each render rather than stored, so it can't disagree with `selected`. An id without
  // a match gives undefined, which is why the name is read with `?.` below.
  const client = SAMPLE_CLIENTS.find(({ id }) => id === selected);
  return (
    <Page as="div" className="gallery__page">
      <PageHeader
        kicker="CRM · Cadastro"
        title="Clientes"
        description="Ficha dedicada de cliente."
        actions={<Button icon={<ArrowLeft className="icon" />}>Voltar para clientes</Button>}
      />
      <ListAndRecord
        list={
          <>
            <SearchInput value="" onChange={() => {}} placeholder="Nome, documento ou telefone" />
            <DataTable
              label="Clientes ao lado da ficha"
              rows={SAMPLE_CLIENTS}
              rowKey={({ id }) => id}
              columns={CLIENT_COLUMNS}
              summary={(row) => ({ ...summarizeClient(row), action: null })}
              selectedKey={selected}
              onOpen={({ id }) => setSelected(id)}
              empty={null}
            />
          </>
        }
      >
        <RecordDetail
          readOnly={!isEditing}
          title="Ficha do cliente"
          description="Tela dedicada para manutenção."
        >
          <SurfaceCard
            title={client?.name}
            description="Modo de edição ativo. Salve as alterações para persistir o cadastro."
            eyebrow={
              <>
                Workspace
                <Badge tone={isEditing ? 'warning' : 'info'}>{isEditing ? 'Edição' : 'Visualização'}</Badge>
                <Badge tone="success">Ativo</Badge>
              </>
            }
          >
            <FormSection title="Identificação">
              <Select
                className="c3"
                label="Tipo"
                disabled={!isEditing}
                options={[{ value: 'PJ', label: 'Pessoa jurídica' }]}
              />
              <Input
                className="c6"
                label="Nome / Razão social"
                required
                readOnly={!isEditing}
                defaultValue={client?.name}
              />
              <Input className="c3" label="CNPJ" readOnly={!isEditing} defaultValue="18.442.907/0001-63" />
            </FormSection>
            <FormSection title="Contato">
              <Input
                className="c3"
                label="Telefone / WhatsApp"
                readOnly={!isEditing}
                defaultValue="(31) 3581-2204"
              />
              <Input
                className="c5"
                label="E-mail"
                readOnly={!isEditing}
                defaultValue="financeiro@exemplo.com.br"
              />
              <CheckboxCard className="c4" checked disabled={!isEditing} onChange={() => {}}>
                Número com WhatsApp
              </CheckboxCard>
            </FormSection>
          </SurfaceCard>
          <FootBar end={<Button tone="danger">Excluir</Button>}>
            <Button tone="ghost">Voltar</Button>
            <Button disabled={isEditing} onClick={() => setIsEditing(true)}>
              Editar
            </Button>
            <Button tone="primary" disabled={!isEditing} onClick={() => setIsEditing(false)}>
              Salvar
            </Button>
          </FootBar>
        </RecordDetail>
      </ListAndRecord>
    </Page>
  );
}
