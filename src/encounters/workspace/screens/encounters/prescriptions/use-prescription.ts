/*
 * Holds a prescription while it is written: it joins the visit on screen, the live records and the
 * earlier visits, works out each animal's weight and keeps the form. Issuing runs in a fixed
 * order: save, open the print window once the form is accepted, report, close the dialog, print.
 * The dialog and its sections read all they show from the state returned here, and isReady tells
 * them when the earlier visits have been read.
 */
import { useCallback } from 'react';
import { useAppField, useCurrentUser } from '@/app/app-state.tsx';
import { useLiveQuery } from '@/app/live-query.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { useRecordForm } from '@/app/record-form.ts';
import { PRODUCTS } from '@/catalog/widgets/live-catalog.ts';
import { encounterWorkspace } from '@/container/encounter-workspace.ts';
import { encountersRepository } from '@/container/index.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { Prescription } from '@/encounters/domain/model/prescription.ts';
import { prescribeFor } from '@/encounters/workspace/model/drug-suggestions.ts';
import { readWeightOfVisit, withWeightOfVisit } from '@/encounters/workspace/model/encounter-form.ts';
import { withLastWeight } from '@/encounters/workspace/model/last-weighing.ts';
import { listPastEncounters } from '@/encounters/workspace/model/past-encounters.ts';
import {
  createPrescriptionForm,
  type PrescriptionForm,
} from '@/encounters/workspace/model/prescription-form.ts';
import { CLIENTS } from '@/patients/widgets/live-patients.ts';
import { closeWindowQuietly, openPrintWindow } from '@/platform/printing.ts';
import { showToast } from '@/ui/index.ts';
import type { OpenEncounter } from '../editor/open-encounter.ts';
import { printPrescription } from './print-prescription.ts';

/**
 * One shared empty list, so products keeps the same identity from render to render until the
 * records arrive.
 */
const NONE: readonly never[] = [];

interface PrescriptionOptions {
  open: OpenEncounter;
  /** What was typed before the dialog was left without a word. */
  typed?: unknown;
  onIssued: () => void;
}

/** Each visit keeps its own. */
export function keptFormName({ encounter }: OpenEncounter): string {
  // The button looks for an unfinished prescription under this same name, so both must take it
  // from here.
  return `prescription-${encounter.id}`;
}

/** A prescription being written, over the records that it copies. */
export function usePrescription({ open, typed, onIssued }: PrescriptionOptions) {
  const { encounter } = open;
  const visit = open.form.form;
  const earlier = useEarlierVisits(open);
  const animals = open.animals.map((animal) => {
    // Until they are read nobody knows the last weight: the register's would be dosed for.
    const weighed = earlier ? withLastWeight(animal, earlier) : { ...animal, weightKg: null };
    // The visit's weight goes on last, over the last earlier one, so a weighing on screen counts
    // even before the visit is saved.
    return withWeightOfVisit(weighed, visit);
  });
  const { user } = useCurrentUser();
  const company = useAppField('companyProfile');
  const products = useLiveRecords(PRODUCTS).records ?? NONE;
  const client = useLiveRecords(CLIENTS).records?.find(({ id }) => id === visit.clientId);
  const form = useRecordForm<PrescriptionForm>({
    name: keptFormName(open),
    createForm: () => createPrescriptionForm(animals[0]?.id),
    typed,
  });
  const { animalId } = form.form;
  // Falls back to the first animal when the form's id matches none, so animal is undefined only if
  // the visit has no animals.
  const animal = animals.find(({ id }) => id === animalId) ?? animals[0];
  // A colleague took out the horse that it is being written for: the dog beside it would get its 20 mL.
  if (animal && animalId && !visit.animalIds.includes(animalId))
    form.update(({ items }) => prescribeFor(animal, items));

  async function issue() {
    if (!animal || !client) return;
    // Stays null if the form is refused or the browser blocks the window.
    let printWindow: Window | null = null;
    const issued = await form.save(
      () =>
        encounterWorkspace.issuePrescription.execute({
          form: form.form,
          encounterId: encounter.id,
          animal,
          client,
          onAccepted: () => {
            // Opened as soon as the form is accepted and not after the save, since browsers tend
            // to block a window that opens long after the click. A refused form opens none.
            printWindow = openPrintWindow();
          },
        }),
      'Não foi possível emitir a receita.',
    );
    // The form may have been accepted and the storing then failed, which would leave an empty
    // window behind.
    if (!issued) return closeWindowQuietly(printWindow);
    for (const { message } of issued.warnings) showToast(message, 'warning');
    showToast(`Receita ${issued.prescription.prescriptionNumber} emitida.`, 'success');
    // Called before the printing is awaited, so the dialog doesn't stay open for it. If the
    // printing fails, the prescription is issued all the same and can be reprinted.
    onIssued();
    await printPrescription(issued.prescription, company, {
      fileCopy: form.form.fileCopy,
      printWindow,
    });
  }

  return {
    form,
    animals,
    animal,
    isWeighedInVisit: Boolean(animal && readWeightOfVisit(visit, animal.id)),
    isWeightOfRegister: open.animals.some(
      ({ id, weightKg }) => id === animal?.id && weightKg === animal.weightKg,
    ),
    client,
    products,
    isReady: earlier !== undefined,
    veterinarian: user,
    issue,
    // Passes no window, so printPrescription opens one itself, and no fileCopy: the form's
    // checkbox applies only to the prescription being issued.
    reprint: (prescription: Prescription) => printPrescription(prescription, company),
  };
}

/**
 * Gives the earlier visits of all the visit's animals in one list, or undefined until they are
 * first read. That undefined keeps the weights at null and the issue button disabled, so it must
 * not be replaced by an empty list.
 */
function useEarlierVisits({ encounter: { id }, animals }: OpenEncounter): readonly Encounter[] | undefined {
  // Each sync brings the same animals in a new list, which would be a new query.
  const animalIds = animals.map((animal) => animal.id).join('\n');
  // Kept by the visit's id and the joined ids: a text compares by value, so equal animals in a new
  // list leave the query as it is.
  const load = useCallback(async () => {
    const visits = animalIds.split('\n').map(async (animalId) =>
      // The open visit's own weight may just have been taken out.
      listPastEncounters(id, await encountersRepository.listByAnimal(animalId)),
    );
    // The animals are read side by side. A visit that two of them shared can be in the list twice.
    return (await Promise.all(visits)).flat();
  }, [id, animalIds]);
  return useLiveQuery(load).result;
}

export type PrescriptionState = ReturnType<typeof usePrescription>;
