/*
 * Keeps one record form for the clinic's company profile in step with the store and the app state.
 * A save goes through validation, then a step-up question, then the use case, and ends by putting
 * the saved profile into the app state. Reloading and clearing instead replace the form and the
 * app state together. Each new profile in the app state also runs an effect that refreshes the
 * fields nobody has touched, so a profile that arrives while somebody types doesn't cost them
 * their text.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { companyToForm, validateCompanyForm } from '@/admin/model/company-form.ts';
import { COMPANY_PARTS } from '@/admin/model/company-parts.ts';
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { useAppField, useAppStateOperations, useCurrentUser } from '@/app/app-state.tsx';
import { useConfirmation } from '@/app/confirmation.ts';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { attempt } from '@/app/outcomes.ts';
import { textsIn, useRecordForm } from '@/app/record-form.ts';
import { companyUseCases } from '@/container/admin.ts';
import { companyProfileStore } from '@/container/index.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { useStepUp } from '@/identity/widgets/step-up.tsx';
import { focusFirstInvalidField, runAfterTwoFrames, showToast } from '@/ui/index.ts';

/**
 * The rendered form has to carry this id: `save` looks the element up by it to find the first
 * invalid field.
 */
export const COMPANY_FORM_ID = 'company-form';

const readHeldProfile = () => companyToForm(companyProfileStore.loadCompanyProfile());
const PROFILE_ID = 'profile';
/** As other windows and devices have left it. */
const readProfile = () => companyProfileStore.readCompanyProfile();
const findProfile = async () => companyProfileStore.loadCompanyProfile();

/** The clinic's own data, as somebody edits them. */
export function useCompany() {
  const { user, permissions: userPermissions } = useCurrentUser();
  const { setCompanyProfile } = useAppStateOperations();
  const requireStepUp = useStepUp();
  const confirmation = useConfirmation();
  const [isReloading, setIsReloading] = useState(false);
  const form = useRecordForm({
    name: 'company',
    id: PROFILE_ID,
    createForm: readHeldProfile,
    // Too large for what a browser keeps of a form.
    unkept: ['logoA', 'logoB'],
    staysOpen: true,
    shared: textsIn({ getById: readProfile }, PROFILE_ID, companyToForm, COMPANY_PARTS),
  });

  // Text left behind is laid over the profile as the store holds it at that moment. The record
  // that `findProfile` delivered is passed over.
  useFormLeftBehind('company', findProfile, (_profile, typed) => form.open(readHeldProfile(), typed));

  const stored = useAppField('companyProfile');
  // Where somebody types it stays out: a save must not replace what this person never read.
  const loadUntouched = useEffectEvent((profile: CompanyProfile) => {
    // With `logoA` among the changes, the other fields are counted as loaded with the new values
    // and `logoA` is left out.
    const untouched = Object.entries(companyToForm(profile)).filter(([field]) => !(field in form.changes));
    form.countAsLoaded(Object.fromEntries(untouched));
  });
  // The effect event sees the latest `form.changes` without being a dependency, so this runs when
  // the stored profile changes and not at each keystroke.
  useEffect(() => loadUntouched(stored), [stored]);

  /** Drops what was typed. */
  function show(profile: CompanyProfile) {
    // The form is opened here and not left to the effect above, which spares typed fields and so
    // couldn't drop them.
    form.open(companyToForm(profile));
    setCompanyProfile(profile);
  }

  async function reload() {
    setIsReloading(true);
    const profile = await attempt(
      () => companyProfileStore.reloadCompanyProfile(),
      'Falha ao ler o cadastro empresarial.',
    );
    // Comes before the result is looked at, so that a failed read ends the busy state too.
    setIsReloading(false);
    if (!profile) return;
    show(profile);
    showToast('Último snapshot persistido recarregado.');
  }

  async function clear() {
    const cleared = await attempt(
      () => companyUseCases.clearCompany.execute({ userPermissions }),
      'Falha ao limpar o cadastro empresarial.',
    );
    if (!cleared) return;
    show(cleared.profile);
    showToast('Cadastro empresarial limpo com sucesso.');
  }

  return {
    form,
    confirmation,
    isReloading,
    mayChange: can(user, 'empresa.profile.update'),

    async save() {
      // Validation stands before the step-up question: nobody should have to confirm who they are
      // for a form that is then turned down.
      const errors = validateCompanyForm(form.form);
      if (Object.keys(errors).length > 0) {
        form.setErrors(errors);
        showToast('Revise os campos obrigatórios antes de salvar.', 'danger');
        // The errors just set must be rendered first; until then there is no invalid field in the
        // document to focus.
        runAfterTwoFrames(() => focusFirstInvalidField(document.getElementById(COMPANY_FORM_ID)));
        return;
      }
      // Declining ends the save here, with the form and what was typed left as they are.
      if (!(await requireStepUp('salvar dados da empresa'))) return;
      const saved = await form.save(
        (changes) => companyUseCases.saveCompany.execute({ changes, userPermissions }),
        'Falha ao salvar o cadastro empresarial.',
      );
      if (!saved) return;
      setCompanyProfile(saved.profile);
      showToast('Cadastro empresarial salvo com sucesso.', 'success');
    },

    askToReload() {
      // With nothing typed there is nothing to lose, so it reloads without a question. `void` lets
      // go of the promise, so the method returns nothing on either path.
      if (!form.hasChanges) return void reload();
      confirmation.ask(
        {
          title: 'Descartar alterações não salvas?',
          description: 'O que você digitou desde o último save será perdido.',
          confirmLabel: 'Descartar e atualizar',
        },
        reload,
      );
    },

    // Asks even when the form has no changes, because this removes the stored profile and not just
    // typed text.
    askToClear() {
      confirmation.ask(
        {
          title: 'Limpar cadastro empresarial?',
          description:
            'O cadastro da empresa e as logomarcas serão removidos. Esta ação não pode ser desfeita.',
          confirmLabel: 'Limpar',
          runningLabel: 'Limpando...',
        },
        clear,
      );
    },
  };
}
