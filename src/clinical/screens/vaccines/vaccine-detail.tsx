/*
 * Shows one vaccination in full, with the actions that can be taken on it, or a hint when none is
 * selected. The record comes in with its booster status already worked out, and the buttons hand
 * that same record back to the screen state, which prints, edits or asks before removing.
 */
import { StaticFields } from '@/app/fields/static-fields.tsx';
import { showDate, showDateTime } from '@/clinical/model/shown-dates.ts';
import type { VaccineWithBooster } from '@/clinical/model/vaccination-document.ts';
import { vaccineBoosterState } from '@/clinical/model/vaccine-list.ts';
import { MISSING_VALUE } from '@/lib/formats.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { TextChoice } from '@/sync/widgets/sync-centre/text-choice.tsx';
import { ActionBar, Badge, Button, EmptyState, SurfaceCard } from '@/ui/index.ts';
import { useEncounterNumber, type VaccinesState } from './use-vaccines-state.ts';

export function NoVaccineSelected() {
  return (
    <EmptyState
      title="Selecione um registro"
      description="Escolha uma vacina na lista para consultar detalhes, imprimir certificado ou editar o lançamento."
    />
  );
}

/**
 * A dose of null becomes an empty text and so shows as missing, while a dose of 0 is still written
 * with its unit. Empty notes get a sentence of their own instead of the missing mark.
 */
export function VaccineDetail({ screen, record }: { screen: VaccinesState; record: VaccineWithBooster }) {
  // Tone and label of the badge come from this one result, so colour and words cannot disagree.
  const booster = vaccineBoosterState(record);
  // Shows the id until the visit is read, then its number.
  const encounterNumber = useEncounterNumber(record.encounterId);
  return (
    <SurfaceCard
      eyebrow="Workspace clínico"
      title={record.vaccineName}
      description="Detalhe operacional do registro vacinal selecionado."
      footer={
        <ActionBar>
          <Button onClick={() => screen.printBooklet(record)}>Carteira do animal</Button>
          <Button onClick={() => screen.printCertificate(record)}>Certificado</Button>
          <Button onClick={() => screen.openEdit(record)}>Editar registro</Button>
          <Button tone="danger" onClick={() => screen.askRemoval(record)}>
            Remover
          </Button>
        </ActionBar>
      }
    >
      <TextChoice kind="vaccineRecords" id={record.id} />
      <StaticFields
        inRows
        missing={MISSING_VALUE}
        fields={[
          ['Animal', record.animalName],
          ['Aplicação', showDateTime(record.appliedAt)],
          ['Próximo reforço', showDate(record.nextBoosterAt)],
          [
            'Status',
            <Badge key="status" tone={booster.tone}>
              {booster.label}
            </Badge>,
          ],
          ['Via', record.route],
          ['Dose', record.doseMl === null ? '' : `${formatNumberInput(record.doseMl)} mL`],
          ['Fabricante', record.manufacturer],
          ['Lote', record.batchNumber],
          ['Atendimento', encounterNumber],
          ['Responsável', record.responsibleName],
          ['Observações', record.notes || 'Nenhuma observação registrada.'],
        ]}
      />
    </SurfaceCard>
  );
}
