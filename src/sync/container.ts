/*
 * Builds the objects that sync this device with the server and connects them; the work itself is
 * done in the classes it imports. The parts that several of them need are made once and handed on
 * as one bundle: first to the exchange of records, whose push and pull join the file steps and the
 * roster step in one set, then to the engine that runs this set, and to the services that settle
 * refused changes. What syncing needs of other modules comes in through the surroundings, so those
 * modules need not be imported here. The engine is also tied to the database: when another page
 * takes that over, the engine is destroyed.
 */
import type { AuditWriter } from '@/audit/model/event.ts';
import type { PlainObject } from '@/lib/values.ts';
import * as blobStore from '@/store/blob-store.ts';
import { onDatabaseTakeover } from '@/store/database.ts';
import { UnsettledRows } from '@/store/pulled-rows.ts';
import { transactionOver } from '@/store/transactions.ts';
import type { Foundation, Settlement, Stores, TransactionOver } from '@/store/types.ts';
import { watchRows } from '@/store/watched-rows.ts';
import { onRowsWritten } from '@/store/written-rows.ts';
import type { SyncCycleWatch } from './model/cycle-watch.ts';
import { KindNames } from './model/kind-names.ts';
import type { SyncSummary } from './model/sync-summary.ts';
import { FirstSync } from './use-cases/cycle/first-sync.ts';
import { SyncLeaderChannel } from './use-cases/cycle/leader-lease.ts';
import { LocalSyncFigures } from './use-cases/cycle/local-sync-figures.ts';
import { ManualSync } from './use-cases/cycle/manual-sync.ts';
import { NetworkMonitor } from './use-cases/cycle/network-monitor.ts';
import { OutboxDrain } from './use-cases/cycle/outbox-drain.ts';
import { SyncCycle, type SyncCycleSteps } from './use-cases/cycle/sync-cycle.ts';
import { SyncEngine } from './use-cases/cycle/sync-engine.ts';
import { type MissingFilesReader, SyncMonitor } from './use-cases/cycle/sync-monitor.ts';
import { startTimer } from './use-cases/cycle/timers.ts';
import { SyncConflictStore } from './use-cases/outbox/conflict-store.ts';
import { OutboxService } from './use-cases/outbox/outbox-service.ts';
import { RemotePull } from './use-cases/pull/pull.ts';
import { PulledChanges } from './use-cases/pull/pulled-changes.ts';
import { UserRoster } from './use-cases/pull/user-roster.ts';
import { OutboxProcessor } from './use-cases/push/outbox-processor.ts';
import { RemoteSyncTransport } from './use-cases/push/push-transport.ts';
import { createKinds } from './use-cases/records/kinds.ts';
import type { SyncedEntity } from './use-cases/records/synced-entity.ts';
import { CatalogRequeue } from './use-cases/review/catalog-requeue.ts';
import { CatalogReviews } from './use-cases/review/catalog-reviews.ts';
import { ConflictResolutionService } from './use-cases/review/conflict-resolution.ts';
import { Quarantine, type RequestManualSync } from './use-cases/review/quarantine.ts';
import { StartUpRepairs } from './use-cases/review/start-up-repairs.ts';
import { hasDeviceKey } from './use-cases/server-api/device-headers.ts';
import { getAttachmentBackendLimits, getServerHealth } from './use-cases/server-api/health.ts';
import { RemoteIdentityService } from './use-cases/server-api/remote-identity.ts';
import { fetchSyncStatus, pullSyncEvents, pushSyncEvents } from './use-cases/server-api/sync-endpoints.ts';
import type { CompanyProfileStore } from './use-cases/uploads/company-logos.ts';
import { createFileUploads, type FileUploads } from './use-cases/uploads/file-uploads.ts';

/** What syncing needs of the other modules. */
export interface SyncSurroundings {
  /** Kept in memory, and forgotten when the device changes its clinic. */
  values: {
    /**
     * The functions of this group are handed to the pull as they are, without their object, so an
     * implementation must not rely on "this".
     */
    hydrateFoundationCache(): Promise<void>;
    readSyncCursor(): string;
    writeSyncCursor(cursor: string): Promise<void>;
    /**
     * The monitor reads the summary through this same function.
     */
    readSyncSummary(): SyncSummary;
  };
  company: CompanyProfileStore;
  /** Kinds of record whose own module decides how a change of another device is taken in. */
  ownEntities: readonly SyncedEntity[];
  /** The server's notice that this version is too old; null when it no longer is. */
  setRequiredClientUpdate(notice: PlainObject | null): void;
  /** Ends the access of a device whose owner was dismissed, once nothing of theirs waits. */
  forgetDismissedKey(): Promise<void>;
  /** They run in this order. */
  settlements: readonly Settlement[];
  /** Tells every open page through the background worker. */
  requestWorkerSync(reason: string): Promise<unknown>;
}

/**
 * Needs the foundation's stores to exist already. The order of the statements matters: the kinds
 * need the outbox, the shared parts need the entities, and the steps need the files and the
 * roster.
 */
export function buildSyncUseCases(foundation: Foundation, surroundings: SyncSurroundings) {
  const { stores } = foundation;
  const outbox = new OutboxService(stores.outbox, undefined, transactionOver('outbox'));
  // Conflicts have no store of their own here: they are kept among the key-value pairs of the app
  // state, and their transactions cover that table.
  const conflicts = new SyncConflictStore({
    values: stores.appStateKV,
    transaction: transactionOver('appState'),
  });
  const kinds = createKinds({ stores, outbox, transactionOver });
  // The kinds built here come first, those with a module of their own after them. This one list
  // gives the names of the kinds and also goes to the push and the pull, so a kind missing from it
  // is unknown to all three.
  const entities = [...Object.values(kinds).map((kind) => kind.receive()), ...surroundings.ownEntities];
  // One instance of each for all users. The pull and settlePulled have to work on the same
  // unsettled rows, and the monitor, the drain and the count of waiting items on the same figures.
  const shared: SharedParts = {
    stores,
    outbox,
    conflicts,
    entities,
    kindNames: new KindNames(entities),
    transactionOver,
    unsettled: new UnsettledRows(stores),
    figures: new LocalSyncFigures(stores, conflicts),
    audit: foundation.createAuditService(),
  };
  const remoteIdentity = new RemoteIdentityService();
  const files = createFileUploads({
    ...shared,
    ...surroundings,
    files: blobStore,
    watchRows,
    getAttachmentBackendLimits,
    startTimer,
  });
  const userRoster = new UserRoster({ ...shared, remoteIdentity, records: kinds });
  // Of two steps with the same name the later one would win without a word, so names must differ
  // between the files, the exchange and those written out here.
  const steps = {
    ...files.steps,
    ...buildExchange(shared, surroundings, files),
    // Called through an arrow function, as the method would lose its roster if it were passed on
    // bare.
    reconcileUserRoster: () => userRoster.reconcileRemoteUserRoster(),
    forgetDismissedKey: surroundings.forgetDismissedKey,
    // The settlements run in the order in which the surroundings list them, and get the watch of
    // the running cycle.
    settlePulled: (watch: SyncCycleWatch) => shared.unsettled.settle(surroundings.settlements, watch),
  };
  return {
    remoteIdentity,
    userRoster,
    kindNames: shared.kindNames,
    missingFiles: files.missingFiles,
    syncConflictStore: conflicts,
    // The same count that the drain goes by, so what is shown and what is acted on come from one
    // source.
    countWaitingItems: () => shared.figures.countWaitingItems(),
    ...buildEngine(shared, steps, files.missingFiles, surroundings.values.readSyncSummary),
    ...buildReview(shared, surroundings),
  };
}

/**
 * Most constructors get this bundle spread out, so a name added here reaches them all, and a name
 * written after the spread replaces the one in the bundle.
 */
interface SharedParts {
  stores: Stores;
  /** Leaves no entries in the audit trail: nobody acted. */
  outbox: OutboxService;
  conflicts: SyncConflictStore;
  entities: readonly SyncedEntity[];
  kindNames: KindNames;
  transactionOver: TransactionOver;
  unsettled: UnsettledRows;
  figures: LocalSyncFigures;
  audit: AuditWriter;
}

/** The steps of a cycle that deal in records. */
function buildExchange(
  shared: SharedParts,
  { values, setRequiredClientUpdate }: SyncSurroundings,
  { prepareEnvelopeAttachments }: FileUploads,
): Pick<SyncCycleSteps, 'push' | 'pull'> {
  const { stores, conflicts, kindNames, unsettled } = shared;
  const transport = new RemoteSyncTransport({
    // Binds the upload of attachments to the request, so that the transport need not know about
    // files.
    pushSyncEvents: (request) => pushSyncEvents(request, prepareEnvelopeAttachments),
    setRequiredClientUpdate,
    kindNames,
  });
  // The recorder is the same store that the review services get, so a conflict met while pushing
  // is there for somebody to settle.
  const processor = new OutboxProcessor({ ...shared, transport, conflictRecorder: conflicts });
  // Has to follow the spread: it puts the bare outbox store in the place of the outbox service of
  // the same name.
  const changes = new PulledChanges({ ...shared, outbox: stores.outbox });
  const remotePull = new RemotePull({
    ...values,
    changes,
    unsettled,
    pullSyncEvents,
    // This goes through the service, unlike the changes above, which get the store itself.
    retryUnreached: () => shared.outbox.retryUnreached(),
    startTimer,
  });
  return {
    // The watch is passed on, so that an aborted cycle also ends the push and the pull that it has
    // under way.
    push: (watch) => processor.process(watch),
    pull: (watch, onPage) => remotePull.pull(watch, onPage),
  };
}

/**
 * Cycle and engine share one monitor, one leader channel and one network monitor. With separate
 * ones, the engine could give up a lease that the cycle does not hold, or show a state that the
 * cycle never reported.
 */
function buildEngine(
  { stores, outbox, figures }: SharedParts,
  steps: SyncCycleSteps,
  missingFiles: MissingFilesReader,
  readSyncSummary: () => SyncSummary,
) {
  const networkMonitor = new NetworkMonitor();
  // Asks anew at every call. A value read here would stay as it was when the page started.
  const connection = { isOnline: () => networkMonitor.isOnline(), hasDeviceKey };
  const monitor = new SyncMonitor({
    ...connection,
    figures,
    missingFiles,
    fetchSyncStatus,
    readSyncSummary,
  });
  // Null where there is no window, such as in a worker. Cycle and engine both have to manage
  // without a leader then.
  const leader = typeof window === 'undefined' ? null : new SyncLeaderChannel();
  const cycle = new SyncCycle({
    ...connection,
    steps,
    monitor,
    outbox: stores.outbox,
    resetBackoffForManualSync: () => outbox.resetBackoffForManualSync(),
    getServerHealth,
    leader,
  });
  const countWaitingItems = () => figures.countWaitingItems();
  const drain = new OutboxDrain({ ...connection, countWaitingItems, startTimer });
  const syncEngine = new SyncEngine({
    cycle,
    monitor,
    drain,
    network: networkMonitor,
    leader,
    startTimer,
    // Hears writes of other pages as well as of this one, and gives the engine the function that
    // ends the listening.
    onQueueWritten: (listener) => onRowsWritten('outbox', listener),
    // Offline it answers without reading the table. The time is taken at each call, so the answer
    // can change although no row did.
    hasChangesToSend: async () =>
      networkMonitor.isOnline() && (await stores.outbox.hasProcessable(new Date().toISOString())),
  });
  // From then on this page can store nothing. Left open with a lease, it would keep all others from syncing.
  onDatabaseTakeover(() => syncEngine.destroy());
  return { networkMonitor, syncEngine, firstSync: new FirstSync({ ...connection, engine: syncEngine }) };
}

/** What people, and the start-up in their place, settle about refused changes. */
function buildReview(shared: SharedParts, { requestWorkerSync }: SyncSurroundings) {
  // Three services share the catalog and the manual sync made here, while conflict resolution gets
  // only the shared parts.
  const { stores, outbox } = shared;
  const manualSync = new ManualSync({ outbox, requestWorkerSync });
  // Keeps the services from depending on the whole of ManualSync: they can ask for a sync and do
  // nothing else with it.
  const requestManualSync: RequestManualSync = (mode, reason) => manualSync.request(mode, reason);
  const catalog = new CatalogRequeue(shared);
  const review = { ...shared, catalog, requestManualSync };
  return {
    manualSync,
    conflictResolutionService: new ConflictResolutionService(shared),
    quarantine: new Quarantine(review),
    catalogReviews: new CatalogReviews({ ...review, syncRecords: stores.syncRecords }),
    startUpRepairs: new StartUpRepairs(review),
  };
}
