import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import type { AppState, PatchState } from '@/app/app-state.tsx';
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
