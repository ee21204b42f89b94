import { ArrowLeft } from 'lucide-react';
import { useIsPhone } from '@/app/window-width.ts';
import { isAnonymizedClient } from '@/patients/model/anonymized-client.ts';
import { ActionBar, Button, Divider, FootBar, IconButton, Menu, type MenuItem } from '@/ui/index.ts';
import { exportClientData } from './export-client-data.ts';
import type { ClientsScreenState } from './use-clients-state.ts';

export const CLIENT_FORM_ID = 'client-form';

export function ClientDetailActions({ screen }: { screen: ClientsScreenState }) {
  const isPhone = useIsPhone();
  const isViewing = screen.mode === 'view';
  const { harmless, destructive } = listFurtherActions(screen);
  const edit = (
    <Button disabled={!isViewing} onClick={screen.startEdit}>
      Editar
    </Button>
  );
  const save = (
    <Button tone="primary" type="submit" form={CLIENT_FORM_ID} disabled={isViewing} loading={screen.saving}>
      Salvar
    </Button>
  );
  const cancel = (
    <Button disabled={isViewing} onClick={screen.handleCancel}>
      Cancelar
    </Button>
  );

  if (isPhone) {
    return (
      <FootBar>
        <IconButton
          icon={<ArrowLeft className="icon icon--20" />}
          label="Voltar"
          onClick={screen.handleBackToList}
        />
        {isViewing ? (
          edit
        ) : (
          <>
            {cancel}
            {save}
          </>
        )}
        {screen.selectedClient && <Menu label="Mais ações" items={[...harmless, ...destructive]} />}
      </FootBar>
    );
  }
  return (
    <FootBar
      end={
        <ActionBar>
          {isViewing && <Divider />}
          {destructive.map(toButton)}
        </ActionBar>
      }
    >
      <Button tone="ghost" icon={<ArrowLeft className="icon" />} onClick={screen.handleBackToList}>
        Voltar
      </Button>
      {edit}
      {save}
      {cancel}
      {harmless.map(toButton)}
    </FootBar>
  );
}

function listFurtherActions(screen: ClientsScreenState) {
  const { selectedClient } = screen;
  const viewed = screen.mode === 'view' ? selectedClient : null;
  const harmless: MenuItem[] = [];
  const destructive: MenuItem[] = [];
  if (viewed) {
    if (screen.clients.length > 1) {
      harmless.push({ label: 'Unificar', onSelect: () => screen.openMerge(viewed) });
    }
    harmless.push({ label: 'Exportar dados (LGPD)', onSelect: () => exportClientData(viewed.id) });
    if (!isAnonymizedClient(viewed)) {
      destructive.push({
        label: 'Anonimizar (LGPD)',
        tone: 'danger',
        onSelect: () => screen.handleAnonymize(viewed),
      });
    }
  }
  destructive.push({
    label: 'Excluir',
    tone: 'danger',
    disabled: !selectedClient,
    onSelect: () => selectedClient && screen.handleDelete(selectedClient),
  });
  return { harmless, destructive };
}

function toButton({ label, tone, disabled, onSelect }: MenuItem) {
  return (
    <Button key={label} tone={tone} disabled={disabled} onClick={() => onSelect()}>
      {label}
    </Button>
  );
}
