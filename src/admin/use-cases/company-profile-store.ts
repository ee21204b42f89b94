import type { AuditWriter } from '@/audit/model/event.ts';
import { actorOf } from '@/identity/model/security-event.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { textOr } from '@/lib/stored-values.ts';
import { type PlainObject, type Stored, storedFields } from '@/lib/values.ts';
import { getStoredTenantId } from '@/platform/device-values.ts';
import type { PersistedValues, TransactionRunner } from '@/store/types.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import type { OutboxWriter } from '@/sync/model/outbox.ts';
import { DEFAULT_TENANT_ID } from '@/sync/model/outbox-change.ts';
import { COMPANY_PROFILE_ID } from '../model/company-logos.ts';
import {
  type CompanyProfile,
  createDefaultCompanyProfile,
  normalizeCompanyProfile,
} from '../model/company-profile.ts';
import { buildCompanySyncPayload, mergePulledLogo, shouldApplyRemoteProfile } from '../model/company-sync.ts';

export interface CompanyProfileStoreDependencies {
  values: PersistedValues;
  audit: AuditWriter;
  outbox: OutboxWriter;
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

  /** Takes over the profile of another device when it is newer than the one stored here. */
  async applyPulledCompanyProfile(record: object): Promise<void> {
    const { values, transaction } = this.deps;
    const pulled = storedFields<CompanyProfile>(record);
    const applied = await transaction.run(async () => {
      const stored = storedFields<CompanyProfile>(await values.readStored('oeq.empresa'));
      if (!shouldApplyRemoteProfile(timeOf(stored), timeOf(pulled))) return null;
      const own = normalizeCompanyProfile(stored);
      const profile: CompanyProfile = {
        ...normalizeCompanyProfile(pulled),
        logoA: mergePulledLogo(pulled.logoA, own.logoA),
        logoB: mergePulledLogo(pulled.logoB, own.logoB),
      };
      await values.persist('oeq.empresa', profile);
      return profile;
    });
    if (applied) values.hold('oeq.empresa', applied);
  }

  private async write(
    change: (stored: CompanyProfile) => CompanyProfile,
    savedAt: string,
  ): Promise<CompanyProfile> {
    const { values, transaction } = this.deps;
    const profile = await transaction.run(async () => {
      const previous = await values.readStored('oeq.empresa');
      const edited = change(normalizeCompanyProfile(previous));
      const updatedAt = timeOfEdit({ updatedAt: timeOf(storedFields(previous)) }, edited.updatedAt);
      const changed = { ...edited, updatedAt };
      await values.persist('oeq.empresa', changed);
      await values.persist('oeq.empresa.savedAt', savedAt);
      await this.recordChange(normalizeCompanyProfile(previous), normalizeCompanyProfile(changed));
      return changed;
    });
    values.hold('oeq.empresa', profile);
    values.hold('oeq.empresa.savedAt', savedAt);
    return profile;
  }

  private async recordChange(previous: CompanyProfile, profile: CompanyProfile): Promise<void> {
    const { audit, outbox, getCurrentUser } = this.deps;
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
    await outbox.enqueue({
      type: 'company.updated',
      aggregateType: 'company',
      aggregateId: COMPANY_PROFILE_ID,
      eventType: 'company.updated',
      payload: {
        record: buildCompanySyncPayload(profile),
        metadata: { tenantId: getStoredTenantId() ?? DEFAULT_TENANT_ID },
      },
    });
  }
}

function timeOf({ updatedAt }: Stored<CompanyProfile>): string {
  return textOr(updatedAt).trim();
}

function auditImage({ tradeName, legalName, city, stateCode, updatedAt }: CompanyProfile): PlainObject {
  return { tradeName, legalName, city, stateCode, updatedAt };
}
