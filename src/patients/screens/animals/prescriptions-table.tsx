/*
 * Shows the newest prescriptions of one animal in a DataTable, fed by a live query. The rows are
 * cut to SHOWN_RECORDS, and a NoRecords built from the same query explains a table without rows.
 * The column of medicines and the summary both go through listDrugs, so they name the drugs alike.
 */
import { PRESCRIPTION_KIND_TITLES, type Prescription } from '@/encounters/domain/model/prescription.ts';
import { formatDateBR } from '@/lib/formats.ts';
import { type Column, DataTable } from '@/ui/index.ts';
import { NoRecords, SHOWN_RECORDS } from './no-records.tsx';
import { usePrescriptions } from './use-animal-records.ts';

/**
 * Built once outside the component, so the array keeps its identity between renders. listDrugs can
 * be used before its place in the text because function declarations are hoisted.
 */
const COLUMNS: readonly Column<Prescription>[] = [
  { id: 'number', title: 'Número', kind: 'code', cell: ({ prescriptionNumber }) => prescriptionNumber },
  { id: 'issued', title: 'Emissão', kind: 'date', cell: ({ issuedAt }) => formatDateBR(issuedAt) },
  { id: 'kind', title: 'Tipo', width: 9, cell: ({ kind }) => PRESCRIPTION_KIND_TITLES[kind] },
  { id: 'drugs', title: 'Medicamentos', width: 12, cell: listDrugs },
  { id: 'author', title: 'Prescritor', width: 9, cell: ({ veterinarianName }) => veterinarianName },
];

export function PrescriptionsTable({ animalId }: { animalId: string }) {
  // An undefined result becomes an empty array below, so the reason for having no rows must travel
  // separately, through `empty`.
  const prescriptions = usePrescriptions(animalId);
  return (
    <DataTable
      label="Receituário"
      rows={prescriptions.result?.slice(0, SHOWN_RECORDS) ?? []}
      rowKey={({ id }) => id}
      columns={COLUMNS}
      summary={(prescription) => ({
        title: prescription.prescriptionNumber,
        detail: [formatDateBR(prescription.issuedAt), listDrugs(prescription)].filter(Boolean).join(' · '),
      })}
      empty={
        <NoRecords
          reading={prescriptions}
          none={{
            title: 'Sem receitas emitidas',
            description: 'As receitas emitidas nos atendimentos deste animal aparecerão aqui.',
          }}
          failed={{
            title: 'Não foi possível ler as receitas',
            description:
              "Sem isto, a lista vazia significaria 'nenhuma receita' — e não é o caso. Feche e abra o prontuário para tentar de novo.",
          }}
          loading={{
            title: 'Carregando receitas…',
            description: 'Buscando o histórico de prescrição deste animal.',
          }}
        />
      }
    />
  );
}

/**
 * Items A and B give "A · B". No items give an empty string, which filter(Boolean) in the summary
 * drops, so no separator is left hanging after the date.
 */
function listDrugs({ items }: Prescription): string {
  return items.map(({ drugName }) => drugName).join(' · ');
}
