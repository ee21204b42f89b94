/*
 * The last step of the form: the photo field, and below it a read-only summary of what was typed.
 * The summary reads the unsaved form state, so it shows what the other steps hold at this moment.
 */
import { StaticFields } from '@/app/fields/static-fields.tsx';
import { useTenantVertical } from '@/app/vertical.ts';
import { ANIMAL_STATUS_LABELS } from '@/patients/model/animal.ts';
import { SurfaceCard } from '@/ui/index.ts';
import { AnimalPhotoField } from './animal-photo-field.tsx';
import type { AnimalFormState } from './use-animal-form.ts';

export function AnimalPhotoStep({ form: state }: { form: AnimalFormState }) {
  const { form, clients } = state;
  const { ownerTerm } = useTenantVertical();
  // The form holds only the owner's id. The name is looked up among the clients, and stays empty
  // when none is chosen or found.
  return (
    <>
      <AnimalPhotoField form={state} />
      <SurfaceCard title="Revisão rápida" description="Confira os dados principais antes de salvar.">
        <StaticFields
          fields={[
            ['Nome', form.name],
            [ownerTerm, clients.find(({ id }) => id === form.clientId)?.name ?? ''],
            ['Espécie', form.species],
            ['Status', ANIMAL_STATUS_LABELS[form.status]],
            ['Microchip', form.microchip],
            ['Passaporte', form.passport],
          ]}
        />
      </SurfaceCard>
    </>
  );
}
