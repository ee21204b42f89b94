import { CodeSelect } from '@/app/fields/code-select.tsx';
import { MaskedInput } from '@/app/fields/masked-input.tsx';
import { SuggestingInput } from '@/app/fields/suggesting-input.tsx';
import { useTenantVertical } from '@/app/vertical.ts';
import { ANIMAL_STATUS_LABELS } from '@/patients/model/animal.ts';
import { maskDateInput } from '@/patients/model/input-masks.ts';
import { getSpeciesCatalog } from '@/patients/model/species-catalog.ts';
import { FormGrid, Input, SurfaceCard } from '@/ui/index.ts';
import { ClientSelect } from '../client-select.tsx';
import { CatalogOptionField } from './catalog-option-field.tsx';
import { OwnerShareEditor } from './owner-share-editor.tsx';
import type { AnimalFormState } from './use-animal-form.ts';

export function IdentityStep({ form: state, hasCoOwners }: { form: AnimalFormState; hasCoOwners: boolean }) {
  const { form, errors, updateField, clients, options } = state;
  const { ownerTerm, sexLabels, speciesSuggestions } = useTenantVertical();
  const species = getSpeciesCatalog(form.species);
  return (
    <SurfaceCard title="Identificação" description="Dados principais do paciente equino.">
      <FormGrid>
        <Input
          label="Nome"
          required
          autoFocus
          value={form.name}
          error={errors.name}
          onChange={({ target }) => updateField('name', target.value)}
        />
        <ClientSelect
          label={ownerTerm}
          required
          placeholder="Selecione"
          clients={clients}
          value={form.clientId}
          error={errors.clientId}
          onChange={(clientId) => updateField('clientId', clientId)}
        />
        {hasCoOwners && <OwnerShareEditor form={state} />}
        <SuggestingInput
          className="c4"
          label="Espécie"
          suggestions={[...speciesSuggestions, ...options.species]}
          value={form.species}
          onChange={(text) => updateField('species', text)}
        />
        <CodeSelect
          className="c4"
          label="Sexo"
          labels={sexLabels}
          value={form.sex}
          onChange={(sex) => updateField('sex', sex)}
        />
        <MaskedInput
          className="c4"
          label="Nascimento"
          placeholder="dd/mm/aaaa"
          inputMode="numeric"
          mask={maskDateInput}
          value={form.birthDate}
          error={errors.birthDate}
          onChange={(text) => updateField('birthDate', text)}
        />
        <CatalogOptionField form={state} field="breed" label="Raça" further={species.breeds} />
        <CatalogOptionField form={state} field="coat" label="Pelagem" further={species.coats} />
        <CodeSelect
          className="c4"
          label="Status"
          labels={ANIMAL_STATUS_LABELS}
          value={form.status}
          onChange={(status) => updateField('status', status)}
        />
      </FormGrid>
    </SurfaceCard>
  );
}
