import { useCallback } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { leaveForm, useConfirmation } from '@/app/confirmation.ts';
import { useLiveQuery } from '@/app/live-query.ts';
import { useRecordForm } from '@/app/record-form.ts';
import { createAdmissionForm, readAdmission } from '@/clinical/model/admission-form.ts';
import { isBedOccupied, validateHospitalizationAdmission } from '@/clinical/model/hospitalization.ts';
import { hospitalizations, stayBilling } from '@/container/clinical.ts';
import { encountersRepository } from '@/container/index.ts';
import { isRootEncounter } from '@/encounters/domain/model/animal-group.ts';
import { type Encounter, isListedEncounter } from '@/encounters/domain/model/encounter.ts';
import { refuseErrors } from '@/lib/refusal.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { type HospitalState, tell } from './use-hospital-state.ts';

/** An animal that is being admitted; its visit is opened first, since it bills the stay. */
export function useAdmissionForm(screen: HospitalState, typed: unknown) {
  const { user } = useCurrentUser();
  const { places } = screen;
  const confirmation = useConfirmation();
  const form = useRecordForm({
    name: 'admission',
    createForm: () => createAdmissionForm(places, screen.stays, user?.crmv ? user.fullName : ''),
    typed,
  });

  /** Free when it was proposed: nobody reads a field again that was filled all along. */
  function refuseTakenBed() {
    const { bedId } = form.form;
    if (bedId !== form.opened.bedId || !isBedOccupied(bedId, screen.stays)) return;
    // Chosen again, it is meant: a mare shares the stall with her foal.
    form.countAsLoaded({ bedId: '' });
    refuseErrors({ bedId: 'A baia proposta acabou de ser ocupada. Escolha de novo.' });
  }

  async function openStay() {
    refuseTakenBed();
    const input = readAdmission(form.form, places);
    const { ward: wardId, bed: bedId, ...errors } = validateHospitalizationAdmission(input);
    refuseErrors({ ...errors, wardId, bedId });
    // Before anything is opened: each refusal would otherwise leave one more numbered visit.
    await hospitalizations.assertMayAdmit(input.animalId);
    const opened = await stayBilling.openEncounter(input, { id: user?.id ?? '', login: user?.login });
    if (!opened.success) return opened;
    const { id: encounterId, encounterNumber } = opened.encounter;
    let isAdmitted = false;
    try {
      const admitted = await hospitalizations.admit({ ...input, encounterId, encounterNumber });
      isAdmitted = admitted.success;
      return admitted.success ? { ...admitted, encounterNumber, isNew: opened.isNew } : admitted;
    } finally {
      // The next try finds the visit.
      if (!isAdmitted) form.update({ encounterId, encounterNumber });
    }
  }

  return {
    ...form,
    selectAnimal(animal: Animal | null) {
      form.update({
        animalId: animal?.id ?? '',
        animalName: animal?.name ?? '',
        clientId: animal?.clientId ?? '',
        clientName: animal?.clientName ?? '',
        encounterId: '',
        encounterNumber: '',
      });
    },
    link(encounter: Encounter | null) {
      form.update({
        encounterId: encounter?.id ?? '',
        encounterNumber: encounter?.encounterNumber ?? '',
      });
    },
    async admit() {
      const admitted = await form.save(openStay, 'Falha ao admitir internação.');
      if (!admitted) return;
      const { encounterNumber, isNew } = admitted;
      tell(
        `Internação registrada no atendimento ${encounterNumber}${isNew ? ', aberto automaticamente para esta internação' : ''}.`,
      );
      screen.handleAdmitted(admitted.stay);
    },
    close: () => leaveForm(form, confirmation, screen.closeAdmission),
    confirmation,
  };
}

export type AdmissionFormState = ReturnType<typeof useAdmissionForm>;

const MAX_ENCOUNTERS = 10;

/** The animal's last visits; of one to several animals only the whole, since no bill shows the lines of a part. */
export function useLinkableEncounters(animalId: string): readonly Encounter[] | undefined {
  const list = useCallback(async () => {
    const encounters = await encountersRepository.listByAnimal(animalId);
    return encounters
      .filter((encounter) => isListedEncounter(encounter) && isRootEncounter(encounter))
      .sort((a, b) => compareCodeUnits(b.encounterDate, a.encounterDate))
      .slice(0, MAX_ENCOUNTERS);
  }, [animalId]);
  return useLiveQuery(list).result;
}
