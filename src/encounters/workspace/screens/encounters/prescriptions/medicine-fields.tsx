/*
 * Draws the inputs for one medicine of a prescription. It keeps no state: each change passes a
 * complete new medicine to onChange, and the parent hands it back in. Leaving the name field looks
 * the text up in the catalog, which also supplies the posologies on offer. Two flags on the
 * medicine record whether the amount per administration is the computed one and whether the route
 * was chosen by hand.
 */
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { DoseField } from '@/app/fields/dose-field.tsx';
import { SuggestingInput } from '@/app/fields/suggesting-input.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { ADMINISTRATION_ROUTE_LABELS, getDoseUnit } from '@/catalog/model/posology.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import {
  PRESCRIPTION_KIND_TITLES,
  type PrescriptionItem,
  type PrescriptionKind,
} from '@/encounters/domain/model/prescription.ts';
import {
  findNamedDrug,
  leaveDrugName,
  listPosologies,
  renameDrug,
  suggestDrugs,
} from '@/encounters/workspace/model/drug-suggestions.ts';
import {
  amountOf,
  type PrescribedMedicine,
  routeOf,
} from '@/encounters/workspace/model/prescription-form.ts';
import { computeDoseVolumeMl } from '@/encounters/workspace/model/prescription-numbers.ts';
import { checkDoseAgainstRange } from '@/encounters/workspace/model/prescription-rules.ts';
import type { FieldErrors } from '@/lib/refusal.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { Button, NumberedFields, showToast } from '@/ui/index.ts';
import { PosologyPicker } from './posology-picker.tsx';

interface MedicineFieldsProps {
  /** From 1. */
  number: number;
  medicine: PrescribedMedicine;
  kind: PrescriptionKind;
  /**
   * When undefined, the species counts as '' and no weight reaches the volume calculation.
   */
  animal: Animal | undefined;
  products: readonly Product[];
  errors: FieldErrors;
  readOnly: boolean;
  onChange: (medicine: PrescribedMedicine) => void;
  onRemove: () => void;
}

/**
 * The names field() accepts. It trims the value, so a key of PrescriptionItem that isn't text has
 * to be excluded here like the two ids.
 */
type TextName = Exclude<keyof PrescriptionItem, 'id' | 'catalogItemId'>;

export function MedicineFields(props: MedicineFieldsProps) {
  const { number, medicine, kind, animal, products, errors, readOnly, onChange, onRemove } = props;
  const species = animal?.species ?? '';
  // With a posology the dose is checked against its range, and that message goes before the one
  // for an empty field. Without a posology, or when the range check has nothing to say, only the
  // latter is left.
  const { posology, dose } = medicine;
  // When empty, the picker is left out and the total quantity widens from c5 to c12.
  const posologies = listPosologies(products, medicine, species);
  // Builds the props the text inputs share. Errors are keyed from 0 while `number` counts from 1,
  // so the frequency of medicine 3 looks under "items[2].frequency". The amount passes its own
  // value, so a computed one counts as filled in. Inputs spread this first and set their own error
  // or onChange after it; in the reverse order these would be overwritten.
  const field = (name: TextName, value = medicine[name]) => ({
    value,
    // Each of these errors says that the field is empty.
    error: value.trim() === '' ? errors[`items[${number - 1}].${name}`] : undefined,
    readOnly,
    onChange: (text: string) => onChange({ ...medicine, [name]: text }),
  });

  /** Only now: on its way to "Meloxicam 2 mg comprimido", the name is that of the injection. */
  function finishName(typed: string) {
    // While typing, renameDrug gets undefined as the drug; a catalog match is handed over only
    // here, once the field is done. If nothing matches, the renamed medicine goes through
    // leaveDrugName before it reaches the parent.
    const named = findNamedDrug(products, typed, species);
    const renamed = renameDrug(medicine, typed, named);
    onChange(named ? renamed : leaveDrugName(renamed, products));
    // Warns without blocking: the name has already been passed on, and the kind is a prop that
    // can't be changed from here.
    if (named?.tarjaPreta && kind !== 'controlado') {
      const title = PRESCRIPTION_KIND_TITLES.controlado;
      showToast(`${named.drugName} é de controle especial (tarja preta): use o tipo "${title}".`, 'warning');
    }
  }

  return (
    <NumberedFields name="Medicamento" number={number} onRemove={readOnly ? undefined : onRemove}>
      <SuggestingInput
        {...field('drugName')}
        className="c6"
        label="Fármaco ou nome comercial"
        required
        suggestions={(typed) =>
          suggestDrugs(products, typed, species).map(({ label, drugName, concentration }) => ({
            value: label,
            name: drugName,
            detail: concentration,
          }))
        }
        helper="Digite para buscar no catálogo, ou escreva livremente."
        onChange={(typed) => onChange(renameDrug(medicine, typed, undefined))}
        onDone={finishName}
      />
      <TextField
        {...field('concentration')}
        className="c3"
        label="Concentração"
        required
        placeholder="50 mg/mL"
      />
      <TextField
        {...field('pharmaceuticalForm')}
        className="c3"
        label="Forma farmacêutica"
        required
        placeholder="solução injetável"
      />
      <TextField
        {...field('totalQuantity')}
        className={posologies.length > 0 ? 'c5' : 'c12'}
        label="Quantidade total do tratamento"
        required
        placeholder="1 frasco de 50 mL"
        helper="O que o proprietário compra — não a dose."
      />
      {posologies.length > 0 && <PosologyPicker {...{ medicine, posologies, readOnly, onChange }} />}
      <DoseField
        {...field('dose')}
        error={
          (posology &&
            checkDoseAgainstRange(dose, posology.minMgPerKg, posology.maxMgPerKg, getDoseUnit(posology))
              ?.message) ??
          field('dose').error
        }
        className="c6"
        label="Dose de referência (por peso)"
        required
        placeholder="1,1 mg/kg"
        helper="Base do cálculo, exigida pela norma. Não é o que o proprietário mede."
      />
      <div className="c6">
        <DoseField
          {...field('amountPerAdministration', amountOf(medicine, animal))}
          label="Quantidade a administrar por vez"
          required
          isReplaced={medicine.isAmountComputed}
          placeholder="10 mL"
          helper="O que o proprietário mede. É esta linha que sai em destaque na receita."
          onChange={(typed) =>
            onChange({ ...medicine, amountPerAdministration: typed, isAmountComputed: false })
          }
        />
        <ComputedVolume {...{ medicine, animal, readOnly, onChange }} />
      </div>
      <CodeSelect
        className="c4"
        label="Via de administração"
        labels={ADMINISTRATION_ROUTE_LABELS}
        value={routeOf(medicine)}
        readOnly={readOnly}
        onChange={(chosen) => onChange({ ...medicine, route: chosen, isRouteChosen: true })}
      />
      <TextField
        {...field('frequency')}
        className="c4"
        label="Frequência"
        required
        placeholder="a cada 12 horas"
      />
      <TextField
        {...field('duration')}
        className="c4"
        label="Duração do tratamento"
        required
        placeholder="5 dias"
      />
      <TextField
        {...field('instructions')}
        className="c12"
        label="Instruções de administração"
        rows={2}
        placeholder="Aplicar lentamente. Conservar entre 15 °C e 30 °C."
        helper={medicine.storageConditions && `Também sai na receita: ${medicine.storageConditions}`}
      />
    </NumberedFields>
  );
}

/**
 * Taken from the parent's props, so that the types follow when those change.
 */
type ComputedVolumeProps = Pick<MedicineFieldsProps, 'medicine' | 'animal' | 'readOnly' | 'onChange'>;

/** What dose, weight and concentration come to, with the sum for the veterinarian to check. */
function ComputedVolume({ medicine, animal, readOnly, onChange }: ComputedVolumeProps) {
  // A dose of 1,1 mg/kg for 20 kg comes to 22 mg, which at 50 mg/mL is 0,44 mL.
  const volume = computeDoseVolumeMl(medicine.dose, medicine.concentration, animal?.weightKg);
  // Nothing is offered when the sum can't be made or the amount already reads the same. The
  // comparison is by text, so "10 ml" still gets an offer of "10 mL". "Usar" sets only the flag,
  // not the figure, and leaves it to amountOf to supply the amount from medicine and animal;
  // typing in the amount field clears the flag again.
  if (!volume || volume.label === amountOf(medicine, animal).trim()) return null;
  return (
    <p className="prescribed-volume">
      <span>
        Cálculo para {animal?.name}: <b>{volume.label}</b> ({volume.explanation})
      </span>
      <Button size="sm" disabled={readOnly} onClick={() => onChange({ ...medicine, isAmountComputed: true })}>
        Usar
      </Button>
    </p>
  );
}
