import { textOr } from '@/lib/stored-values.ts';
import { asPlainObject, isPlainObject, type PlainObject, pickFields } from '@/lib/values.ts';
import { isOwnNewer } from '@/sync/model/record-parts.ts';
import { hasSeenAny } from '@/sync/model/version-stamps.ts';
import { type CompanyLogo, normalizeCompanyLogo } from './company-logo.ts';
import { COMPANY_LOGO_SLOTS, type CompanyLogoSlot, isCompanyLogoPendingUpload } from './company-logos.ts';
import type { CompanyProfile } from './company-profile.ts';

export const LOGO_SYNC_MAX_COMBINED_BYTES = 1_500_000;

/**
 * The profile as it goes to the server. The images travel as files of their own. A record that is still too long
 * leaves its logos out, and the server keeps those it has; null would remove them.
 */
export function buildCompanySyncPayload(profile: CompanyProfile): object {
  const { logoA, logoB, ...rest } = profile;
  const payload = { ...rest, logoA: withoutContent(logoA), logoB: withoutContent(logoB) };
  const byteLength = new TextEncoder().encode(JSON.stringify(payload)).length;
  return byteLength > LOGO_SYNC_MAX_COMBINED_BYTES ? rest : payload;
}

/** Earlier versions of the program know the later profile alone. */
export function isOutdatedProfile(pulled: PlainObject, own: CompanyProfile): boolean {
  const updatedAt = textOr(pulled['updatedAt']);
  return updatedAt === '' || (updatedAt <= own.updatedAt && !hasSeenAny(pulled));
}

/** A profile says nothing of a logo that it leaves out, or that nobody can fetch yet. */
export function addKnownLogos(pulled: PlainObject, own: CompanyProfile): PlainObject {
  const isStamped = hasSeenAny(pulled);
  // The server may lack only the address of this device's own logo: taken for known, it would never be sent again.
  const isOutdated = (slot: CompanyLogoSlot) =>
    isPlainObject(pulled[slot]) && isOwnNewer(own, pulled, [slot]);
  const unsaid = COMPANY_LOGO_SLOTS.filter((slot) =>
    isStamped
      ? pulled[slot] !== null && normalizeCompanyLogo(pulled[slot]) === null && !isOutdated(slot)
      : mergePulledLogo(pulled[slot], own[slot]) === own[slot],
  );
  const stamps = { ...asPlainObject(pulled['fieldHlc']), ...pickFields(asPlainObject(own.fieldHlc), unsaid) };
  return { ...pulled, ...pickFields(own, unsaid), ...(isStamped && { fieldHlc: stamps }) };
}

/** `pulled` is the slot of the server's record: absent when the record left its logos out, null when removed. */
export function mergePulledLogo(pulled: unknown, own: CompanyLogo | null): CompanyLogo | null {
  const logo = normalizeCompanyLogo(pulled);
  // No other device has this image yet.
  if (isCompanyLogoPendingUpload(own)) return logo && isUploadedAfter(own, logo) ? logo : own;
  if (logo === null) return pulled === null ? null : own;
  const isSameImage = logo.storageKey === own?.storageKey && logo.updatedAt === own?.updatedAt;
  // Without a network the image could not be fetched again.
  return isSameImage && !logo.content ? { ...logo, content: own?.content ?? '' } : logo;
}

function isUploadedAfter(own: CompanyLogo, { storageKey, remoteUrl, updatedAt }: CompanyLogo): boolean {
  return Boolean(storageKey || remoteUrl) && updatedAt > own.updatedAt;
}

function withoutContent(logo: CompanyLogo | null): Omit<CompanyLogo, 'content'> | null {
  if (logo === null) return null;
  const { content: _sentAsFile, ...rest } = logo;
  return rest;
}
