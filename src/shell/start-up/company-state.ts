import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import type { AppState, PatchState } from '@/app/app-state.tsx';
import { subscribeLocalQuery } from '@/app/live-query.ts';
import { companyProfileStore } from '@/container/index.ts';

export function companyState(
  companyProfile: CompanyProfile,
): Pick<AppState, 'companyProfile' | 'companyName'> {
  const companyName = companyProfile.tradeName || companyProfile.legalName || 'Ostrel Vidoda';
  return { companyProfile, companyName };
}

/** A sync cycle may have brought a newer profile. */
export async function rehydrateCompanyProfile(patchState: PatchState): Promise<void> {
  patchState(companyState(await companyProfileStore.reloadCompanyProfile()));
}

/** Other windows and devices change the profile while people work here: its price per kilometre goes into bills. */
export function followCompanyProfile(patchState: PatchState): () => void {
  const readProfile = () => companyProfileStore.readCompanyProfile();
  const { unsubscribe } = subscribeLocalQuery(readProfile, {
    next: (profile) => patchState(companyState(profile)),
  });
  return unsubscribe;
}
