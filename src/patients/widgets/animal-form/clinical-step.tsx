import { FormGrid, Input, type InputProps, SurfaceCard, Textarea } from '@/ui/index.ts';
import type { AnimalFormState } from './use-animal-form.ts';

export function ClinicalStep({ form: { form, updateField } }: { form: AnimalFormState }) {
  const text = (field: 'microchip' | 'passport' | 'weightKg' | 'clinicalStatus'): InputProps => ({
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
        <Input label="Microchip" autoFocus inputMode="numeric" {...text('microchip')} />
        <Input label="Passaporte" {...text('passport')} />
        <Input className="c3" label="Peso (kg)" inputMode="decimal" {...text('weightKg')} />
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
