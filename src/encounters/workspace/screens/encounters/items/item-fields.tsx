/*
 * Draws the inputs for a line's quantity, price, discount, animal and note over a draft that the
 * surrounding dialog owns. What is typed goes to draft.update as text, and the total is worked out
 * anew from the same form. AddedItemFields is the set for a line being added; AmountFields and
 * ItemTotal also serve the dialog that edits a stored one. The only state kept here is whether the
 * doses are shown.
 */
import { useState } from 'react';
import { OptionSelect } from '@/app/fields/option-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import type { FormDraft, FormErrors } from '@/app/form-draft.ts';
import type { CatalogOption } from '@/encounters/workspace/model/catalog-options.ts';
import { type ItemForm, itemFormTotal } from '@/encounters/workspace/model/item-form.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { buildAnimalIdentities } from '@/patients/model/animal-identity.ts';
import { Button, FormGrid } from '@/ui/index.ts';
import type { OpenEncounter } from '../editor/open-encounter.ts';
import { PosologyDialog } from './posology-dialog.tsx';
import { useItemRights } from './use-item-rights.ts';

interface ItemFieldsProps {
  draft: FormDraft<ItemForm>;
  /**
   * Those of quantity, unitPrice and discountAmount appear beside their inputs; animalId and notes
   * are drawn without one.
   */
  errors: FormErrors<ItemForm>;
}

interface AddedItemFieldsProps extends ItemFieldsProps {
  open: OpenEncounter;
  option: CatalogOption;
}

/** How much of the chosen item is billed, at what price and for whom. */
export function AddedItemFields({ open, option, draft, errors }: AddedItemFieldsProps) {
  const { mayPrice } = useItemRights();
  const [showsDoses, setShowsDoses] = useState(false);
  // The identities built from these are cut to the number of ids, so two ids give at most two
  // choices whatever else the builder returns. With one id or none there is nothing to choose: the
  // select is left out and the note widens from c6 to c12.
  const { animalIds, animalNames } = open.form.form;
  // Not every old visit names all of its animals.
  const animals = buildAnimalIdentities({ animalIds, animalNames, animals: open.animals }).slice(
    0,
    animalIds.length,
  );
  // An option may come without a product. The dose button needs a posology or a concentration that
  // isn't blank, because those are what PosologyDialog has to show beyond its title and
  // description.
  const { product } = option;
  return (
    <section className="item-fields" aria-label="Item selecionado">
      <header>
        <b>{option.name}</b>
        {option.code && <span className="muted"> ({option.code})</span>}
        {product && (product.posologies.length > 0 || product.concentracao.trim() !== '') && (
          <Button size="sm" tone="ghost" onClick={() => setShowsDoses(true)}>
            Ver doses
          </Button>
        )}
      </header>
      <FormGrid>
        <AmountFields draft={draft} errors={errors} />
        <TextField
          className="c3"
          label="Desconto Item (R$)"
          inputMode="decimal"
          autoComplete="off"
          readOnly={!mayPrice}
          value={draft.form.discountAmount}
          error={errors.discountAmount}
          onChange={(discountAmount) => draft.update({ discountAmount })}
        />
        <ItemTotal form={draft.form} />
        {animalIds.length > 1 && (
          <OptionSelect
            className="c6"
            label="Vincular ao Animal (opcional)"
            placeholder="Geral (todos)"
            options={animals.map(({ animalId, nome }) => ({ value: animalId, label: nome }))}
            value={draft.form.animalId}
            onChange={(animalId) => draft.update({ animalId })}
          />
        )}
        <TextField
          className={animalIds.length > 1 ? 'c6' : 'c12'}
          label="Observações do item"
          placeholder="Observações sobre o item"
          value={draft.form.notes}
          onChange={(notes) => draft.update({ notes })}
        />
      </FormGrid>
      {showsDoses && (
        <PosologyDialog option={option} animals={open.animals} onClose={() => setShowsDoses(false)} />
      )}
    </section>
  );
}

/** Quantities and prices are text: a number field takes "2,5" for 25 in some browsers, a money field rounds 0,125. */
export function AmountFields({ draft, errors }: ItemFieldsProps) {
  // Without the right the price turns read-only but stays visible, since it still counts in the
  // total.
  const { mayPrice } = useItemRights();
  return (
    <>
      <TextField
        id="enc-add-item-quantity"
        className="c3"
        label="Quantidade"
        required
        autoFocus
        autoComplete="off"
        inputMode="decimal"
        value={draft.form.quantity}
        error={errors.quantity}
        onChange={(quantity) => draft.update({ quantity })}
      />
      <TextField
        className="c3"
        label="Valor Unitário (R$)"
        required
        autoComplete="off"
        inputMode="decimal"
        readOnly={!mayPrice}
        value={draft.form.unitPrice}
        error={errors.unitPrice}
        onChange={(unitPrice) => draft.update({ unitPrice })}
      />
    </>
  );
}

/**
 * Shows the same itemFormTotal that the edit dialog prints on its save button, so both figures
 * follow one sum. The field can't be typed into, hence the empty onChange.
 */
export function ItemTotal({ form }: { form: ItemForm }) {
  return (
    <TextField
      className="c3"
      label="Total"
      readOnly
      value={formatCurrencyBRL(itemFormTotal(form))}
      onChange={() => {}}
    />
  );
}
