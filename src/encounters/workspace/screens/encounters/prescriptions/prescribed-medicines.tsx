/*
 * Lists the medicines of the prescription being written, one block of fields each, with a button
 * to add another. The list lives in the form of the prescription's state: each edit, removal or
 * addition replaces it there and comes back through the props. Medicines are told apart by id, and
 * the number on screen is just their place in the list.
 */
import { Plus } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import {
  createEmptyPrescriptionItem,
  type PrescribedMedicine,
} from '@/encounters/workspace/model/prescription-form.ts';
import { Button } from '@/ui/index.ts';
import { MedicineFields } from './medicine-fields.tsx';
import type { PrescriptionState } from './use-prescription.ts';

export function PrescribedMedicines({ prescription }: { prescription: PrescriptionState }) {
  const { form, animal, products } = prescription;
  const { items, kind } = form.form;

  // The list is read from the form's current state, not from this render, so a change made in
  // between to another medicine is kept.
  const change = (changed: PrescribedMedicine) =>
    form.update((current) => ({
      items: current.items.map((item) => (item.id === changed.id ? changed : item)),
    }));

  function remove(id: string) {
    // Taking out the last medicine leaves an empty one in its place, so there are always fields to
    // write in.
    const others = items.filter((item) => item.id !== id);
    form.update({ items: others.length > 0 ? others : [createEmptyPrescriptionItem()] });
  }

  function handleKey(event: KeyboardEvent) {
    // It would hand out the prescription before its next medicine is written.
    if (event.key === 'Enter' && event.target instanceof HTMLInputElement) event.preventDefault();
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps a key of its fields
    <section className="erp-form-section" onKeyDown={handleKey}>
      <h3>Medicamentos</h3>
      <div className="prescribed-medicines">
        {items.map((medicine, place) => (
          <MedicineFields
            key={medicine.id}
            number={place + 1}
            medicine={medicine}
            kind={kind}
            animal={animal}
            products={products}
            errors={form.errors}
            readOnly={form.saving}
            onChange={change}
            onRemove={() => remove(medicine.id)}
          />
        ))}
        <Button
          size="sm"
          icon={<Plus className="icon" />}
          disabled={form.saving}
          onClick={() => form.update({ items: [...items, createEmptyPrescriptionItem()] })}
        >
          Adicionar medicamento
        </Button>
      </div>
    </section>
  );
}
