/*
 * Builds the two menus of a client record for RecordActions. Merging, exporting and anonymizing
 * are offered only in view mode, while deletion is listed in each mode but disabled until there is
 * a record.
 */
import { RecordActions } from '@/app/record-actions.tsx';
import { isAnonymizedClient } from '@/patients/model/anonymized-client.ts';
import type { MenuItem } from '@/ui/index.ts';
import { exportClientData } from './export-client-data.ts';
import type { ClientsScreenState } from './use-clients-state.ts';

/**
 * ClientRecord puts the same id on its form element, which lets controls outside that element
 * refer to it.
 */
export const CLIENT_FORM_ID = 'client-form';

export function ClientDetailActions({ screen }: { screen: ClientsScreenState }) {
  const { open } = screen;
  const viewed = open.mode === 'view' ? open.record : undefined;
  // Merging takes two clients, so with a single one on the screen the item is left out.
  const harmless: MenuItem[] = viewed
    ? [
        ...(screen.clients.length > 1
          ? [{ label: 'Unificar', onSelect: () => screen.openMerge(viewed) }]
          : []),
        { label: 'Exportar dados (LGPD)', onSelect: () => exportClientData(viewed.id) },
      ]
    : [];
  const anonymize = { label: 'Anonimizar (LGPD)', tone: 'danger' } as const;
  const destructive: MenuItem[] = [
    ...(viewed && !isAnonymizedClient(viewed)
      ? [{ ...anonymize, onSelect: () => screen.handleAnonymize(viewed) }]
      : []),
    {
      label: 'Excluir',
      tone: 'danger',
      disabled: !open.record,
      onSelect: () => open.record && screen.handleDelete(open.record),
    },
  ];
  return (
    <RecordActions record={open} formId={CLIENT_FORM_ID} harmless={harmless} destructive={destructive} />
  );
}
