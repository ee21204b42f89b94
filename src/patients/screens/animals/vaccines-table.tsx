/*
 * Shows the first vaccine records it is given, up to SHOWN_RECORDS, in a DataTable. It subscribes
 * to nothing itself: the caller passes the live result in, and the order of that result decides
 * which rows survive the cut.
 */
import type { LiveResult } from '@/app/live-query.ts';
import type { VaccineRecord } from '@/clinical/model/vaccine-record.ts';
import { formatDateBR } from '@/lib/formats.ts';
import { type Column, DataTable } from '@/ui/index.ts';
import { NoRecords, SHOWN_RECORDS } from './no-records.tsx';

const COLUMNS: readonly Column<VaccineRecord>[] = [
  { id: 'name', title: 'Vacina', cell: ({ vaccineName }) => vaccineName },
  { id: 'applied', title: 'Aplicação', kind: 'date', cell: ({ appliedAt }) => formatDateBR(appliedAt) },
  {
    id: 'booster',
    title: 'Próximo reforço',
    kind: 'date',
    width: 8,
    // Without a next booster the cell yields the missing value itself, so no absent date reaches
    // formatDateBR.
    cell: ({ nextBoosterAt }) => nextBoosterAt && formatDateBR(nextBoosterAt),
  },
  { id: 'responsible', title: 'Responsável', cell: ({ responsibleName }) => responsibleName },
];

/**
 * No loading texts are given, so the place of the rows stays blank during the reading. In the
 * summary, a vaccine without a booster shows its date alone, with no separator after it.
 */
export function VaccinesTable({ vaccines }: { vaccines: LiveResult<VaccineRecord[]> }) {
  return (
    <DataTable
      label="Vacinação"
      rows={vaccines.result?.slice(0, SHOWN_RECORDS) ?? []}
      rowKey={({ id }) => id}
      columns={COLUMNS}
      summary={({ vaccineName, appliedAt, nextBoosterAt }) => ({
        title: vaccineName,
        detail: [formatDateBR(appliedAt), nextBoosterAt && `reforço ${formatDateBR(nextBoosterAt)}`]
          .filter(Boolean)
          .join(' · '),
      })}
      empty={
        <NoRecords
          reading={vaccines}
          none={{
            title: 'Sem vacinas registradas',
            description: 'Os registros aplicados aparecerão aqui para consulta rápida.',
          }}
          failed={{
            title: 'Não foi possível ler as vacinas',
            description: 'Feche e abra o prontuário para tentar de novo.',
          }}
        />
      }
    />
  );
}
