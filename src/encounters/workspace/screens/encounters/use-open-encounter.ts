import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { resolveCompanyKmRate } from '@/admin/model/company-profile.ts';
import { useAppField, useCurrentUser } from '@/app/app-state.tsx';
import type { Confirmation } from '@/app/confirmation.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { attempt } from '@/app/outcomes.ts';
import { type EditedForm, type RecordForm, useRecordForm } from '@/app/record-form.ts';
import { encounterWorkspace } from '@/container/encounter-workspace.ts';
import { authService, encountersRepository } from '@/container/index.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { RESPONSIBLE_CHANGE_PERMISSION } from '@/encounters/domain/model/responsible-change.ts';
import { isOpenEncounterStatus } from '@/encounters/domain/model/status.ts';
import { computeEditorTotals } from '@/encounters/workspace/model/editor-totals.ts';
import {
  closeForm,
  type EncounterForm,
  encounterToForm,
  loadUntouched,
  pickFiles,
  reopenForm,
} from '@/encounters/workspace/model/encounter-form.ts';
import { useStepUp } from '@/identity/widgets/step-up.tsx';
import type { FieldErrors } from '@/lib/refusal.ts';
import { ANIMALS } from '@/patients/widgets/live-patients.ts';
import type { OpenEncounter } from './editor/open-encounter.ts';
import type { Reopening } from './use-reopen.ts';

interface OpenEncounterOptions {
  encounter: Encounter;
  items: readonly EncounterItem[];
  /** What was typed before the visit was left without a save. */
  typed?: unknown;
  confirmation: Confirmation;
  reopening: Reopening;
  onClose: () => void;
}

/** The visit's form over what is stored of it, which other people go on changing. */
export function useOpenEncounter(options: OpenEncounterOptions): OpenEncounter {
  const { encounter, items, typed, confirmation, reopening, onClose } = options;
  const { userId, user, permissions } = useCurrentUser();
  const requireStepUp = useStepUp();
  const kmRate = resolveCompanyKmRate(useAppField('companyProfile'));
  const allAnimals = useLiveRecords(ANIMALS).records;
  const [isNumbered, setIsNumbered] = useState(false);
  // Saved a moment ago, it is read as a draft once more: leaving it then would keep or discard it as one.
  const isDraft = !encounter.encounterNumber && !isNumbered;
  const isClosed = !isOpenEncounterStatus(encounter.status);

  const draft = useRecordForm({
    name: 'encounters',
    id: encounter.id,
    createForm: () => reopenForm(encounter, typed),
    typed,
    staysOpen: true,
    // It is in no list: only its form leads back to it.
    isBegun: isDraft,
  });
  const form = isClosed ? readOnly(draft, encounter) : draft;
  // Of a closed visit what is stored: a discount that waits for its reopening takes nothing off the bill.
  const { animalIds, discountAmount, discountType, kmRidden } = form.form;

  const savedAt = useRef('');
  const follow = useEffectEvent((stored: Encounter) => {
    // A reading that began before the save would put the old text back.
    if (stored.updatedAt >= savedAt.current) draft.countAsLoaded(loadUntouched(stored, draft));
  });
  useEffect(() => follow(encounter), [encounter]);

  async function saveDraft(boosters?: Readonly<Record<string, string>>) {
    const changesResponsible = !isDraft && draft.changes.responsibleUserId !== undefined;
    if (changesResponsible && !authService.hasFreshReauth(RESPONSIBLE_CHANGE_PERMISSION)) {
      const reason = `alterar veterinário responsável do atendimento ${encounter.encounterNumber}`;
      if (!(await requireStepUp(reason))) return null;
    }
    const store = async (_changes: object, edited: EditedForm<EncounterForm>) => {
      const result = await encounterWorkspace.saveEncounter.execute({
        encounterId: encounter.id,
        edited,
        boosters,
        kmRate,
        actor: { id: userId, login: user?.login },
        vaccinatedBy: user,
        userPermissions: permissions,
        actorRoleCodes: user?.roleCodes ?? [],
        hasFreshReauth: authService.hasFreshReauth(RESPONSIBLE_CHANGE_PERMISSION),
      });
      if (!result.success && result.errors) await countAsRead(result.errors);
      return result;
    };
    // What was written while somebody else closed the visit isn't stored: it waits for the visit to be reopened.
    const saved = await draft.save(
      store,
      'Erro ao salvar atendimento.',
      (changes, { encounter: { status } }) => (isOpenEncounterStatus(status) ? changes : pickFiles(changes)),
    );
    if (!saved) return null;
    savedAt.current = saved.encounter.updatedAt;
    setIsNumbered(true);
    return saved.encounter;
  }

  /** The other person's text shows at its field: what is saved next has been written in its knowledge. */
  async function countAsRead(errors: FieldErrors) {
    const stored = await encountersRepository.getById(encounter.id);
    if (!stored) return;
    const read = Object.entries(encounterToForm(stored)).filter(([field]) => errors[field]);
    draft.countAsLoaded(Object.fromEntries(read));
  }

  function close() {
    draft.forget();
    onClose();
  }

  async function discard() {
    const actor = { id: userId, login: user?.login };
    const discarded = await attempt(
      () => encounterWorkspace.discardDraft.execute(encounter.id, actor),
      'Não foi possível descartar o rascunho.',
    );
    if (discarded) close();
    return discarded !== null;
  }

  return {
    encounter,
    items,
    form,
    animals: useMemo(
      () =>
        animalIds
          .map((id) => allAnimals?.find((animal) => animal.id === id))
          .filter((animal) => animal !== undefined),
      [allAnimals, animalIds],
    ),
    isClosed,
    totals: useMemo(
      () => computeEditorTotals(encounter, items, { discountAmount, discountType, kmRidden }, kmRate),
      [encounter, items, discountAmount, discountType, kmRidden, kmRate],
    ),
    saveDraft,
    reopen: reopening.isOffered(encounter) ? () => reopening.ask(encounter) : undefined,
    close,
    leave() {
      if (draft.saving) return;
      const isTouched = Object.keys(draft.changes).length > 0 || items.length > 0;
      if (isDraft && isTouched) confirmation.ask(DISCARD_DRAFT, discard);
      else if (isDraft) discard();
      else if (draft.hasChanges) confirmation.ask(LEAVE_UNSAVED, close);
      else close();
    },
  };
}

const DISCARD_DRAFT = {
  title: 'Descartar rascunho?',
  description:
    'Este atendimento ainda não foi salvo (rascunho, sem número). Ao descartar, os itens lançados são perdidos e nada fica registrado — nenhuma numeração é consumida.',
  confirmLabel: 'Descartar rascunho',
  runningLabel: 'Descartando…',
  cancelLabel: 'Voltar',
};

const LEAVE_UNSAVED = {
  title: 'Sair sem salvar?',
  description: 'O que você digitou desde o último salvamento será perdido.',
  confirmLabel: 'Sair sem salvar',
  cancelLabel: 'Continuar no atendimento',
};

function readOnly(draft: RecordForm<EncounterForm>, encounter: Encounter): RecordForm<EncounterForm> {
  const form = closeForm(encounter, draft.form);
  return {
    ...draft,
    form,
    field: (name) => ({
      ...draft.field(name),
      value: form[name],
      error: undefined,
      readOnly: true,
      // A number's field that still has the cursor would write the stored one over what waits to be saved.
      onChange: () => {},
    }),
  };
}
