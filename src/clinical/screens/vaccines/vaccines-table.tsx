/*
 * Shows the filtered vaccine records as rows and sends what the user does with them back to the
 * screen state, which owns the rows, the selection and the actions. The columns describe the full
 * table, while summary gives a shorter form of the same record. Both draw the booster status
 * through BoosterMark, so label and tone agree.
 */
import { Printer } from 'lucide-react';
import { useIsPhone } from '@/app/window-width.ts';
import { showDate } from '@/clinical/model/shown-dates.ts';
import type { VaccineWithBooster } from '@/clinical/model/vaccination-document.ts';
import { vaccineBoosterState } from '@/clinical/model/vaccine-list.ts';
import { MISSING_VALUE } from '@/lib/formats.ts';
import { Button, type Column, DataTable, EmptyState, IconButton, StatusMark } from '@/ui/index.ts';
import type { VaccinesState } from './use-vaccines-state.ts';

/**
 * Kept outside the component because nothing here depends on its props; the array stays the same
 * one from render to render.
 */
const COLUMNS: readonly Column<VaccineWithBooster>[] = [
  {
    id: 'vaccine',
    title: 'Vacina',
    cell: ({ vaccineName }) => vaccineName,
    // The batch part is never empty, so the filter can only drop the manufacturer. Without a
    // manufacturer, batch L12 reads "Lote: L12", with no separator before it.
    detail: ({ manufacturer, batchNumber }) =>
      [manufacturer, `Lote: ${batchNumber || MISSING_VALUE}`].filter(Boolean).join(' · '),
  },
  { id: 'animal', title: 'Animal', width: 8, cell: ({ animalName }) => animalName, missing: MISSING_VALUE },
  { id: 'applied', title: 'Aplicação', kind: 'date', cell: ({ appliedAt }) => showDate(appliedAt) },
  {
    id: 'booster',
    title: 'Próximo reforço',
    kind: 'date',
    width: 8,
    spare: true,
    cell: ({ nextBoosterAt }) => showDate(nextBoosterAt),
  },
  { id: 'status', title: 'Status', kind: 'status', width: 9, cell: (record) => <BoosterMark {...record} /> },
];

/**
 * On a phone no row is marked as selected. The summary shows a status only for a booster that is
 * overdue or due soon, whereas the status column shows one for each record.
 */
export function VaccinesTable({ screen }: { screen: VaccinesState }) {
  const isPhone = useIsPhone();
  return (
    <DataTable
      label="Registros vacinais"
      rows={screen.filtered}
      rowKey={({ id }) => id}
      columns={COLUMNS}
      selectedKey={isPhone ? null : screen.selected?.id}
      onOpen={screen.select}
      loading={screen.loading && { rows: 6 }}
      summary={(record) => ({
        title: record.vaccineName,
        detail: [record.animalName, showDate(record.appliedAt)].filter(Boolean).join(' · '),
        status: (record.isBoosterOverdue || record.isBoosterDueSoon) && <BoosterMark {...record} />,
      })}
      actionsTitle="Ações"
      actionsWidth={9.5}
      actions={(record) => {
        // The visible button texts repeat on each row, so the spoken labels add the record, as in
        // "Editar Antirrábica de Lua".
        const name = `${record.vaccineName} de ${record.animalName}`;
        return (
          <>
            <IconButton
              icon={<Printer className="icon" />}
              label={`Imprimir certificado: ${name}`}
              title="Imprimir"
              onClick={() => screen.printCertificate(record)}
            />
            <Button
              size="sm"
              tone="ghost"
              aria-label={`Editar ${name}`}
              onClick={() => screen.openEdit(record)}
            >
              Editar
            </Button>
            <Button size="sm" tone="ghost" aria-label={`Ver ${name}`} onClick={() => screen.select(record)}>
              Ver
            </Button>
          </>
        );
      }}
      empty={
        <EmptyState
          title="Nenhum registro vacinal encontrado"
          description="Ajuste os filtros ou registre a primeira vacina para iniciar o histórico clínico."
          actions={<Button onClick={screen.openCreate}>Registrar vacina</Button>}
        />
      }
    />
  );
}

/**
 * Takes the record's own fields as its props, which is why callers spread the record.
 */
function BoosterMark(record: VaccineWithBooster) {
  const { label, tone } = vaccineBoosterState(record);
  return <StatusMark tone={tone}>{label}</StatusMark>;
}
