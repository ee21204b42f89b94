/*
 * Lays out the clinical record as text fields in SOAP order and marks in the heading which of the
 * four parts have been begun. Each field is bound to the form by its path under `clinicalRecord`.
 * The marks are worked out from the same form on each render, so the section needs no state of its
 * own.
 */
import { TextField } from '@/app/fields/text-field.tsx';
import type { RecordForm } from '@/app/record-form.ts';
import type { EncounterForm } from '@/encounters/workspace/model/encounter-form.ts';
import { listBegunSoapParts } from '@/encounters/workspace/model/workflow-steps.ts';
import { FormGrid, joinClassNames, Section } from '@/ui/index.ts';

/**
 * These letters are compared with those from `listBegunSoapParts`, so both must use the same ones.
 * The status label has its 4 written out and does not follow the length of this list.
 */
const SOAP_PARTS = ['S', 'O', 'A', 'P'];

export function ClinicalNotesSection({ form }: { form: RecordForm<EncounterForm> }) {
  // If this holds S and A, those two letters get the 'is-begun' class and the label reads "2 de 4
  // blocos SOAP iniciados". Complaint and anamnesis are both labelled S, while prognosis and
  // additional notes carry no letter.
  const begun = listBegunSoapParts(form.form);
  return (
    <Section
      title="Dados Clínicos"
      description="SOAP estruturado para prontuário, impressão e reabertura auditável."
      actions={
        <div
          className="encounter-soap"
          role="status"
          aria-label={`${begun.length} de 4 blocos SOAP iniciados`}
        >
          {SOAP_PARTS.map((part) => (
            <span key={part} className={joinClassNames(begun.includes(part) && 'is-begun')}>
              {part}
            </span>
          ))}
        </div>
      }
    >
      <FormGrid>
        <TextField
          {...form.field('clinicalRecord.chiefComplaint')}
          className="c12"
          label="S — Queixa Principal"
          placeholder="Queixa relatada pelo proprietário"
          helper="Ponto de entrada do SOAP; aparece no resumo clínico do documento."
        />
        <TextField
          {...form.field('clinicalRecord.anamnesis')}
          className="c12"
          label="S — Anamnese"
          rows={4}
          placeholder="Histórico clínico, medicamentos em uso, procedimentos anteriores…"
          helper="Registrar contexto, medicamentos em uso e evolução percebida pelo proprietário."
        />
        <TextField
          {...form.field('clinicalRecord.physicalExam')}
          className="c12"
          label="O — Exame Físico"
          rows={3}
          placeholder="Achados do exame físico…"
          helper="Consolida sinais vitais, inspeção, palpação e achados objetivos."
        />
        <TextField
          {...form.field('clinicalRecord.diagnosis')}
          className="c12"
          label="A — Diagnóstico"
          rows={3}
          placeholder="Diagnóstico diferencial e/ou definitivo…"
          helper="Registrar hipótese/diferencial e grau de certeza quando aplicável."
        />
        <TextField
          {...form.field('clinicalRecord.treatmentPlan')}
          className="c12"
          label="P — Plano de Tratamento / Prescrição"
          rows={4}
          placeholder="Medicamentos, dosagens, orientações ao proprietário…"
          helper="Plano utilizado para prescrição, retorno e orientação impressa."
        />
        <TextField
          {...form.field('clinicalRecord.prognosis')}
          className="c6"
          label="Prognóstico"
          placeholder="Favorável, reservado, desfavorável…"
        />
        <TextField
          {...form.field('clinicalRecord.additionalNotes')}
          className="c6"
          label="Observações Adicionais"
        />
      </FormGrid>
    </Section>
  );
}
