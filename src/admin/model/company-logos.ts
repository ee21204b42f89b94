/*
 * Names the two logo slots of the company profile and tells from what a logo lacks which way its
 * image must still travel: content without a remote address waits for upload, an address without
 * content for download.
 */
import { isNonBlankText } from '@/lib/values.ts';
import type { CompanyLogo } from './company-logo.ts';
import type { CompanyProfile } from './company-profile.ts';

export const COMPANY_PROFILE_ID = 'company_profile';
export const COMPANY_LOGO_SLOTS = ['logoA', 'logoB'] as const satisfies readonly (keyof CompanyProfile)[];
export type CompanyLogoSlot = (typeof COMPANY_LOGO_SLOTS)[number];

export function companyLogoBlobKey(slot: CompanyLogoSlot): string {
  return `company:${COMPANY_PROFILE_ID}:${slot}`;
}

export function isCompanyLogoPendingUpload(
  logo: CompanyLogo | null,
): logo is CompanyLogo & { remoteUrl?: '' } {
  return isNonBlankText(logo?.content) && !isNonBlankText(logo.remoteUrl);
}

/** Another device's logo, of which this one knows only where the server keeps it. */
export function isCompanyLogoPendingDownload(
  logo: CompanyLogo | null,
): logo is CompanyLogo & { content: '' } {
  // A logo with neither content nor an address is pending in neither direction.
  return logo !== null && !logo.content.trim() && [logo.remoteUrl, logo.storageKey].some(isNonBlankText);
}
