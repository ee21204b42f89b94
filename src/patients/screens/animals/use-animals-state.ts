/*
 * Joins the live animals and clients with the filters, the selection and the open dialog, and
 * hands the screen one object of values and actions. Records pass through filterAnimals into the
 * shown list, and the effective selection is derived from that list at each render. One refusal,
 * worked out from the user's permissions, holds back both the forms and the record of a death.
 */
import { useMemo, useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { useConfirmation } from '@/app/confirmation.ts';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { changeWithUndo, showRefusal } from '@/app/outcomes.ts';
import { animalsUseCases } from '@/container/patients.ts';
import type { Animal, AnimalStatus } from '@/patients/model/animal.ts';
import { normalizeOptionList } from '@/patients/model/animal-catalogs.ts';
import {
  type AnimalFilters,
  countAnimals,
  DEFAULT_ANIMAL_FILTERS,
  filterAnimals,
} from '@/patients/model/animal-list.ts';
import { findAnimalRefusal } from '@/patients/model/edit-permissions.ts';
import { ANIMALS, CLIENTS } from '@/patients/widgets/live-patients.ts';
import { showToast } from '@/ui/index.ts';

/**
 * One shared empty array: a new [] at each render would change the dependencies of the useMemo
 * calls below and run them again while records are missing.
 */
const NONE: readonly never[] = [];

/** What lies over the list; a form without an animal registers a new one. */
type OpenDialog =
  { kind: 'record'; animalId: string } | { kind: 'form'; animal?: Animal | undefined; typed?: unknown };

/** Data, filters and actions of the animals screen. */
export function useAnimalsState() {
  const { permissions: userPermissions } = useCurrentUser();
  const confirmation = useConfirmation();
  const liveAnimals = useLiveRecords(ANIMALS);
  const liveClients = useLiveRecords(CLIENTS);
  const clients = liveClients.records ?? NONE;
  // Not before their owners are known: the list would begin by calling each of them unknown.
  const records = liveClients.records && liveAnimals.records;
  // Also empty while only one of the two readings has arrived; `loading` tells that apart from a
  // clinic without animals.
  const animals = records ?? NONE;
  const [filters, setFilters] = useState(DEFAULT_ANIMAL_FILTERS);
  // The last pick, which the filters may have hidden since. The returned selectedId then falls
  // back to the first filtered row and leaves this state alone, so the pick returns once the
  // filters let it through.
  const [selectedId, setSelectedId] = useState<string>();
  const [dialog, setDialog] = useState<OpenDialog | null>(null);
  const filtered = useMemo(() => filterAnimals(animals, filters), [animals, filters]);
  const hasFailed = liveAnimals.hasFailed || liveClients.hasFailed;

  // Undefined takes the place of the lookup while a dialog is open or the records are missing,
  // because the callback replaces whatever dialog is set.
  useFormLeftBehind('animal', dialog || !records ? undefined : ANIMALS.getById, (animal, typed) =>
    setDialog({ kind: 'form', animal, typed }),
  );

  const refusal = findAnimalRefusal(userPermissions);

  function openForm(animal?: Animal) {
    if (refusal) showRefusal(refusal);
    else setDialog({ kind: 'form', animal });
  }

  // Serves both directions: markDeceased sets 'obito' through it, and the undo sends the earlier
  // status back.
  function changeStatus(animalId: string, status: AnimalStatus) {
    return animalsUseCases.changeAnimalStatus.execute({ animalId, status, userPermissions });
  }

  function markDeceased({ id, name }: Animal) {
    return changeWithUndo({
      change: () => changeStatus(id, 'obito'),
      failed: (message) => `Erro: ${message}`,
      done: `Óbito de ${name} registrado.`,
      // Restores the previousStatus handed to the undo, not the status of the animal that
      // markDeceased was called with.
      undo: ({ previousStatus }) => changeStatus(id, previousStatus),
      undoFailed: 'Não foi possível desfazer o registro do óbito.',
    });
  }

  return {
    animals,
    clients,
    clientsById: useMemo(() => new Map(clients.map((client) => [client.id, client])), [clients]),
    loading: !records && !hasFailed,
    hasFailed,
    // Both are read again because the list stays empty if either is missing.
    reload: () => Promise.all([liveAnimals.reload(), liveClients.reload()]),

    filters,
    filtered,
    metrics: useMemo(() => countAnimals(animals), [animals]),
    /** Those that the filters could find. */
    breeds: useMemo(() => normalizeOptionList(animals.map(({ breed }) => breed)), [animals]),
    species: useMemo(() => normalizeOptionList(animals.map(({ species }) => species)), [animals]),
    updateFilter<Field extends keyof AnimalFilters>(field: Field, value: AnimalFilters[Field]) {
      // Merges into the current filters, so two changes made before the next render both count.
      setFilters((current) => ({ ...current, [field]: value }));
    },
    clearFilters: () => setFilters(DEFAULT_ANIMAL_FILTERS),

    selectedId: filtered.some(({ id }) => id === selectedId) ? selectedId : filtered[0]?.id,
    select: ({ id }: Animal) => setSelectedId(id),

    dialog,
    closeDialog: () => setDialog(null),
    confirmation,
    // The wrapper drops its arguments: as a click handler, openForm itself would take the event
    // for the animal to edit.
    openCreate: () => openForm(),
    openEdit: openForm,
    openRecord({ id }: Animal) {
      setSelectedId(id);
      setDialog({ kind: 'record', animalId: id });
    },
    handleSaved(animal: Animal) {
      // Told by the dialog that was open: a form with an animal was an edit, one without it a
      // registration.
      const isEdited = dialog?.kind === 'form' && dialog.animal;
      liveAnimals.show(animal);
      setSelectedId(animal.id);
      setDialog(null);
      showToast(isEdited ? 'Animal atualizado.' : 'Animal cadastrado.', 'success');
    },
    // Refuses before anything is closed or asked. The change itself is only handed over as the
    // callback of the question.
    handleMarkDeceased(animal: Animal) {
      if (refusal) return showRefusal(refusal);
      setDialog(null);
      confirmation.ask(
        {
          title: `Registrar óbito de ${animal.name}?`,
          description:
            'Esta ação altera o status para óbito e preserva o histórico clínico e vacinal do animal.',
          confirmLabel: 'Confirmar óbito',
        },
        () => markDeceased(animal),
      );
    },
  };
}

export type AnimalsScreenState = ReturnType<typeof useAnimalsState>;
