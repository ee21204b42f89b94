/*
 * Shows one client on a page of its own, with the list of clients beside it. The mode picks the
 * texts and makes the detail read-only, while the record, the form and the save handler come from
 * screen.open. ClientCard holds the form element, and the actions stand outside it, tied to it by
 * CLIENT_FORM_ID. Nothing is stored here: what the user does goes back to the shared screen state.
 */
import { Plus } from 'lucide-react';
import { RecordPage } from '@/app/record-page.tsx';
import { CLIENT_STATUS_LABELS } from '@/patients/model/client.ts';
import { TextChoice } from '@/sync/widgets/sync-centre/text-choice.tsx';
import { Badge, Button, RecordDetail, type StatusTone, SurfaceCard } from '@/ui/index.ts';
import { CLIENT_FORM_ID, ClientDetailActions } from './client-detail-actions.tsx';
import { ClientFormSections } from './client-form-sections.tsx';
import { ClientsTable } from './clients-table.tsx';
import { ClientSearch, countListed } from './clients-worklist.tsx';
import type { ClientsScreenState } from './use-clients-state.ts';

interface RecordTexts {
  eyebrow: string;
  mode: string;
  /**
   * Colours the badge of the mode only; the badge next to it takes its tone from the client's
   * status.
   */
  tone: StatusTone;
  /** Stands for a client without a name. */
  title: string;
  description: string;
}

/**
 * These keys also type the `mode` prop below, so a mode without texts cannot be passed.
 */
const TEXTS: Record<'create' | 'view' | 'edit', RecordTexts> = {
  create: {
    eyebrow: 'Novo cadastro',
    mode: 'Cadastro',
    tone: 'warning',
    title: 'Novo cliente',
    description: 'Preencha o cadastro base para liberar uso em agenda, animais e atendimentos.',
  },
  view: {
    eyebrow: 'Workspace',
    mode: 'Visualização',
    tone: 'info',
    title: 'Cliente selecionado',
    description: 'Visualização protegida. Use “Editar” para alterar o cadastro.',
  },
  edit: {
    eyebrow: 'Workspace',
    mode: 'Edição',
    tone: 'warning',
    title: 'Editar cliente',
    description: 'Modo de edição ativo. Salve as alterações para persistir o cadastro.',
  },
};

interface ClientRecordProps {
  screen: ClientsScreenState;
  mode: keyof typeof TEXTS;
}

export function ClientRecord({ screen, mode }: ClientRecordProps) {
  const { open } = screen;
  // The key mounts the detail afresh when another client opens, so local state of the fields is
  // not carried over. Going from view to edit keeps the id and therefore the mounted fields; a
  // client not yet saved uses 'new'.
  return (
    <RecordPage
      kicker="CRM · Cadastro"
      title="Clientes"
      description="Ficha dedicada de cliente para visualização, edição e manutenção cadastral."
      onBack={open.back}
      list={<OtherClients screen={screen} />}
    >
      <RecordDetail
        key={open.record?.id ?? 'new'}
        readOnly={mode === 'view'}
        title="Ficha do cliente"
        description="Tela dedicada para manutenção do cadastro sem competir com a worklist."
      >
        <TextChoice kind="clients" id={open.record?.id} />
        <ClientCard screen={screen} mode={mode} />
        <ClientDetailActions screen={screen} />
      </RecordDetail>
    </RecordPage>
  );
}

/**
 * noValidate switches off the browser's own checks, so a submit reaches `save` even with a
 * required field empty, and the messages come from the form's errors.
 */
function ClientCard({ screen, mode }: ClientRecordProps) {
  const { form, record, save } = screen.open;
  // Read from the form, not from the record, so the badge follows a status that is picked but not
  // yet saved. The title does the opposite and keeps the name of the record.
  const { status } = form.form;
  // Its title steps in when there is no record and when the name is blank: a name of two spaces
  // trims to an empty string.
  const texts = TEXTS[mode];

  return (
    <SurfaceCard
      title={record?.name.trim() || texts.title}
      description={texts.description}
      eyebrow={
        <>
          {texts.eyebrow}
          <Badge tone={texts.tone}>{texts.mode}</Badge>
          <Badge tone={status === 'ativo' ? 'success' : 'neutral'}>{CLIENT_STATUS_LABELS[status]}</Badge>
        </>
      }
    >
      <form id={CLIENT_FORM_ID} noValidate autoComplete="off" onSubmit={save}>
        <ClientFormSections form={form} lookup={screen.addressLookup} isNew={mode === 'create'} />
      </form>
    </SurfaceCard>
  );
}

/** The worklist beside the record. */
function OtherClients({ screen }: { screen: ClientsScreenState }) {
  // The search, the count and the table get the same screen object, so they describe one list. The
  // button calls the same `open` that holds the current record.
  return (
    <>
      <ClientSearch screen={screen} />
      <div className="erp-rail__head">
        <span>{countListed(screen)}</span>
        <Button size="sm" icon={<Plus className="icon" />} onClick={screen.open.create}>
          Novo cliente
        </Button>
      </div>
      <ClientsTable screen={screen} isBesideRecord />
    </>
  );
}
