/*
 * The second step of the form: microchip, passport, weight, condition and notes. It has no state
 * of its own, as each input takes its binding from the form state by field name.
 */
import { TextField } from '@/app/fields/text-field.tsx';
import { maskMicrochipInput } from '@/lib/input-masks.ts';
import { FormGrid, SurfaceCard } from '@/ui/index.ts';
import type { AnimalFormState } from './use-animal-form.ts';

export function ClinicalStep({ form: { field } }: { form: AnimalFormState }) {
  // Spread after the binding, so that this setting wins if both give one. The notes go without it.
  const typed = { autoComplete: 'off' };
  return (
    <SurfaceCard
      title="Identificadores e condição clínica"
      description="Controle sanitário e rastreabilidade do animal."
    >
      <FormGrid>
        <TextField
          {...field('microchip')}
          {...typed}
          label="Microchip"
          autoFocus
          inputMode="numeric"
          mask={maskMicrochipInput}
        />
        <TextField {...field('passport')} {...typed} label="Passaporte" isReplaced />
        <TextField {...field('weightKg')} {...typed} className="c3" label="Peso (kg)" inputMode="decimal" />
        <TextField {...field('clinicalStatus')} {...typed} className="c9" label="Condição clínica" />
        <TextField {...field('notes')} label="Observações" rows={5} />
      </FormGrid>
    </SurfaceCard>
  );
}
