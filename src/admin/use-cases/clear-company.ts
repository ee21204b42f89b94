/*
 * Hands the caller's permissions to `requireCompanyRight` before the store goes back to the
 * default profile, and answers with the profile that the store then holds, so the caller need not
 * load it again.
 */
import { answer } from '@/lib/refusal.ts';
import type { CompanyProfileStore } from './company-profile-store.ts';
import { requireCompanyRight } from './save-company.ts';

/** Removes the clinic's data and its logos, on all devices. */
export class ClearCompanyUseCase {
  private readonly company: Pick<CompanyProfileStore, 'clearCompanyProfile'>;

  constructor(company: Pick<CompanyProfileStore, 'clearCompanyProfile'>) {
    this.company = company;
  }

  execute({ userPermissions }: { userPermissions: readonly string[] }) {
    return answer(async () => {
      requireCompanyRight(userPermissions);
      return { profile: await this.company.clearCompanyProfile() };
    });
  }
}
