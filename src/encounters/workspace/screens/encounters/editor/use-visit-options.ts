/*
 * Offers a visit its tags and places, and edits the clinic's lists behind them. Both lists get the
 * same add, rename and remove, which store the change, take the returned catalogs into state and
 * then adjust the form where its own choice is concerned. What is offered joins the clinic's
 * entries with the form's, so a choice that has left the clinic's list can still be shown.
 */
import { useMemo, useState } from 'react';
import { attempt } from '@/app/outcomes.ts';
import type { RecordForm } from '@/app/record-form.ts';
import { encounterWorkspace } from '@/container/encounter-workspace.ts';
import { persistedValues } from '@/container/index.ts';
import type { EncounterForm } from '@/encounters/workspace/model/encounter-form.ts';
import {
  type AnimalCatalogs,
  defaultAnimalCatalogs,
  normalizeOptionList,
} from '@/patients/model/animal-catalogs.ts';
import { isSameOption } from '@/patients/model/animal-options.ts';

/**
 * Named after `add`, but the results of `rename` and `remove` have to fit it as well, because
 * `change` runs all three.
 */
type Change = ReturnType<typeof encounterWorkspace.optionLists.add>;

/** The clinic's lists as this window holds them. */
export function readVisitCatalogs(): AnimalCatalogs {
  return persistedValues.readPersistedValue('oeq.animais.catalogs', defaultAnimalCatalogs());
}

/** The tags and places that the visit chooses from; the form follows when its own choice is renamed or goes. */
export function useVisitOptions({ form: { tags, location }, update }: RecordForm<EncounterForm>) {
  // Given as a function, so the stored lists are read on the first render and not on each one.
  // From then on `change` brings the new ones.
  const [catalogs, setCatalogs] = useState(readVisitCatalogs);
  const offeredTags = useMemo(
    () => normalizeOptionList([...catalogs.encounterTags, ...tags]),
    [catalogs, tags],
  );
  const offeredLocations = useMemo(
    () => normalizeOptionList([...catalogs.locations, location]),
    [catalogs, location],
  );

  // A failed edit comes back as null: the catalogs stay as they were and the answer is `false`,
  // which keeps callers from touching the form.
  async function change(edit: () => Change): Promise<boolean> {
    const changed = await attempt(edit, 'Não foi possível alterar a lista.');
    if (changed) setCatalogs(changed.catalogs);
    return changed !== null;
  }

  function editorOf(
    kind: 'encounterTags' | 'locations',
    offered: readonly string[],
    follow: (from: string, to: string) => Partial<EncounterForm>,
  ) {
    const { optionLists } = encounterWorkspace;
    return {
      options: offered,
      // A blank value answers `false` without an edit. The form is left alone: ticking or choosing
      // the new entry is up to the caller.
      onAdd: async (value: string) =>
        value.trim() !== '' && change(() => optionLists.add(kind, value, offered)),
      async onRename(from: string, to: string) {
        // The blank name is tested first, so nothing is sent for it. The form follows after the
        // list has changed, otherwise a refused rename would leave the visit with a name the list
        // lacks.
        if (!to.trim() || !(await change(() => optionLists.rename(kind, { from, to }, offered))))
          return false;
        update(follow(from, to.trim()));
        return true;
      },
      async onRemove(value: string) {
        const isRemoved = await change(() => optionLists.remove(kind, value));
        // A visit keeps its tags, and goes on offering them.
        if (isRemoved && kind === 'locations') update(follow(value, ''));
        return isRemoved;
      },
    };
  }

  return {
    tags: editorOf('encounterTags', offeredTags, (from, to) => ({
      tags: tags.map((tag) => (isSameOption(from)(tag) ? to : tag)),
    })),
    locations: editorOf('locations', offeredLocations, (from, to) => ({
      location: isSameOption(from)(location) ? to : location,
    })),
  };
}

export type VisitOptions = ReturnType<typeof useVisitOptions>;
