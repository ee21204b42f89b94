import { type RecordParts, takeFrom } from '@/sync/model/record-parts.ts';
import { COMPANY_LOGO_SLOTS, isCompanyLogoPendingUpload } from './company-logos.ts';
import type { CompanyProfile } from './company-profile.ts';
import { mergePulledLogo } from './company-sync.ts';

/** One person enters the new Pix key while another corrects the address. Each logo is a part of its own. */
export const COMPANY_PARTS: RecordParts = {
  entries: ['fieldOrigins'],
  texts: [],
  joinedTexts: ['notes', 'footerText'],
  together: [
    ['pixKey', 'pixKeyType'],
    [
      ...['zipCode', 'street', 'streetNumber', 'complement', 'district'],
      ...['city', 'stateCode', 'stateName', 'ibgeCode', 'addressCode'],
    ],
  ],
};

export function keepLogos(
  merged: CompanyProfile,
  { own, servers }: { own: CompanyProfile; servers: CompanyProfile },
): CompanyProfile {
  return COMPANY_LOGO_SLOTS.reduce((profile, slot) => {
    const [stamp = '', serversStamp = ''] = [own.fieldHlc?.[slot], servers.fieldHlc?.[slot]];
    const isPending = isCompanyLogoPendingUpload(own[slot]);
    // The server may have another logo only because this device's waits for its upload.
    const isReplaced = isPending && serversStamp > stamp;
    const logo = mergePulledLogo(profile[slot], isReplaced ? null : own[slot]);
    const kept = isPending && logo === own[slot] ? takeFrom(own, profile, [slot]) : profile;
    return { ...kept, [slot]: logo };
  }, merged);
}
