/*
 * A text field with suggestions, next to a button that opens a dialog for editing the options
 * behind them. The form state holds the text and the lists; only whether the dialog is open is
 * kept here.
 */
import { useId, useState } from 'react';
import { SuggestingInput } from '@/app/fields/suggesting-input.tsx';
import { OptionsDialog } from '@/app/options-dialog.tsx';
import { Button, Field } from '@/ui/index.ts';
import type { AnimalFormState } from './use-animal-form.ts';

interface CatalogOptionFieldProps {
  form: AnimalFormState;
  /**
   * Picks the form value, the suggestions and the list to edit, all under the same key.
   */
  field: 'breed' | 'coat';
  label: string;
  /** Suggested before the clinic's own options: what is usual for the species. */
  further: readonly string[];
}

/** A breed or coat: free text, suggested from a list that the clinic edits here. */
export function CatalogOptionField({ form: state, field, label, further }: CatalogOptionFieldProps) {
  const id = useId();
  const [isManaging, setIsManaging] = useState(false);
  // Suggestions come from `options`, but the dialog gets `ownOptions`, so what `further` adds is
  // suggested without being offered there for renaming or removal.
  return (
    <Field label={label} htmlFor={id}>
      <span className="animal-form__managed">
        <SuggestingInput
          id={id}
          suggestions={[...further, ...state.options[field]]}
          {...state.field(field)}
        />
        <Button tone="ghost" title={`Opções de ${label}`} onClick={() => setIsManaging(true)}>
          Gerenciar
        </Button>
      </span>
      {isManaging && (
        <OptionsDialog
          title="Gerenciar opções"
          removesAtOnce
          options={state.ownOptions[field]}
          onAdd={(value) => state.addCatalogOption(field, value)}
          onRename={(from, to) => state.updateCatalogOption(field, from, to)}
          onRemove={(value) => state.removeCatalogOption(field, value)}
          onClose={() => setIsManaging(false)}
        />
      )}
    </Field>
  );
}
