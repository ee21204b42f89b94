/*
 * Saves the visit after a chain of checks, each of which can stop it. `save` looks for a plain
 * refusal and asks for confirmation if there is no animal; `check` tests the margin and lists the
 * vaccinations given; `store` does the saving through `open.saveDraft`. If the vaccinations have a
 * booster error, the dialog opens first and calls `store` itself with the dates.
 */
import { useState } from 'react';
import { useConfirmation } from '@/app/confirmation.ts';
import { attempt, showRefusal } from '@/app/outcomes.ts';
import { encounterWorkspace } from '@/container/encounter-workspace.ts';
import { isOpenEncounterStatus } from '@/encounters/domain/model/status.ts';
import { hasClinicalContent, listFiles } from '@/encounters/workspace/model/encounter-form.ts';
import { findBoosterError, type Vaccination } from '@/encounters/workspace/model/vaccinations.ts';
import { Button, ConfirmDialog, showToast } from '@/ui/index.ts';
import { findMarginRefusal } from '../margin-refusal.ts';
import { BoosterDialog } from './booster-dialog.tsx';
import type { OpenEncounter } from './open-encounter.ts';

/** Stores the visit after asking what a finished note needs: its client, its animals, the next vaccinations. */
export function SaveButton({ open }: { open: OpenEncounter }) {
  const { form, encounter } = open;
  const withoutAnimal = useConfirmation();
  // Covers the checks that run before the form itself is saving; the button shows as busy during
  // either.
  const [isChecking, setIsChecking] = useState(false);
  // Also tells whether the dialog is open: it shows as long as this list isn't empty.
  const [vaccinations, setVaccinations] = useState<readonly Vaccination[]>([]);

  function save() {
    const refusal = findRefusal(open);
    if (refusal) showRefusal(refusal);
    else if (form.form.animalIds.length === 0) withoutAnimal.ask(SAVE_WITHOUT_ANIMAL, check);
    else check();
  }

  async function check() {
    setIsChecking(true);
    const refusal = await findMarginRefusal(open);
    if (refusal) {
      setIsChecking(false);
      return showRefusal(refusal);
    }
    const edited = { opened: form.opened, typed: form.form };
    const given = await attempt(
      () => encounterWorkspace.saveEncounter.listVaccinations({ encounterId: encounter.id, edited }),
      'Erro ao salvar atendimento.',
    );
    setIsChecking(false);
    // An empty list is still truthy, so a visit without vaccinations goes on to be stored. Only a
    // failed attempt, which leaves `given` without a value, ends here with nothing saved.
    if (given && findBoosterError(given)) setVaccinations(given);
    else if (given) await store(given.length > 0);
  }

  async function store(hasVaccinated: boolean, boosters?: Readonly<Record<string, string>>) {
    const saved = await open.saveDraft(boosters);
    // After a refusal the vaccinations are kept, so an open dialog stays open and the dates can be
    // sent again.
    if (!saved) return;
    setVaccinations([]);
    // Somebody closed it meanwhile: the page then says what becomes of the words.
    if (!isOpenEncounterStatus(saved.status)) return;
    showToast(
      hasVaccinated ? 'Atendimento salvo e vacina lançada no histórico do animal.' : 'Atendimento salvo.',
      'success',
    );
  }

  const isSaving = form.saving || isChecking;
  return (
    <>
      <Button loading={isSaving} onClick={save}>
        {isSaving ? 'Salvando…' : 'Salvar'}
      </Button>
      <ConfirmDialog {...withoutAnimal.dialog} tone="primary" />
      {vaccinations.length > 0 && (
        <BoosterDialog
          vaccinations={vaccinations}
          saving={form.saving}
          onSave={(boosters) => store(true, boosters)}
          onClose={() => setVaccinations([])}
        />
      )}
    </>
  );
}

/**
 * The client is required in every case. Without animals, one item, one file or some clinical
 * content is enough to pass, and `save` then asks for confirmation; with none of them the visit is
 * refused outright.
 */
function findRefusal({ form: { form }, items }: OpenEncounter): string | undefined {
  if (!form.clientId.trim()) return 'Selecione um cliente para salvar o atendimento.';
  const hasContent = items.length > 0 || listFiles(form).length > 0 || hasClinicalContent(form);
  return form.animalIds.length === 0 && !hasContent
    ? 'Atendimento sem animal só pode ser salvo quando houver produto, exame, serviço, anexo ou conteúdo clínico.'
    : undefined;
}

/**
 * Stands below its use because it is read only on a click, when the module has long been loaded.
 */
const SAVE_WITHOUT_ANIMAL = {
  title: 'Salvar sem animal?',
  description:
    'Este atendimento não tem animal vinculado (venda/serviço sem animal). Deseja salvar mesmo assim?',
  confirmLabel: 'Salvar sem animal',
  cancelLabel: 'Voltar',
};
