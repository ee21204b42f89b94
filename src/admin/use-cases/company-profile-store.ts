import type { AuditWriter } from '@/audit/model/event.ts';
import { actorOf } from '@/identity/model/security-event.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import type { PlainObject } from '@/lib/values.ts';
import type { PersistedValues, TransactionRunner } from '@/store/types.ts';
import type { RecordWriter } from '@/sync/model/record-writer.ts';
import { COMPANY_PROFILE_ID } from '../model/company-logos.ts';
import {
  type CompanyProfile,
  createDefaultCompanyProfile,
  normalizeCompanyProfile,
} from '../model/company-profile.ts';

export interface CompanyProfileStoreDependencies {
  values: PersistedValues;
  audit: AuditWriter;
  records: RecordWriter<CompanyProfile>;
  transaction: TransactionRunner;
  getCurrentUser: () => UserSnapshot | null;
}

/** The clinic's own data, which every printed page and the prices of the road take from here. */
export class CompanyProfileStore {
  private readonly deps: CompanyProfileStoreDependencies;

  constructor(deps: CompanyProfileStoreDependencies) {
    this.deps = deps;
  }

  loadCompanyProfile(): CompanyProfile {
    return this.deps.values.readPersistedValue('oeq.empresa', createDefaultCompanyProfile());
  }

  /** Also sees what another window saved since. */
  async reloadCompanyProfile(): Promise<CompanyProfile> {
    await this.deps.values.hydrateFoundationCache();
    return this.loadCompanyProfile();
  }

  /** Reads nothing else, so that a live query hears of no other changes. */
  async readCompanyProfile(): Promise<CompanyProfile> {
    const { values } = this.deps;
    const profile = normalizeCompanyProfile(await values.readStored('oeq.empresa'));
    values.hold('oeq.empresa', profile);
    return profile;
  }

  /** Empty when nobody has saved the profile on this device. */
  readCompanySavedAt(): string {
    return this.deps.values.readPersistedValue('oeq.empresa.savedAt', '');
  }

  async saveCompanyProfile(profile: CompanyProfile): Promise<CompanyProfile> {
    return this.changeCompanyProfile(() => profile);
  }

  /** Hands over the profile as it is stored by now, whatever this window holds. */
  async changeCompanyProfile(change: (stored: CompanyProfile) => CompanyProfile): Promise<CompanyProfile> {
    return this.write(change, new Date().toISOString());
  }

  async clearCompanyProfile(): Promise<CompanyProfile> {
    return this.write(createDefaultCompanyProfile, '');
  }

  /** For what this device fetched and the others have: there is nothing to record or to send. */
  async persistCompanyProfileLocalOnly(profile: CompanyProfile): Promise<void> {
    await this.deps.values.persist('oeq.empresa', profile);
    this.deps.values.hold('oeq.empresa', profile);
  }

  private async write(
    change: (stored: CompanyProfile) => CompanyProfile,
    savedAt: string,
  ): Promise<CompanyProfile> {
    const { values, records, transaction } = this.deps;
    const profile = await transaction.run(async () => {
      const previous = normalizeCompanyProfile(await values.readStored('oeq.empresa'));
      const changed = await records.change(COMPANY_PROFILE_ID, (stored = previous) => change(stored));
      await values.persist('oeq.empresa.savedAt', savedAt);
      await this.recordChange(previous, changed);
      return changed;
    });
    values.hold('oeq.empresa', profile);
    values.hold('oeq.empresa.savedAt', savedAt);
    return profile;
  }

  private async recordChange(previous: CompanyProfile, profile: CompanyProfile): Promise<void> {
    const { audit, getCurrentUser } = this.deps;
    const user = getCurrentUser();
    await audit.capture({
      entityName: 'company',
      entityId: 'profile',
      eventType: 'company.updated',
      actor: user ? actorOf(user) : { id: 'system.local' },
      module: 'company',
      before: auditImage(previous),
      after: auditImage(profile),
      payload: { key: 'profile' },
      sensitivity: 'confidential',
      retentionClass: 'regulated',
    });
  }
}

function auditImage({ tradeName, legalName, city, stateCode, updatedAt }: CompanyProfile): PlainObject {
  return { tradeName, legalName, city, stateCode, updatedAt };
}
