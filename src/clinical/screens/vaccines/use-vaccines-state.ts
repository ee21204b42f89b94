/*
 * Joins the live vaccinations with the live animals into the one state object that the vaccine
 * screens work on. Records get their booster status first, then pass the filters, and the selected
 * one is picked from what is left. Form, removal and printing are actions on the same state. A
 * separate hook turns the id of a visit into the number shown for it.
 */
import { useCallback, useMemo, useState } from 'react';
import { useAppField, useCurrentUser } from '@/app/app-state.tsx';
import { useConfirmation } from '@/app/confirmation.ts';
import { useFirstShown } from '@/app/first-shown.ts';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useLiveQuery } from '@/app/live-query.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { changeWithUndo, showRefusal } from '@/app/outcomes.ts';
import {
  buildVaccinationDocument,
  type VaccinationDocument,
  type VaccineWithBooster,
} from '@/clinical/model/vaccination-document.ts';
import {
  DEFAULT_VACCINE_FILTERS,
  filterVaccineRecords,
  summarizeVaccineRecords,
  type VaccineFilters,
  withBoosterStatuses,
} from '@/clinical/model/vaccine-list.ts';
import type { VaccineRecord } from '@/clinical/model/vaccine-record.ts';
import { VACCINES } from '@/clinical/widgets/live-vaccines.ts';
import { vacinasUseCases } from '@/container/clinical.ts';
import { encountersRepository } from '@/container/index.ts';
import { veterinarianName } from '@/identity/model/veterinarian.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { ANIMALS } from '@/patients/widgets/live-patients.ts';
import { printHtml } from '@/platform/printing.ts';

/** Without a record it registers a new one. */
interface OpenForm {
  record?: VaccineRecord | undefined;
  /**
   * What was left half typed, handed on when the form comes back.
   */
  typed?: unknown;
}

/**
 * Typed as never, so it can stand in for the vaccinations as well as for the animals until they
 * are read.
 */
const NONE: readonly never[] = [];

/** Data, filters and actions of the vaccinations. */
export function useVaccinesState() {
  const live = useLiveRecords(VACCINES);
  const animals = useLiveRecords(ANIMALS);
  const company = useAppField('companyProfile');
  const { user } = useCurrentUser();
  const confirmation = useConfirmation();
  const [filters, setFilters] = useState(DEFAULT_VACCINE_FILTERS);
  const [selectedId, setSelectedId] = useState<string>();
  const [isOpened, setIsOpened] = useState(false);
  // Null means that no form is open; an empty object is an open form for a new record.
  const [form, setForm] = useState<OpenForm | null>(null);
  const { records: known } = live;

  // While a form is open no lookup is passed, so one left behind does not take the place of what
  // is being typed.
  useFormLeftBehind('vaccine', form ? undefined : VACCINES.getById, (record, typed) =>
    setForm({ record, typed }),
  );

  // Animals not yet read count as an empty list; the statuses are worked out again once they
  // arrive.
  const records = useMemo(
    () => withBoosterStatuses(known ?? NONE, animals.records ?? NONE),
    [known, animals.records],
  );
  const filtered = useMemo(() => filterVaccineRecords(records, filters), [records, filters]);
  const first = useFirstShown(filtered);
  // Looked up among the filtered records, so one that the filters hide gives way to the first
  // shown. The chosen id is kept: the record is selected again when the filters let it through.
  const selected = filtered.find(({ id }) => id === selectedId) ?? first;

  // Shared by certificate and booklet. The professional named here is the user now signed in, not
  // the one responsible in the record.
  function print(document: Pick<VaccinationDocument, 'mode' | 'records' | 'animalName'>) {
    const responsibleProfessional = { fullName: veterinarianName(user), crmv: user?.crmv ?? '' };
    const page = buildVaccinationDocument({ ...document, company, responsibleProfessional });
    if (!printHtml(page, 'width=820,height=700,scrollbars=yes')) {
      showRefusal('Popup bloqueado. Permita popups para imprimir.');
    }
  }

  function remove({ id }: VaccineRecord) {
    return changeWithUndo({
      change: () => vacinasUseCases.removeVaccineRecord.execute(id),
      failed: 'Não foi possível remover o registro. Tente novamente.',
      done: 'Registro removido.',
      undo: () => vacinasUseCases.removeVaccineRecord.undo(id),
      undoFailed: 'Não foi possível desfazer a remoção.',
    });
  }

  // Loading and failure exclude each other, and both end as soon as there are vaccinations: a
  // failed reload leaves the known list on screen.
  return {
    loading: !known && !live.hasFailed,
    hasFailed: live.hasFailed && !known,
    // Both lists are read again, since the booster statuses are derived from both.
    reload: () => Promise.all([live.reload(), animals.reload()]),
    summary: useMemo(() => summarizeVaccineRecords(records), [records]),

    filters,
    filtered,
    updateFilter<Field extends keyof VaccineFilters>(field: Field, value: VaccineFilters[Field]) {
      // Built on the current filters, so two changes made in a row do not overwrite each other.
      setFilters((current) => ({ ...current, [field]: value }));
    },
    clearFilters: () => setFilters(DEFAULT_VACCINE_FILTERS),

    /** There is one whenever the list has any. */
    selected,
    select({ id }: VaccineRecord) {
      setSelectedId(id);
      setIsOpened(true);
    },
    /**
     * Whether somebody asked for it: where it has no place beside the list, it lies over it. Once it is removed, the
     * next one must not lie there under the same buttons.
     */
    isOpened: isOpened && selected?.id === selectedId,
    closeSelected: () => setIsOpened(false),

    form,
    openCreate: () => setForm({}),
    openEdit: (record: VaccineRecord) => setForm({ record }),
    closeForm: () => setForm(null),
    // The record is put into the live list before it is selected, so it can be found there without
    // waiting for the next read. If the filters hide it, the first shown stays selected.
    handleSaved(record: VaccineRecord) {
      live.show(record);
      setSelectedId(record.id);
      setForm(null);
    },

    confirmation,
    // The confirmed action reports success unless the removal comes back as null.
    askRemoval(record: VaccineRecord) {
      confirmation.ask(
        {
          title: 'Remover registro vacinal',
          description:
            'Esta ação remove o registro selecionado do histórico local. Confirme apenas se o lançamento foi feito incorretamente.',
          confirmLabel: 'Remover registro',
        },
        async () => (await remove(record)) !== null,
      );
    },

    printCertificate(record: VaccineWithBooster) {
      print({ mode: 'single', records: [record], animalName: record.animalName });
    },
    /** All of the animal's records, whatever the filters hide; the oldest first. */
    printBooklet({ animalId, animalName }: VaccineRecord) {
      // Starts from all records, not the filtered ones. filter makes a new array, so the sorting
      // in place leaves the shared list in its order.
      const ofAnimal = records
        .filter((record) => record.animalId === animalId)
        .sort((a, b) => compareCodeUnits(a.appliedAt, b.appliedAt));
      print({ mode: 'animal', records: ofAnimal, animalName });
    },
  };
}

export type VaccinesState = ReturnType<typeof useVaccinesState>;

/** The number of the visit in which the vaccine was given; its id until the visit is read, or when it has none. */
export function useEncounterNumber(encounterId: string | null): string {
  // Made anew only when the id changes, so a mere render does not hand over a different query.
  // Without an id the repository is not asked.
  const read = useCallback(
    async () => (encounterId ? await encountersRepository.getById(encounterId) : undefined),
    [encounterId],
  );
  const { result } = useLiveQuery(read);
  // An empty number also falls through to the id, which "??" would not do. With id "e1" and number
  // "" it shows "e1"; without an id, "Registro avulso".
  return result?.encounterNumber || encounterId || 'Registro avulso';
}
