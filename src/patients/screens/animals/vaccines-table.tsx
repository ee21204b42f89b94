import type { LiveResult } from '@/app/live-query.ts';
import type { VaccineRecord } from '@/clinical/model/vaccine.ts';
import { formatAnimalDate } from '@/patients/model/animal-texts.ts';
import { type Column, DataTable } from '@/ui/index.ts';
import { NoRecords, SHOWN_RECORDS } from './no-records.tsx';

const COLUMNS: readonly Column<VaccineRecord>[] = [
  { id: 'name', title: 'Vacina', cell: ({ vaccineName }) => vaccineName },
  { id: 'applied', title: 'Aplicação', kind: 'date', cell: ({ appliedAt }) => formatAnimalDate(appliedAt) },
  {
    id: 'booster',
    title: 'Próximo reforço',
    kind: 'date',
    width: 8,
    cell: ({ nextBoosterAt }) => nextBoosterAt && formatAnimalDate(nextBoosterAt),
  },
  { id: 'responsible', title: 'Responsável', cell: ({ responsibleName }) => responsibleName },
];

export function VaccinesTable({ vaccines }: { vaccines: LiveResult<VaccineRecord[]> }) {
  return (
    <DataTable
      label="Vacinação"
      rows={vaccines.result?.slice(0, SHOWN_RECORDS) ?? []}
      rowKey={({ id }) => id}
      columns={COLUMNS}
      summary={({ vaccineName, appliedAt, nextBoosterAt }) => ({
        title: vaccineName,
        detail: [formatAnimalDate(appliedAt), nextBoosterAt && `reforço ${formatAnimalDate(nextBoosterAt)}`]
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
