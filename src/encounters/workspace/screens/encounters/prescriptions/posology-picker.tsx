/*
 * Offers the posologies of a medicine in a select and passes the parent the medicine that
 * applyPosology makes of the chosen one. It holds no state: the choice comes back as
 * medicine.posology in the props, and that selects the option and decides whether the source line
 * shows below. The parent must therefore store what onChange hands it, or the select keeps its old
 * value.
 */
import { OptionSelect } from '@/app/fields/option-select.tsx';
import type { Posology } from '@/catalog/model/product-record.ts';
import { applyPosology, describePosology } from '@/encounters/workspace/model/drug-suggestions.ts';
import type { PrescribedMedicine } from '@/encounters/workspace/model/prescription-form.ts';
import { isWebAddress } from '@/lib/values.ts';

interface PosologyPickerProps {
  medicine: PrescribedMedicine;
  /** At least one. */
  posologies: readonly Posology[];
  readOnly: boolean;
  onChange: (medicine: PrescribedMedicine) => void;
}

/** Fills dose, route and times as the literature has them. */
export function PosologyPicker({ medicine, posologies, readOnly, onChange }: PosologyPickerProps) {
  const { posology } = medicine;
  return (
    <div className="c7">
      <OptionSelect
        label="Indicação (posologia cadastrada)"
        placeholder="Escolha a indicação para preencher dose, via e frequência"
        options={posologies.map((offered) => {
          // The description serves as the option's value too, as a posology brings no id into play
          // here. The value prop and the lookup in onChange must build it with the same function,
          // or the chosen option would match nothing.
          const label = describePosology(offered);
          return { value: label, label };
        })}
        value={posology ? describePosology(posology) : ''}
        readOnly={readOnly}
        helper="Preenche como ponto de partida — tudo continua editável."
        onChange={(label) => {
          const chosen = posologies.find((offered) => describePosology(offered) === label);
          // A label that matches no posology is passed on as null, never as undefined.
          onChange(applyPosology(medicine, chosen ?? null));
        }}
      />
      {posology && <PosologySource posology={posology} />}
    </div>
  );
}

function PosologySource({ posology: { sourceLabel, sourceUrl, sourceYear } }: { posology: Posology }) {
  // A source of nothing but spaces counts as none, so no bare "Fonte:" is left on the screen.
  if (sourceLabel.trim() === '') return null;
  return (
    <p className="erp-desc">
      Fonte:{' '}
      {isWebAddress(sourceUrl) ? (
        <a href={sourceUrl} target="_blank" rel="noreferrer noopener">
          {sourceLabel}
        </a>
      ) : (
        sourceLabel
      )}
      {sourceYear && ` (${sourceYear})`}
    </p>
  );
}
