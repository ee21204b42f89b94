/*
 * Draws one animal's vital signs in a visit: measured numbers, chosen options, weights, and badges
 * that count and judge them. The values live in the visit's form, under a field made of the
 * animal's id and the sign; the block itself keeps just the option lists. Text goes to the form as
 * it is typed. On leaving a number field it is either rewritten in its set format or reported as
 * mistyped. The block is redrawn by comparing this animal's own fields, not the whole form.
 */
import { memo, useState } from 'react';
import { OptionSelect } from '@/app/fields/option-select.tsx';
import type { RecordForm } from '@/app/record-form.ts';
import {
  HYDRATION_LABELS,
  INTENSITY_LABELS,
  type VitalSigns,
} from '@/encounters/domain/model/vital-signs.ts';
import {
  type EncounterForm,
  findMistypedSign,
  formatVitalSign,
  readMeasurement,
  readVitalSigns,
  VITAL_SIGNS,
  vitalSignField,
} from '@/encounters/workspace/model/encounter-form.ts';
import {
  assessVitalRanges,
  assessVitalSign,
  type RangedSign,
  VITAL_RANGES,
} from '@/encounters/workspace/model/vital-ranges.ts';
import { countRecordedSigns } from '@/encounters/workspace/model/workflow-steps.ts';
import { pluralize } from '@/lib/formats.ts';
import { type AnimalIdentityView, formatAnimalDescriptor } from '@/patients/model/animal-identity.ts';
import { AnimalSectionHeading } from '@/patients/widgets/animal-identity/animal-section-heading.tsx';
import { Badge, FormGrid, Input, type SelectOption, useRepeatedWarning, VitalSignField } from '@/ui/index.ts';
import { readVisitCatalogs } from './use-visit-options.ts';

/**
 * The literal types matter: once `tpc` is ruled out, the compiler checks that the remaining signs
 * have a normal range.
 */
const MEASURED = [
  { sign: 'fc', label: 'FC (bpm)', placeholder: 'Informe' },
  { sign: 'fr', label: 'FR (mpm)', placeholder: 'Informe' },
  { sign: 'temperature', label: 'Temperatura (°C)', placeholder: '37,5' },
  { sign: 'tpc', label: 'TPC (s)', placeholder: 'Informe' },
] as const;

/**
 * The return type of `listOptions` is built from these signs, so a new line here does not compile
 * until it has its options there.
 */
const CHOSEN = [
  { sign: 'pulso', label: 'Pulso Periférico' },
  { sign: 'mucosas', label: 'Mucosas' },
  { sign: 'hydration', label: 'Hidratação' },
  { sign: 'pain', label: 'Dor' },
  { sign: 'abdome', label: 'Abdome' },
  { sign: 'motility', label: 'Motilidade / TGI' },
] as const;

/**
 * Drawn without `range` and `isMeasured`, which makes them plain inputs with no ruler.
 */
const WEIGHED = [
  { sign: 'currentWeightKg', label: 'Peso Atual (kg)', placeholder: '450' },
  { sign: 'weightVariation', label: 'Variação de Peso (kg)', placeholder: '±0' },
  { sign: 'bodyScore', label: 'E.C.C. (1–9)', placeholder: '5' },
] as const;

interface VitalSignsBlockProps {
  animal: AnimalIdentityView;
  form: RecordForm<EncounterForm>;
}

/** Drawn anew only with its own animal's signs: a note typed for a dozen horses would lag behind. */
export const VitalSignsBlock = memo(
  AnimalVitalSigns,
  (before, after) =>
    before.animal === after.animal && listShown(before).every((shown, at) => shown === listShown(after)[at]),
);

/**
 * What the memo compares, three entries per sign in the order of `VITAL_SIGNS`, so that the same
 * position means the same field on both sides. Anything else the block comes to show from the form
 * has to be added here, or it would go stale on the screen.
 */
function listShown({ animal: { animalId }, form }: VitalSignsBlockProps) {
  return VITAL_SIGNS.flatMap((sign) => {
    // These compare by value with `===`. The field's `onChange` is left out: a handler made anew
    // for each render would make the comparison fail every time.
    const { value, error, readOnly } = form.field(vitalSignField(animalId, sign));
    return [value, error, readOnly];
  });
}

/** One animal's signs. Each is a field of its own: two people can examine the same horse. */
function AnimalVitalSigns({ animal, form }: VitalSignsBlockProps) {
  const { animalId, nome, especie } = animal;
  // Read once when the block mounts. An entry added to the clinic's lists later shows up after the
  // next mount.
  const [options] = useState(listOptions);
  const field = (sign: keyof VitalSigns) => form.field(vitalSignField(animalId, sign));
  // The count and the range badges work on the signs as read from the form, not on the raw text of
  // the fields.
  const signs = readVitalSigns(form.form, animalId);
  const recorded = countRecordedSigns(signs);
  return (
    <div className="encounter-vitals">
      <header>
        <AnimalSectionHeading animal={animal} label="Bloco clínico" title="Sinais Vitais" />
        <span className="muted">{formatAnimalDescriptor(animal)}</span>
      </header>
      <FormGrid>
        {MEASURED.map(({ sign, ...shown }) => (
          <NumberSign
            key={sign}
            sign={sign}
            {...field(sign)}
            {...shown}
            species={especie ?? ''}
            range={sign === 'tpc' ? undefined : sign}
            isMeasured
          />
        ))}
        {CHOSEN.map(({ sign, label }) => (
          <OptionSelect
            key={sign}
            {...field(sign)}
            className="c3"
            label={label}
            placeholder="Selecione"
            options={options[sign]}
          />
        ))}
        {WEIGHED.map(({ sign, ...shown }) => (
          <NumberSign key={sign} sign={sign} {...field(sign)} {...shown} species={especie ?? ''} />
        ))}
        <div
          className="encounter-vitals__state c9"
          role="status"
          aria-label={`Estado dos sinais vitais de ${nome}`}
        >
          <Badge>
            {recorded > 0
              ? pluralize(recorded, 'campo registrado', 'campos registrados')
              : 'Sinais vitais ainda sem registro'}
          </Badge>
          {assessVitalRanges(signs).map(({ sign, severity, label }) => (
            <Badge key={sign} tone={severity === 'critical' ? 'danger' : 'warning'}>
              {label}
            </Badge>
          ))}
        </div>
      </FormGrid>
    </div>
  );
}

/**
 * Four lists come from the clinic's catalogs, where the text is both value and label. Hydration
 * and pain have fixed labels and store the key, so their wording can change without touching
 * stored visits.
 */
function listOptions(): Record<(typeof CHOSEN)[number]['sign'], SelectOption[]> {
  const { pulso, mucosas, abdome, motility } = readVisitCatalogs().vitalOptions;
  const asOptions = (texts: readonly string[]) => texts.map((value) => ({ value, label: value }));
  const byKey = (labels: Readonly<Record<string, string>>) =>
    Object.entries(labels).map(([value, label]) => ({ value, label }));
  return {
    pulso: asOptions(pulso),
    mucosas: asOptions(mucosas),
    abdome: asOptions(abdome),
    motility: asOptions(motility),
    hydration: byKey(HYDRATION_LABELS),
    pain: byKey(INTENSITY_LABELS),
  };
}

interface NumberSignProps {
  sign: keyof VitalSigns;
  species: string;
  label: string;
  value: string;
  error: string | undefined;
  readOnly: boolean;
  placeholder: string;
  /** Whose normal range shows beneath the value. */
  range?: RangedSign | undefined;
  /** Read from the animal, and read again from afar. */
  isMeasured?: boolean;
  /**
   * `unreadable` is the message for a mistyped value and comes when the field is left. Plain
   * typing leaves it out.
   */
  onChange: (text: string, unreadable?: string) => void;
}

/** Shows what is typed as it is typed, and its number once the field is left. */
const NumberSign = memo(function NumberSign({
  sign,
  species,
  range,
  isMeasured,
  value,
  onChange,
  ...input
}: NumberSignProps) {
  const measured = readMeasurement(sign, value);
  // Without a range this stays undefined, so such a sign gets no alert and no ruler.
  const alert = range && assessVitalSign(range, measured);
  const mistyped = findMistypedSign(sign, value, species);
  // Sends the same text once more, now with its message. Call it only while `mistyped` is set, as
  // that text goes into the message.
  const warn = () => onChange(value, `${input.label}: ${mistyped}`);
  // A hook has to run on every render, so the condition goes in as an argument instead of standing
  // around the call.
  useRepeatedWarning(input.error, mistyped !== undefined, warn);
  // What both kinds of field take. `input` still holds the label, placeholder, error and
  // `readOnly`; `onChange` stays out because the two fields call it differently.
  const shared = {
    ...input,
    value,
    className: 'c3',
    inputMode: 'decimal' as const,
    // Mistyped text comes first and is kept as typed, so that it can be corrected. If there is no
    // number either, the field is left as it is.
    onBlur() {
      if (mistyped) warn();
      else if (measured !== null) onChange(formatVitalSign(measured));
    },
  };
  // This input reports an event, from which the text has to be taken; `VitalSignField` gets
  // `onChange` as it is.
  if (!isMeasured) {
    return <Input autoComplete="off" {...shared} onChange={({ target }) => onChange(target.value)} />;
  }
  // The tone splits as in the block's badges: critical is danger, other alerts are warnings, and
  // no alert leaves it undefined.
  const ruler = range && {
    ...VITAL_RANGES[range],
    measured,
    tone: alert && (alert.severity === 'critical' ? ('danger' as const) : ('warning' as const)),
  };
  return <VitalSignField {...shared} range={ruler} onChange={onChange} />;
});
