import type { UserSnapshot } from '@/identity/model/user.ts';
import { asPlainObject } from '@/lib/values.ts';
import { transactionOver, writingTo } from '@/store/transactions.ts';
import type { Foundation, PersistedValues } from '@/store/types.ts';
import { joinedRecords } from '@/sync/use-cases/joined-records.ts';
import { KindWriter } from '@/sync/use-cases/kind-writer.ts';
import { eachOf, type SyncedEntity, takenInBy } from '@/sync/use-cases/synced-entity.ts';
import type { RecordStore } from '@/sync/use-cases/table-records.ts';
import { keepLogos } from './model/company-parts.ts';
import { type CompanyProfile, normalizeCompanyProfile } from './model/company-profile.ts';
import { addKnownLogos, buildCompanySyncPayload, isOutdatedProfile } from './model/company-sync.ts';
import { buildCompanyChange } from './use-cases/company-change.ts';
import { CompanyProfileStore } from './use-cases/company-profile-store.ts';
import { LegalAcceptances } from './use-cases/legal-acceptances.ts';

interface SyncedAdminSurroundings {
  values: PersistedValues;
  getCurrentUser: () => UserSnapshot | null;
}

export function buildSyncedAdminRecords(
  { stores, createAuditService, createOutboxService }: Foundation,
  { values, getCurrentUser }: SyncedAdminSurroundings,
) {
  const outbox = createOutboxService();
  return {
    companyProfile: new CompanyProfileStore({
      values,
      audit: createAuditService(),
      records: new KindWriter(
        {
          table: 'company',
          store: companyIn(values),
          buildChange: (profile, _stored, baseRevision) => buildCompanyChange(profile, baseRevision),
        },
        { stores, outbox, transactionOver },
      ),
      transaction: writingTo('company'),
      getCurrentUser,
    }),
    legalAcceptances: new LegalAcceptances({
      values: stores.appStateKV,
      outbox,
      transaction: transactionOver('appState', 'outbox'),
    }),
  };
}

export type SyncedAdminRecords = ReturnType<typeof buildSyncedAdminRecords>;

/** Before anybody saved it, it is an empty one: two people may fill it in at once. */
async function readProfile(values: PersistedValues): Promise<CompanyProfile> {
  const stored = await values.readStored('oeq.empresa');
  return normalizeCompanyProfile({ updatedAt: '', ...asPlainObject(stored) });
}

function companyIn(values: PersistedValues): RecordStore<CompanyProfile> {
  return {
    getById: () => readProfile(values),
    upsert: (profile) => values.persist('oeq.empresa', profile),
  };
}

interface PulledAdminRecords extends SyncedAdminRecords {
  values: PersistedValues;
}

export function listAdminSyncedEntities(
  { stores, createOutboxService }: Foundation,
  { values, companyProfile, legalAcceptances }: PulledAdminRecords,
): SyncedEntity[] {
  const joined = joinedRecords(
    {
      table: 'company',
      store: companyIn(values),
      read: normalizeCompanyProfile,
      complete: keepLogos,
      readShared: buildCompanySyncPayload,
      buildChange: buildCompanyChange,
    },
    { stores, outbox: createOutboxService() },
  );
  return [
    {
      ...joined,
      onPulledDeletion: 'ignore',
      storePulled: eachOf(async (record) => {
        const own = await readProfile(values);
        if (isOutdatedProfile(record, own)) return;
        await joined.storePulled([addKnownLogos(record, own)]);
        // Screens read it without waiting.
        await companyProfile.readCompanyProfile();
      }),
      async join(record) {
        await joined.join?.(addKnownLogos(record, await readProfile(values)));
        await companyProfile.readCompanyProfile();
      },
    },
    takenInBy(
      eachOf((record) => legalAcceptances.applyRemoteLegalAcceptance(record)),
      {
        pulledAs: ['legalAcceptances'],
        tables: ['appState'],
        whileUnsent: 'skip',
      },
    ),
  ];
}
