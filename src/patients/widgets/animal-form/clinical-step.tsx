import { MaskedInput } from '@/app/fields/masked-input.tsx';
import { maskMicrochipInput, maskWeightInput } from '@/patients/model/input-masks.ts';
import { FormGrid, Input, type InputProps, SurfaceCard, Textarea } from '@/ui/index.ts';
import type { AnimalFormState } from './use-animal-form.ts';

export function ClinicalStep({ form: { form, updateField } }: { form: AnimalFormState }) {
  const text = (field: 'passport' | 'clinicalStatus'): InputProps => ({
    autoComplete: 'off',
    value: form[field],
    onChange: ({ target }) => updateField(field, target.value),
  });
  return (
    <SurfaceCard
      title="Identificadores e condição clínica"
      description="Controle sanitário e rastreabilidade do animal."
    >
      <FormGrid>
        <MaskedInput
          label="Microchip"
          autoFocus
          autoComplete="off"
          inputMode="numeric"
          mask={maskMicrochipInput}
          value={form.microchip}
          onChange={(microchip) => updateField('microchip', microchip)}
        />
        <Input label="Passaporte" {...text('passport')} />
        <MaskedInput
          className="c3"
          label="Peso (kg)"
          autoComplete="off"
          inputMode="decimal"
          mask={maskWeightInput}
          value={form.weightKg}
          onChange={(weightKg) => updateField('weightKg', weightKg)}
        />
        <Input className="c9" label="Condição clínica" {...text('clinicalStatus')} />
        <Textarea
          label="Observações"
          rows={5}
          value={form.notes}
          onChange={({ target }) => updateField('notes', target.value)}
        />
      </FormGrid>
    </SurfaceCard>
  );
}
