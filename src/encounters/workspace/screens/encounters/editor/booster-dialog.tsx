/*
 * Collects the next due date of each vaccination in one form and hands them back together. The
 * dates live in a map by record id, filled from the vaccinations when the dialog mounts. Saving
 * checks the whole list first and calls `onSave` only if no error is found.
 */
import { useState } from 'react';
import { StaticFields } from '@/app/fields/static-fields.tsx';
import { vaccineNameOf } from '@/clinical/model/vaccine.ts';
import { findBoosterError, type Vaccination } from '@/encounters/workspace/model/vaccinations.ts';
import { formatDateBR } from '@/lib/formats.ts';
import { DateField, DialogForm, ErrorState } from '@/ui/index.ts';

interface BoosterDialogProps {
  vaccinations: readonly Vaccination[];
  saving: boolean;
  /** By the vaccination's record. */
  onSave: (boosters: Record<string, string>) => unknown;
  onClose: () => void;
}

/** Asks when each vaccine given in the visit is due again. Show it only while it is open. */
export function BoosterDialog({ vaccinations, saving, onSave, onClose }: BoosterDialogProps) {
  // The initializer runs once per mount, so later changes to the vaccinations do not reach the
  // map. Kept mounted while hidden, the dialog would show the dates of the time before.
  const [boosters, setBoosters] = useState<Record<string, string>>(() =>
    Object.fromEntries(vaccinations.map(({ recordId, nextBoosterAt }) => [recordId, nextBoosterAt])),
  );
  const [error, setError] = useState<string>();

  function save() {
    // The typed dates replace those the vaccinations came with. A record that has no entry in the
    // map is checked with an empty date instead of its old one.
    const found = findBoosterError(
      vaccinations.map((each) => ({ ...each, nextBoosterAt: boosters[each.recordId] ?? '' })),
    );
    setError(found);
    if (!found) onSave(boosters);
  }

  return (
    <DialogForm
      open
      title="Programar próxima vacinação"
      description="Foram identificados produtos classificados como vacina neste atendimento. Informe a próxima vacinação para lançar automaticamente o histórico sanitário do animal."
      saveLabel={saving ? 'Salvando…' : 'Salvar atendimento e vacina'}
      saving={saving}
      onSave={save}
      onClose={onClose}
    >
      {error && (
        <div className="c12">
          <ErrorState title={error} />
        </div>
      )}
      {vaccinations.map(({ recordId, animal, item, product, original, appliedAt }) => (
        <div key={recordId} className="encounter-booster c12">
          <StaticFields
            fields={[
              ['Animal', animal.name],
              ['Vacina', vaccineNameOf({ item, product, original })],
              ['Data da aplicação', formatDateBR(appliedAt)],
              ['Fabricante', original?.manufacturer || product.manufacturer],
              ['Via', original?.route || product.viaAdministracao],
            ]}
          />
          <DateField
            label="Próxima vacinação"
            required
            min={appliedAt}
            value={boosters[recordId] ?? ''}
            onChange={(date) => {
              setBoosters({ ...boosters, [recordId]: date });
              // The error spoke of the dates as they were; the next save checks all of them again.
              setError(undefined);
            }}
          />
        </div>
      ))}
    </DialogForm>
  );
}
