/*
 * Connects the clinic's company profile and the acceptances of the legal terms to storage and
 * synchronisation. One function builds the two services the app works with, the other lists what
 * takes in records pulled from elsewhere. Both describe the company through the same helper, so
 * local changes and pulled ones follow the same rules for versions and parts. The profile is
 * stored as a persisted value and also held in memory for screens, and the receiving steps keep
 * the two in step.
 */
import type { UserSnapshot } from '@/identity/model/user.ts';
import { asPlainObject } from '@/lib/values.ts';
import { transactionOver, writingTo } from '@/store/transactions.ts';
import type { Foundation, PersistedValues } from '@/store/types.ts';
import { SharedKind } from '@/sync/use-cases/records/shared-kind.ts';
import { eachOf, type SyncedEntity, takenInBy } from '@/sync/use-cases/records/synced-entity.ts';
import { COMPANY_PARTS, keepLogos } from './model/company-parts.ts';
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
  foundation: Foundation,
  { values, getCurrentUser }: SyncedAdminSurroundings,
) {
  return {
    companyProfile: new CompanyProfileStore({
      values,
      audit: foundation.createAuditService(),
      records: shareCompany(foundation, values),
      transaction: writingTo('company'),
      getCurrentUser,
    }),
    legalAcceptances: new LegalAcceptances({
      values: foundation.stores.appStateKV,
      outbox: foundation.createOutboxService(),
      transaction: transactionOver('appState', 'outbox'),
    }),
  };
}

/** Both devices may show the profile, and two people change it at once. */
function shareCompany({ stores, createOutboxService }: Foundation, values: PersistedValues) {
  // Reads what is stored, not what is held, so that decisions about a pulled record rest on the
  // latest written profile.
  const read = () => readProfile(values);
  // Screens read it without waiting.
  const hold = async () => values.hold('oeq.empresa', await read());
  // Each call makes a new `SharedKind`; the profile itself lives in `values`, which is why the
  // caller must pass the same `values` for building and for listing.
  return new SharedKind<CompanyProfile>(
    {
      table: 'company',
      store: { getById: read, upsert: (profile) => values.persist('oeq.empresa', profile) },
      label: 'Empresa',
      read: normalizeCompanyProfile,
      versions: { ...COMPANY_PARTS, complete: keepLogos, readShared: buildCompanySyncPayload },
      buildChange: buildCompanyChange,
      // The usual handling is spread first, so the entries after it replace its own and the rest
      // stays as it was.
      receive: (usual) => ({
        ...usual,
        onPulledDeletion: 'ignore',
        storePulled: eachOf(async (record) => {
          const own = await read();
          // Ends before anything is written or held: an outdated record leaves this device's
          // profile as it is.
          if (isOutdatedProfile(record, own)) return;
          // The record is combined with this device's own profile before the usual storing sees
          // it, since that step gets just the one record and knows nothing of `own`.
          await usual.storePulled([addKnownLogos(record, own)]);
          // Has to follow the storing, as it reads the stored profile again. Without it, screens
          // would go on reading the profile from before the pull.
          await hold();
        }),
        async join(record) {
          // The usual handling may have no `join`; then this does nothing and the held profile is
          // still refreshed.
          await usual.join?.(addKnownLogos(record, await read()));
          await hold();
        },
        async putBack(id, replaced) {
          await usual.putBack?.(id, replaced);
          await hold();
        },
      }),
    },
    { stores, outbox: createOutboxService(), transactionOver },
  );
}

/** Before anybody saved it, it is an empty one: two people may fill it in at once. */
async function readProfile(values: PersistedValues): Promise<CompanyProfile> {
  const stored = await values.readStored('oeq.empresa');
  // The default stands before the spread, so a stored `updatedAt` wins over it. The other way
  // round, each profile would lose its own time on being read.
  return normalizeCompanyProfile({ updatedAt: '', ...asPlainObject(stored) });
}

interface PulledAdminRecords {
  values: PersistedValues;
  legalAcceptances: LegalAcceptances;
}

/**
 * Takes a `LegalAcceptances` that already exists and doesn't build a second one, so pulled
 * acceptances go through the instance the caller passes in.
 */
export function listAdminSyncedEntities(
  foundation: Foundation,
  { values, legalAcceptances }: PulledAdminRecords,
): SyncedEntity[] {
  return [
    shareCompany(foundation, values).receive(),
    takenInBy(
      eachOf((record) => legalAcceptances.applyRemoteLegalAcceptance(record)),
      {
        label: 'Aceite dos termos',
        versions: 'none-gives-way',
        pulledAs: ['legalAcceptances'],
        tables: ['appState'],
        whileUnsent: 'skip',
      },
    ),
  ];
}
