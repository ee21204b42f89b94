import type { CompanyLogo } from '@/admin/model/company-logo.ts';
import {
  COMPANY_LOGO_SLOTS,
  COMPANY_PROFILE_ID,
  type CompanyLogoSlot,
  companyLogoBlobKey,
  isCompanyLogoPendingDownload,
  isCompanyLogoPendingUpload,
} from '@/admin/model/company-logos.ts';
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { blobToDataUrl } from '@/platform/images.ts';
import type { StoreName, TransactionOver } from '@/store/types.ts';
import type { SyncCycleWatch } from '@/sync/model/cycle-watch.ts';
import { buildSyncApiUrl } from '../server-api/base-address.ts';
import type { FileContents } from './file-contents.ts';
import { readFile, requestFile } from './file-requests.ts';
import { uploadPhoto } from './photo-endpoint.ts';
import { createUploadRunCounters, type UploadRunCounters } from './upload-run.ts';

/** Everything that reading the profile anew and saving it touch. */
const PROFILE_TABLES = [
  'company',
  'catalogs',
  'appState',
  'auditEvents',
  'outbox',
  'syncRecords',
] as const satisfies StoreName[];

export interface CompanyProfileStore {
  /** As it is stored: another window may have saved it since this one read it. */
  reloadCompanyProfile(): Promise<CompanyProfile>;
  /** Queues the change for the other devices. */
  saveCompanyProfile(profile: CompanyProfile): Promise<unknown>;
  persistCompanyProfileLocalOnly(profile: CompanyProfile): Promise<unknown>;
}

interface Transfer {
  isPending(logo: CompanyLogo | null): logo is CompanyLogo;
  /** Gives what the logo gained; null, or an exception, when it did not arrive. */
  move(slot: CompanyLogoSlot, logo: CompanyLogo, signal: AbortSignal): Promise<Partial<CompanyLogo> | null>;
  save(profile: CompanyProfile): Promise<unknown>;
}

/** Brings the clinic's logos to the server, and those that another device brought there to this one. */
export class CompanyLogos {
  private readonly company: CompanyProfileStore;
  private readonly files: FileContents;
  private readonly transactionOver: TransactionOver;

  constructor(company: CompanyProfileStore, files: FileContents, transactionOver: TransactionOver) {
    this.company = company;
    this.files = files;
    this.transactionOver = transactionOver;
  }

  uploadCompanyLogos(watch: SyncCycleWatch): Promise<UploadRunCounters> {
    return this.transfer(watch, {
      isPending: isCompanyLogoPendingUpload,
      move: (slot, logo, signal) => this.upload(slot, logo, signal),
      save: (profile) => this.company.saveCompanyProfile({ ...profile, updatedAt: new Date().toISOString() }),
    });
  }

  /** The profile's time stays: the other devices have nothing to learn. */
  downloadCompanyLogos(watch: SyncCycleWatch): Promise<UploadRunCounters> {
    return this.transfer(watch, {
      isPending: isCompanyLogoPendingDownload,
      move: (slot, logo, signal) => this.download(slot, logo, signal),
      save: (profile) => this.company.persistCompanyProfileLocalOnly(profile),
    });
  }

  private async transfer(
    { signal, progressed }: SyncCycleWatch,
    { isPending, move, save }: Transfer,
  ): Promise<UploadRunCounters> {
    const counters = createUploadRunCounters();
    const moved: { slot: CompanyLogoSlot; logo: CompanyLogo; gained: Partial<CompanyLogo> }[] = [];
    const listed = await this.company.reloadCompanyProfile();
    for (const slot of COMPANY_LOGO_SLOTS) {
      if (signal.aborted) break;
      const logo = listed[slot];
      if (!isPending(logo)) {
        counters.skipped += 1;
        continue;
      }
      counters.attempted += 1;
      const gained = await move(slot, logo, signal).catch(() => null);
      counters[gained ? 'succeeded' : 'failed'] += 1;
      if (gained) moved.push({ slot, logo, gained });
      progressed();
    }
    if (moved.length === 0) return counters;
    // Somebody may have edited the profile, or chosen another logo, while the files were on their way. In one
    // transaction: an edit saved between the reading and the writing would be lost for the whole clinic.
    await this.transactionOver(...PROFILE_TABLES).run(async () => {
      const profile = { ...(await this.company.reloadCompanyProfile()) };
      const arrived = moved.filter(({ slot, logo }) => isSameLogo(profile[slot], logo));
      for (const { slot, logo, gained } of arrived) profile[slot] = { ...logo, ...gained };
      if (arrived.length > 0) await save(profile);
    });
    return counters;
  }

  private async upload(slot: CompanyLogoSlot, logo: CompanyLogo, signal: AbortSignal) {
    const content = this.files.base64ToBlob(logo.content, logo.mimeType);
    await this.files.putBlob(companyLogoBlobKey(slot), content);
    const file = { fileName: logo.fileName.trim() || `${slot}.png`, mimeType: logo.mimeType, content };
    const result = await uploadPhoto('company', COMPANY_PROFILE_ID, file, signal);
    return result.ok ? { storageKey: result.storageKey, remoteUrl: result.publicUrl } : null;
  }

  private async download(slot: CompanyLogoSlot, logo: CompanyLogo, signal: AbortSignal) {
    const content = await readFile(await requestFile(companyLogoDownloadUrl(logo), signal));
    if (content === null) return null;
    await this.files.putBlob(companyLogoBlobKey(slot), content);
    return { content: await blobToDataUrl(content) };
  }
}

/** The server's address changes with its name; the key stays. */
function companyLogoDownloadUrl({ storageKey, remoteUrl = '' }: CompanyLogo): string {
  if (!isNonBlankText(storageKey)) return remoteUrl;
  return buildSyncApiUrl(`/files/${encodeURIComponent(storageKey.trim())}`);
}

function isSameLogo(current: CompanyLogo | null, sent: CompanyLogo): boolean {
  return (['content', 'storageKey', 'remoteUrl'] as const).every((field) => current?.[field] === sent[field]);
}
