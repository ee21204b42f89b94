/*
 * Saves edits to the company profile for users who hold the right to make them. The permission
 * check comes first, inside the callback given to `answer`, so a refusal takes the same way out as
 * a failed save.
 */
import { can } from '@/identity/model/permission-checks.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import { applyCompanyForm, type CompanyForm } from '../model/company-form.ts';
import type { CompanyProfileStore } from './company-profile-store.ts';

interface SaveCompanyInput {
  /** What the user typed or chose, and nothing else. */
  changes: Partial<CompanyForm>;
  userPermissions: readonly string[];
}

export class SaveCompanyUseCase {
  private readonly company: Pick<CompanyProfileStore, 'changeCompanyProfile'>;

  constructor(company: Pick<CompanyProfileStore, 'changeCompanyProfile'>) {
    this.company = company;
  }

  execute({ changes, userPermissions }: SaveCompanyInput) {
    return answer(async () => {
      requireCompanyRight(userPermissions);
      // The form goes in as a function, so the changes are applied to the profile that the store
      // hands over, not to a copy the screen read earlier.
      return {
        profile: await this.company.changeCompanyProfile((stored) => applyCompanyForm(stored, changes)),
      };
    });
  }
}

export function requireCompanyRight(permissions: readonly string[]): void {
  if (!can({ permissions }, 'empresa.profile.update'))
    refuse('Permissão insuficiente para alterar os dados da empresa.');
}
