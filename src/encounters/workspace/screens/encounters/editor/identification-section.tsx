/*
 * Draws the fields for the date, the place, the responsible veterinarian, the stock place and the
 * tags of a visit. Changes go into the shared form and not straight to the stored visit. The
 * options for places and tags are loaded once at the top, and the tags are handed down from there.
 * The veterinarian is the one field whose change has to pass a step-up check before it reaches the
 * form, and the stock place hides itself when there is nothing to choose.
 */
import { useCallback, useEffect, useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { OptionSelect } from '@/app/fields/option-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useLiveQuery } from '@/app/live-query.ts';
import { OptionsDialog } from '@/app/options-dialog.tsx';
import { showRefusal } from '@/app/outcomes.ts';
import { nameStockPlace } from '@/catalog/model/stock-places.ts';
import { catalogUseCases } from '@/container/catalog.ts';
import { stockLocationsRepository, usersRepository } from '@/container/index.ts';
import { nameTag } from '@/encounters/domain/model/inventory-state.ts';
import { canChangeResponsibleVeterinarian } from '@/encounters/domain/model/responsible-change.ts';
import { ENCOUNTER_STATUS_LABELS } from '@/encounters/domain/model/status.ts';
import { describeLocation } from '@/encounters/workspace/model/location-labels.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { useStepUp } from '@/identity/widgets/step-up.tsx';
import { firstNonBlankText, isNonBlankText } from '@/lib/values.ts';
import { Button, Chip, DateField, FormGrid, Section, showToast } from '@/ui/index.ts';
import type { OpenEncounter } from './open-encounter.ts';
import { TagPickerDialog } from './tag-picker-dialog.tsx';
import { useVisitOptions } from './use-visit-options.ts';

/** When, where and by whom the animals are seen. */
export function IdentificationSection({ open }: { open: OpenEncounter }) {
  const { encounter, form, isClosed } = open;
  const { user } = useCurrentUser();
  const options = useVisitOptions(form);
  const [isManaging, setIsManaging] = useState(false);
  // Kept apart because its own `readOnly` is combined with a permission below: the date can be
  // edited only if the form allows it and the user has the right to.
  const date = form.field('encounterDate');
  // Its value is needed beyond the select: it decides whether the detail field is shown, and marks
  // the current choice in the dialog that manages the places.
  const location = form.field('location');
  // The papers of a visit in the clinic would go on naming the farm whose field is no longer shown.
  const chooseLocation = (chosen: string) =>
    form.update({ location: chosen, ...(chosen !== 'outro' && { locationNote: '' }) });
  return (
    <Section title="Identificação">
      <FormGrid className="encounter-identity">
        <TextField
          className={encounter.encounterNumber ? 'c4' : 'c4 whole-on-phone'}
          label="Número do atendimento"
          readOnly
          value={encounter.encounterNumber || 'Rascunho — nº gerado ao salvar'}
          onChange={ignore}
        />
        <DateField
          {...date}
          className="c4"
          label="Data e Hora"
          withTime
          readOnly={date.readOnly || !can(user, 'atendimentos.date.edit')}
        />
        <TextField
          className="c4"
          label="Status"
          readOnly
          value={ENCOUNTER_STATUS_LABELS[encounter.status]}
          onChange={ignore}
        />
        <ResponsibleField open={open} />
        <div className="erp-beside c4">
          <OptionSelect
            {...location}
            label="Local"
            placeholder="Selecione"
            options={options.locations.options.map((value) => ({ value, label: describeLocation(value) }))}
            onChange={chooseLocation}
          />
          {!isClosed && (
            <Button tone="ghost" title="Gerenciar locais" onClick={() => setIsManaging(true)}>
              Gerenciar
            </Button>
          )}
        </div>
        <ConsumptionField open={open} />
        {location.value === 'outro' && (
          <TextField
            {...form.field('locationNote')}
            className="c12"
            label="Detalhe do Local"
            placeholder="Descreva o local"
          />
        )}
      </FormGrid>
      <TagsField open={open} tags={options.tags} />
      {isManaging && (
        <OptionsDialog
          title="Gerenciar Locais"
          {...options.locations}
          format={describeLocation}
          selected={location.value}
          onSelect={(chosen) => {
            // Goes the same way as the select, so a place picked in the dialog also clears the
            // note unless it is `outro`.
            chooseLocation(chosen);
            setIsManaging(false);
          }}
          onClose={() => setIsManaging(false)}
        />
      )}
    </Section>
  );
}

/**
 * For the two fields that are always read-only, whose text comes from the stored visit and has
 * nowhere to be written.
 */
function ignore() {}

/**
 * Defined outside the component so that the live query gets the same function on each render.
 * Inactive users stay in the list, because ResponsibleField still has to name a veterinarian who
 * has left.
 */
const listVeterinarians = async () =>
  (await usersRepository.list()).filter(({ crmv }) => isNonBlankText(crmv));

function ResponsibleField({ open: { encounter, form } }: { open: OpenEncounter }) {
  const { user, permissions: userPermissions } = useCurrentUser();
  const requireStepUp = useStepUp();
  const { result: known } = useLiveQuery(listVeterinarians);
  // Only active ones can be chosen. The list is also empty while the query is loading, which is
  // why explainMissing looks at `known` before it complains.
  const veterinarians = known?.filter(({ isActive }) => isActive) ?? [];
  const { value, error, readOnly, onChange } = form.field('responsibleUserId');
  const actorRoleCodes = user?.roleCodes ?? [];
  // Asks whether the user might change the field once they have confirmed who they are, so
  // `hasFreshReauth` is simply taken as given. It only enables the field; the confirmation itself
  // is asked for in `change`.
  const mayChange = canChangeResponsibleVeterinarian({
    userPermissions,
    actorRoleCodes,
    hasFreshReauth: true,
  });
  // Stays false while there are no veterinarians to compare with, so nothing is reported during
  // loading. With a and b active and c in the form it is true; if c is inactive, `former` is found
  // as well and gives the option its name.
  const isMissing = veterinarians.length > 0 && !veterinarians.some(({ id }) => id === value.trim());
  // Who treated the animal stays to be read once they have left the clinic.
  const former = known?.find(({ id, isActive }) => !isActive && id === value.trim());

  // The form is touched only after the step-up has passed, so cancelling leaves the old
  // veterinarian in place.
  async function change(chosen: string) {
    // The empty placeholder and the present choice end here, before anyone is asked to confirm
    // anything.
    if (!chosen || chosen === value) return;
    // Names the visit in the confirmation by its number, or by its id as long as it has none.
    const visit = firstNonBlankText(encounter.encounterNumber, encounter.id);
    if (!(await requireStepUp(`alterar veterinário responsável do atendimento ${visit}`))) {
      showRefusal('Alteração do veterinário responsável cancelada.');
      return;
    }
    // This changes only the form; as the message says, the audit entry is written when the visit
    // is saved or finished.
    onChange(chosen);
    showToast(
      'Veterinário responsável alterado no rascunho; a auditoria será gravada ao salvar/finalizar.',
      'success',
    );
  }

  // The order of the tests matters: a read-only field or a list still loading says nothing, then
  // comes a clinic without any veterinarian, and only then a choice that is missing. An error from
  // the form itself takes precedence over all of these.
  function explainMissing() {
    if (readOnly || !known) return undefined;
    if (veterinarians.length === 0) return 'Nenhum veterinário com CRMV. Informe o CRMV em Usuários.';
    if (!isMissing) return undefined;
    return mayChange
      ? 'Selecione o veterinário responsável pelo atendimento — é a autoria do documento clínico.'
      : 'Um administrador precisa escolher o veterinário responsável pelo atendimento.';
  }

  // A select can't show a value for which it has no option. So a veterinarian who is inactive or
  // not in the list gets an extra one, while an empty value leaves the placeholder.
  return (
    <OptionSelect
      className="c4"
      label="Veterinário responsável"
      placeholder="Selecione o veterinário"
      title="Carregado automaticamente pelo login. Alteração exige administrador/master com senha e fica auditada ao salvar/finalizar."
      value={value}
      error={error || explainMissing()}
      disabled={readOnly || !mayChange}
      onChange={change}
    >
      {(isMissing || former) && value && (
        <option value={value}>
          {former ? `${former.fullName} (inativo) — ${former.crmv}` : 'Não cadastrado como veterinário'}
        </option>
      )}
      {veterinarians.map(({ id, fullName, crmv }) => (
        <option key={id} value={id}>
          {fullName} — {crmv}
        </option>
      ))}
    </OptionSelect>
  );
}

/** Only a clinic that keeps stock in several places has to say from where the visit takes it. */
function ConsumptionField({ open: { form } }: { open: OpenEncounter }) {
  const { result: places = [] } = useLiveQuery(useCallback(() => stockLocationsRepository.listActive(), []));
  // Runs once, when the field mounts. The list above is live, so a place stored by this call turns
  // up without being asked for again.
  useEffect(() => {
    // Without the clinic's own place the field stays hidden, and the visit takes stock from everywhere.
    catalogUseCases.stockLocations.ensureDefault().catch(() => {});
  }, []);
  const field = form.field('consumptionLocationId');
  // A colleague's car, which this device doesn't know: the visit takes from it all the same.
  const ids = [...new Set([...places.map(({ id }) => id), field.value])].filter(Boolean);
  // One known place and no choice give a single id, and the field is hidden; the same place plus
  // another id in the form give two, and it shows. This return has to stay below the hooks, which
  // must run on every render.
  if (ids.length < 2) return null;
  return (
    <OptionSelect
      {...field}
      className="c4"
      label="Estoque (consumo)"
      placeholder="Todos os locais (padrão)"
      options={ids.map((id) => ({ value: id, label: nameStockPlace(id, places) }))}
    />
  );
}

interface TagsFieldProps {
  open: OpenEncounter;
  /**
   * Taken from the hook's own return type, so it follows when the hook changes.
   */
  tags: ReturnType<typeof useVisitOptions>['tags'];
}

function TagsField({ open: { form, isClosed }, tags }: TagsFieldProps) {
  const [isPicking, setIsPicking] = useState(false);
  // The tags are an array that is replaced and not changed in place: removing one hands on a
  // filtered copy. Each tag is also the key of its chip, so none may occur twice.
  const { value: chosen, onChange } = form.field('tags');
  return (
    <div className="encounter-tags">
      <span className="erp-field__label">Etiquetas</span>
      {chosen.map((tag) => (
        <Chip
          key={tag}
          removeLabel={`Remover etiqueta ${nameTag(tag)}`}
          onRemove={isClosed ? undefined : () => onChange(chosen.filter((other) => other !== tag))}
        >
          {nameTag(tag)}
        </Chip>
      ))}
      {chosen.length === 0 && (
        <span className="muted">{isClosed ? '—' : 'Nenhuma etiqueta selecionada'}</span>
      )}
      {!isClosed && (
        <Button size="sm" tone="ghost" onClick={() => setIsPicking(true)}>
          {chosen.length > 0 ? 'Editar etiquetas' : 'Selecionar etiquetas'}
        </Button>
      )}
      {isPicking && (
        <TagPickerDialog
          tags={tags}
          selected={chosen}
          onConfirm={(next) => {
            // The confirmed list replaces the whole selection. Closing the dialog in any other way
            // leaves the form as it was.
            onChange(next);
            setIsPicking(false);
          }}
          onClose={() => setIsPicking(false)}
        />
      )}
    </div>
  );
}
