/*
 * Wires the use cases for clients and animals to the storage, audit, sync and network services
 * they work with. One entry point takes the foundation and the surroundings and hands them to two
 * builders, one for each kind of record. Within a builder, use cases share instances, so
 * construction order matters: counting links and refreshing names come before what depends on
 * them. Client changes go through audited or unaudited writers, depending on whether they are
 * changes in their own right or follow from another.
 */
import { httpFetch } from '@/platform/http.ts';
import * as blobStore from '@/store/blob-store.ts';
import { type PersistedValues, STORAGE_KEYS } from '@/store/persisted-values.ts';
import { writingTo } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { getSyncTabId, readLeaderLease } from '@/sync/use-cases/cycle/leader-lease.ts';
import { fetchBlobWithDeviceHeaders } from '@/sync/use-cases/uploads/file-requests.ts';
import { normalizeAnimalCatalogs } from './model/animal-catalogs.ts';
import type { AppointmentMover } from './model/appointment-mover.ts';
import { RECORDS_OF_CLIENTS } from './synced.ts';
import { AnimalOptionLists } from './use-cases/animal-option-lists.ts';
import { AnimalPictures } from './use-cases/animal-pictures.ts';
import { AnonymizeClientUseCase } from './use-cases/anonymize-client.ts';
import { ChangeAnimalStatusUseCase } from './use-cases/change-animal-status.ts';
import { ClientDeletion } from './use-cases/client-deletion.ts';
import { ClientRenames } from './use-cases/client-renames.ts';
import { CountClientLinksUseCase } from './use-cases/count-client-links.ts';
import { ErasedNames } from './use-cases/erased-names.ts';
import { LoadClientDataExportUseCase } from './use-cases/load-client-data-export.ts';
import { LookupAddressByCepUseCase } from './use-cases/lookup-address-by-cep.ts';
import { MergeClientsUseCase } from './use-cases/merge-clients.ts';
import { PersistAnimalUseCase } from './use-cases/persist-animal.ts';
import { PersistClientUseCase } from './use-cases/persist-client.ts';
import { prepareAnimalPhoto } from './use-cases/prepare-animal-photo.ts';
import { RefreshClientNamesUseCase } from './use-cases/refresh-client-names.ts';
import { RepairClientDuplicatesUseCase } from './use-cases/repair-client-duplicates.ts';
import { SaveAnimalUseCase } from './use-cases/save-animal.ts';
import { SaveClientUseCase } from './use-cases/save-client.ts';
import { type HeldConflicts, WaitingCopies } from './use-cases/waiting-copies.ts';

/** What clients and animals need of the other modules. */
export interface PatientsSurroundings {
  /**
   * Goes to merging, duplicate repair and the refresh of names.
   */
  agenda: AppointmentMover;
  /**
   * Needed only for the animals' option lists, which lie under one storage key.
   */
  values: Pick<PersistedValues, 'readStored' | 'writePersistedValue'>;
  conflicts: HeldConflicts;
  /** Whether this page is exchanging changes with the clinic's server. */
  isSyncRunning: () => boolean;
}

/**
 * The two groups share no use case; each asks the foundation for its own audit service and record
 * writers.
 */
export function buildPatientsUseCases(foundation: Foundation, surroundings: PatientsSurroundings) {
  return {
    clientsUseCases: buildClientsUseCases(foundation, surroundings),
    animalsUseCases: buildAnimalsUseCases(foundation, surroundings),
  };
}

function buildClientsUseCases(foundation: Foundation, surroundings: PatientsSurroundings) {
  const { stores } = foundation;
  const { agenda, conflicts, isSyncRunning } = surroundings;
  const auditService = foundation.createAuditService();
  // One transaction scope for merging, repair, the refresh of names and the erased names. Merging
  // receives just its `run`; `anonymizeClient` gets a scope of its own with four named stores.
  const merging = writingTo(...RECORDS_OF_CLIENTS);
  const records = foundation.createRecordWriters(auditService);
  // What only follows from another change needs no entry of its own in the audit trail.
  const unaudited = {
    stores,
    records: foundation.createRecordWriters(),
    transaction: merging,
  };
  // The same counter serves callers, deletion and duplicate repair, so all three go by one notion
  // of what is linked to a client.
  const countClientLinks = new CountClientLinksUseCase(stores);
  const persistClient = new PersistClientUseCase(records);
  // Not returned to callers: it is reached through `clientRenames` and `anonymizeClient`. Its
  // writers carry no audit service, so refreshed names follow the rule above.
  const names = new RefreshClientNamesUseCase({ ...unaudited, agenda });
  const clientRenames = new ClientRenames(names);
  return {
    persistClient,
    clientRenames,
    countClientLinks,
    saveClient: new SaveClientUseCase(records, clientRenames),
    clientDeletion: new ClientDeletion(unaudited.records, countClientLinks),
    mergeClients: new MergeClientsUseCase({
      stores,
      records,
      auditService,
      runInTransaction: merging.run,
      agenda,
    }),
    repairClientDuplicates: new RepairClientDuplicatesUseCase({
      ...unaudited,
      countLinks: countClientLinks,
      agenda,
      // A function, not a value, so that the answer is current whenever repair asks. This page's
      // own state comes first; the lease is read only if this page isn't syncing.
      isPullRunning: () => isSyncRunning() || isAnotherPageSyncing(),
    }),
    loadClientDataExport: new LoadClientDataExportUseCase(stores),
    anonymizeClient: new AnonymizeClientUseCase({
      records: unaudited.records,
      names,
      erasedNames: new ErasedNames(unaudited),
      waitingCopies: new WaitingCopies(stores.outbox, conflicts),
      transaction: writingTo('clients', 'animals', 'encounters', 'appState'),
    }),
    lookupAddressByCep: new LookupAddressByCepUseCase(httpFetch),
  };
}

function buildAnimalsUseCases(foundation: Foundation, { values }: PatientsSurroundings) {
  // Saving an animal and changing its status both go through this instance, and so through the
  // audited writers.
  const persistAnimal = new PersistAnimalUseCase(
    foundation.createRecordWriters(foundation.createAuditService()),
  );
  // Shared with `saveAnimal`, so that callers and saving work on the same instance.
  const animalPictures = new AnimalPictures({
    files: blobStore,
    fetchBlobWithDeviceHeaders,
    wait: (delayMs) => new Promise((resolve) => setTimeout(resolve, delayMs)),
  });
  return {
    persistAnimal,
    animalPictures,
    prepareAnimalPhoto,
    saveAnimal: new SaveAnimalUseCase(persistAnimal, animalPictures),
    changeAnimalStatus: new ChangeAnimalStatusUseCase(persistAnimal),
    animalOptionLists: new AnimalOptionLists({
      // Stored catalogs are normalized at each read, while `write` passes on what it is given.
      // Both must use the same key, or changes would not show up at the next read.
      read: async () => normalizeAnimalCatalogs(await values.readStored(STORAGE_KEYS.catalogs)),
      write: (catalogs) => values.writePersistedValue(STORAGE_KEYS.catalogs, catalogs),
    }),
  };
}

/** Only the page that syncs knows whether a pull is running. */
function isAnotherPageSyncing(): boolean {
  const lease = readLeaderLease();
  // The page's own lease doesn't count, since `isSyncRunning` answers for this page. An expired
  // one doesn't either, so a page that closed without giving up its lease blocks repair only until
  // `expiresAt`. The comparison is strict: a lease that expires at 5000 no longer counts when the
  // clock reads 5000.
  return lease !== null && lease.tabId !== getSyncTabId() && lease.expiresAt > Date.now();
}
