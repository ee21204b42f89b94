/*
 * Answers a clinic's devices when they ask for the sync status, push changes or pull the feed. A
 * handler first identifies the device, whose tenantId then selects the records, receipts and run
 * log to work on. A push runs its events through receiveEvent, sorts the outcomes and logs one
 * run. A pull turns the device's cursor into a page of the feed and a new cursor, which the device
 * must send back to go on.
 */
import { asPlainObject, type PlainObject, readNumberField, readStringField } from '@/lib/values.ts';
import type { Central } from '../central.ts';
import { Refusal, type Routes, readJson } from '../http.ts';
import type { Device, Devices } from '../identity/devices.ts';
import type { Table } from '../journal/table.ts';
import { ClinicRecords } from './clinic-records.ts';
import { type Receipt, receiveEvent } from './push.ts';
import { RunLog } from './run-log.ts';

const MAX_PAGE_SIZE = 25;

const COUNTED_TYPES = [
  'clients',
  'animals',
  'products',
  'inventoryMovements',
  'services',
  'exams',
  'encounters',
  'encounterItems',
  'vaccineRecords',
  'charges',
  'payments',
  'installments',
  'batchCloses',
  'clientCredits',
  'suppliers',
  'payableTitles',
  'notasFiscais',
  'notasFiscaisItems',
];

/** One clinic's side of the sync. */
interface ClinicSync {
  records: ClinicRecords;
  /** The answers to accepted events, repeated when an event comes again. */
  receipts: Table<Receipt>;
  runs: RunLog;
}

export function syncRoutes(central: Central, devices: Devices): Routes {
  // Keeps a clinic's records, receipts and runs open between requests, so that its devices work on
  // the same objects. An entry is made at the first call from a device of that clinic.
  const clinics = new Map<string, ClinicSync>();

  function clinicOf({ tenantId }: Device): ClinicSync {
    const clinic = clinics.get(tenantId) ?? openClinic(central, tenantId);
    clinics.set(tenantId, clinic);
    return clinic;
  }

  return {
    'GET /sync/status': (request) => {
      const device = devices.identify(request);
      const { records, runs } = clinicOf(device);
      // A dismissed device still sees the runs, but gets an empty object in place of the counts.
      const counted = devices.isOfDismissed(device) ? [] : COUNTED_TYPES;
      const canonicalCounts = Object.fromEntries(counted.map((type) => [type, records.count(type)]));
      return { recentRuns: runs.listNewestFirst(), canonicalCounts };
    },
    'POST /sync/push': async (request) => {
      const device = devices.identify(request);
      return push(central, clinicOf(device), device, await readJson(request));
    },
    'POST /sync/pull': async (request) => {
      const device = devices.identify(request);
      const body = await readJson(request);
      // Checked before the dismissal, so a dismissed device that names another clinic gets the 403
      // too and not the empty page.
      if (body['tenantId'] !== device.tenantId) throw new Refusal('Esta conta não é a do aparelho.', 403);
      // No refusal: it would end the sync before their last photos went out.
      if (devices.isOfDismissed(device)) {
        return { success: true, items: [], cursor: body['cursor'] ?? null, hasMore: false };
      }
      return pull(clinicOf(device), body);
    },
  };
}

function openClinic({ journal }: Central, tenantId: string): ClinicSync {
  return {
    records: new ClinicRecords(journal, tenantId),
    receipts: journal.table(`receipts of ${tenantId}`),
    runs: new RunLog(journal.table(`runs of ${tenantId}`)),
  };
}

function push(central: Central, { records, receipts, runs }: ClinicSync, device: Device, body: PlainObject) {
  const { events } = body;
  if (!Array.isArray(events)) throw new Refusal('Nenhuma alteração recebida.');
  const startedAt = central.now().toISOString();
  // Events are judged in the order sent, so a later one sees what an earlier one stored. An
  // outcome with an error does not stop the rest.
  const outcomes = events.map((event) => receiveEvent(records, receipts, device, event));
  const accepted = outcomes.filter((outcome) => 'remoteRevision' in outcome);
  const rejected = outcomes.filter((outcome) => 'error' in outcome);
  // A conflict is also a rejection. With 3 rejected, 1 of them in conflict, the run counts 1
  // conflict and 2 failures.
  const conflictItems = rejected.filter(({ conflict }) => conflict).length;
  runs.add({
    trigger: readStringField(asPlainObject(asPlainObject(events[0])['sync']), 'trigger'),
    acceptedItems: accepted.length,
    conflictItems,
    failedItems: rejected.length - conflictItems,
    startedAt,
    finishedAt: central.now().toISOString(),
  });
  const clientUpdate = central.clientUpdateFor(device.deviceId);
  // Spreading an undefined clientUpdate adds nothing, so the field is absent unless there is an
  // update to announce.
  return { success: true, accepted, rejected, ...(clientUpdate && { clientUpdate }) };
}

/** The cursor is the number of the last change that the device was fed. */
function pull({ records }: ClinicSync, body: PlainObject) {
  // Rounds down and then clamps to 1 to 25: 200 becomes 25, 7.9 becomes 7, and 0 becomes 1, so a
  // page can always move the cursor on.
  const limit = Math.min(
    Math.max(Math.floor(readNumberField(body, 'limit', MAX_PAGE_SIZE)), 1),
    MAX_PAGE_SIZE,
  );
  const { items, lastChange, hasMore } = records.readFeed(readNumberField(body, 'cursor'), limit);
  // An empty page hands the device's own cursor back, so a device that is up to date keeps its
  // place.
  const cursor = items.length > 0 ? String(lastChange) : (body['cursor'] ?? null);
  return { success: true, items, cursor, hasMore };
}
