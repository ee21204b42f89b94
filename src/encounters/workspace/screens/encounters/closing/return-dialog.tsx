/*
 * Asks in two steps for the next appointment and stores it in the agenda. One record form, begun
 * from the proposal, serves both steps, so what was typed in the first is still there after a
 * change of step. A successful save shows a toast and calls onClose; a refused one leaves the
 * dialog open with its entries.
 */
import { useState } from 'react';
import { TextField } from '@/app/fields/text-field.tsx';
import { TimeField } from '@/app/fields/time-field.tsx';
import { useRecordForm } from '@/app/record-form.ts';
import { type FormStep, StepDialog } from '@/app/step-dialog.tsx';
import type { AppointmentForm } from '@/clinical/model/agenda.ts';
import { encounterWorkspace } from '@/container/encounter-workspace.ts';
import type { ReturnProposal } from '@/encounters/workspace/model/return-form.ts';
import { DateField, FormGrid, showToast } from '@/ui/index.ts';

type Step = 'agenda' | 'details';

/**
 * Ties the fields to their step. clientId belongs to the first one although it has no input there:
 * the client comes with the proposal's form.
 */
const STEPS: readonly FormStep<Step, keyof AppointmentForm>[] = [
  { value: 'agenda', label: '1. Agenda', fields: ['startDate', 'startTime', 'clientId'] },
  { value: 'details', label: '2. Detalhes' },
];

interface ReturnDialogProps {
  /**
   * Gives the form its first values, and an id in that form marks a return that is already in the
   * agenda.
   */
  proposal: ReturnProposal;
  /**
   * Called after a successful save as well as when the dialog is given up.
   */
  onClose: () => void;
}

/** Puts the next appointment into the agenda. */
export function ReturnDialog({ proposal, onClose }: ReturnDialogProps) {
  const [step, setStep] = useState<Step>('agenda');
  const form = useRecordForm({ createForm: () => proposal.form });
  // In a return that is in the agenda already, somebody may have written them.
  const text = proposal.form.id ? form.field : form.proposed;

  async function save() {
    const saved = await form.save(
      () => encounterWorkspace.returnVisits.schedule(proposal, form.form),
      'Não foi possível salvar o retorno na Agenda.',
    );
    // Without this return the toast would announce an appointment that wasn't stored, and closing
    // would discard the entries.
    if (!saved) return;
    showToast('Próximo retorno salvo na Agenda.', 'success');
    onClose();
  }

  // The type is fixed text, so its onChange does nothing. Title and place go through text, which
  // treats them as proposals only in a new return; the responsible person is a proposal in both
  // cases.
  return (
    <StepDialog
      title="Agendar próximo retorno"
      description="Este atendimento possui serviço com grade Agendamento. Confirme os dados do próximo retorno para salvar na Agenda."
      steps={STEPS}
      step={step}
      onStep={setStep}
      form={form}
      saveLabel="Salvar retorno na Agenda"
      savingLabel="Salvando…"
      onSave={save}
      onClose={onClose}
    >
      {step === 'agenda' ? (
        <FormGrid>
          <TextField {...text('title')} className="c12" label="Título" />
          <TextField className="c3" label="Tipo" readOnly value="Retorno" onChange={() => {}} />
          <DateField {...form.field('startDate')} className="c3" label="Data" required />
          <TimeField {...form.field('startTime')} className="c3" label="Horário" required />
          <TextField
            {...form.field('durationMinutes')}
            className="c3"
            label="Duração (min)"
            inputMode="numeric"
            isNumber
          />
        </FormGrid>
      ) : (
        <FormGrid>
          <TextField {...form.proposed('responsibleName')} className="c6" label="Responsável" />
          <TextField {...text('location')} className="c6" label="Local" />
          <TextField {...form.field('notes')} className="c12" label="Observações" rows={3} />
        </FormGrid>
      )}
    </StepDialog>
  );
}
