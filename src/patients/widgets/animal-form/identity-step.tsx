/*
 * The first step of the form: name, owner, species, and what depends on them. Most inputs are
 * simply bound to the form state by field name. Owner and species do more, because choosing one
 * also affects a second field: the owner's shares or the breed. Both write the pair in a single
 * update, so the form never holds one without the other being adjusted.
 */
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { SuggestingInput } from '@/app/fields/suggesting-input.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useTenantVertical } from '@/app/vertical.ts';
import { maskDateInput } from '@/lib/input-masks.ts';
import { ANIMAL_STATUS_LABELS } from '@/patients/model/animal.ts';
import { followMainOwner } from '@/patients/model/owner-share-rows.ts';
import { breedWithin, getSpeciesCatalog } from '@/patients/model/species-catalog.ts';
import { FormGrid, SurfaceCard } from '@/ui/index.ts';
import { ClientSelect } from '../client-select.tsx';
import { CatalogOptionField } from './catalog-option-field.tsx';
import { OwnerShareEditor } from './owner-share-editor.tsx';
import type { AnimalFormState } from './use-animal-form.ts';

export function IdentityStep({ form: state, hasCoOwners }: { form: AnimalFormState; hasCoOwners: boolean }) {
  const { form, clients, options } = state;
  const { ownerTerm, sexLabels, speciesSuggestions } = useTenantVertical();
  // Looked up from the species as it stands in the form at each render, so the suggested breeds
  // and coats follow it.
  const species = getSpeciesCatalog(form.species);
  // The owner's `onChange` stands after the spread binding and so replaces one given there. Its
  // update reads the previous owner from the form: going from client A to B, the shares are
  // adjusted with `from` A and `to` B before A is overwritten.
  return (
    <SurfaceCard title="Identificação" description="Dados principais do paciente equino.">
      <FormGrid>
        <TextField {...state.field('name')} label="Nome" required autoFocus />
        <ClientSelect
          {...state.field('clientId')}
          label={ownerTerm}
          required
          placeholder="Selecione"
          clients={clients}
          onChange={(clientId) =>
            state.update((typed) => ({
              clientId,
              ownerShares: followMainOwner(typed.ownerShares, { from: typed.clientId, to: clientId }),
            }))
          }
        />
        {hasCoOwners && <OwnerShareEditor form={state} />}
        <SuggestingInput
          {...state.field('species')}
          className="c4"
          label="Espécie"
          suggestions={[...speciesSuggestions, ...options.species]}
          onDone={(chosen) =>
            state.update(({ breed }) => ({ species: chosen, breed: breedWithin(chosen, breed) }))
          }
        />
        <CodeSelect {...state.field('sex')} className="c4" label="Sexo" labels={sexLabels} />
        <TextField
          {...state.field('birthDate')}
          className="c4"
          label="Nascimento"
          placeholder="dd/mm/aaaa"
          inputMode="numeric"
          mask={maskDateInput}
        />
        <CatalogOptionField form={state} field="breed" label="Raça" further={species.breeds} />
        <CatalogOptionField form={state} field="coat" label="Pelagem" further={species.coats} />
        <CodeSelect {...state.field('status')} className="c4" label="Status" labels={ANIMAL_STATUS_LABELS} />
      </FormGrid>
    </SurfaceCard>
  );
}
