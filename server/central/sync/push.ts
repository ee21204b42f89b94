/*
 * Decides what happens to one pushed event: it is refused, answered from an earlier receipt, or
 * stored together with a new receipt. Checks come first and the single write last, so a refused
 * event leaves no trace. Everything between is synchronous, which is what keeps the stored record
 * from changing after it was judged.
 */
import { asPlainObject, type PlainObject, readStringField } from '@/lib/values.ts';
import { type Device, hashSecret } from '../identity/devices.ts';
import type { Table } from '../journal/table.ts';
import type { ClinicRecords, StoredRecord } from './clinic-records.ts';
import { type PushedEvent, readEvent } from './envelope.ts';
import { contentAfter } from './stored-content.ts';
import { judge } from './verdict.ts';

/**
 * Stored as well as sent: a repeated event is answered with exactly this.
 */
export interface Receipt {
  remoteRevision: string;
  canonicalEncounterNumber?: string;
}

export interface Accepted extends Receipt {
  idempotencyKey: string;
}

export interface Rejected {
  idempotencyKey: string;
  error: string;
  /**
   * Present only if the stored record stands against the change; it carries that record's content
   * and revision.
   */
  conflict?: { remoteRecord: PlainObject; remoteRevision: string };
}

/** Runs in one go from the first look at the record to its storage: no other push comes in between. */
export function receiveEvent(
  records: ClinicRecords,
  receipts: Table<Receipt>,
  device: Device,
  sent: unknown,
): Accepted | Rejected {
  const event = readEvent(sent);
  if (typeof event === 'string') {
    return { idempotencyKey: readStringField(asPlainObject(sent), 'idempotencyKey'), error: event };
  }
  const { idempotencyKey, type, id, tenantId } = event;
  if (tenantId !== device.tenantId && tenantId !== 'tenant-default') {
    return { idempotencyKey, error: 'Esta alteração pertence a outra clínica.' };
  }

  const receiptKey = receiptKeyOf(event, device);
  const earlier = receipts.get(receiptKey);
  // Must come before the judging: the event's first arrival has already changed the record it
  // would be compared with.
  if (earlier) return { idempotencyKey, ...earlier };

  const stored = records.get(type, id);
  const storedContent = records.read(type, id);
  const verdict = stored ? judge(event, stored, device.deviceId) : 'store';
  if (stored && verdict === 'conflict') {
    const conflict = { remoteRecord: storedContent, remoteRevision: String(stored.revision) };
    return { idempotencyKey, error: 'Este registro foi alterado em outro aparelho.', conflict };
  }

  // A kept record is saved again with its old content and revision, because the receipt has to be
  // stored and the record moves to the feed's end. From revision 4, keeping answers `4` and
  // storing answers `5`.
  const isKept = stored && verdict === 'keep';
  const content = isKept ? storedContent : contentAfter(event, storedContent, records.encounterNumbers);
  const version = isKept ? stored : versionAfter(event, stored, content, device);
  const receipt = receiptOf(event, version);
  records.save(id, version, content, receipts.change(receiptKey, receipt));
  return { idempotencyKey, ...receipt };
}

/**
 * After a lost reply the same event comes again. Keys alone don't tell: two devices can make the same one,
 * and a device uses one again for a change that it made after a refusal.
 */
function receiptKeyOf({ idempotencyKey, type, id, updatedAt }: PushedEvent, { deviceId }: Device): string {
  // As a JSON array the parts can't run into each other: `a`, `bc` and `ab`, `c` give different
  // texts.
  return hashSecret(JSON.stringify([deviceId, idempotencyKey, type, id, updatedAt]));
}

function versionAfter(
  { type, operation, updatedAt }: PushedEvent,
  stored: StoredRecord | undefined,
  content: PlainObject,
  { deviceId }: Device,
): Omit<StoredRecord, 'change'> {
  // Read from the settled content, not from the event, whose number may already belong to another
  // encounter.
  const encounterNumber = type === 'encounters' ? readStringField(content, 'encounterNumber') : '';
  return {
    type,
    operation,
    revision: (stored?.revision ?? 0) + 1,
    updatedAt,
    deviceId,
    ...(encounterNumber && { encounterNumber }),
  };
}

function receiptOf(event: PushedEvent, { revision, encounterNumber }: Omit<StoredRecord, 'change'>): Receipt {
  // If `A-0007` was taken and `A-0008` given instead, the receipt carries `A-0008`; an unchanged
  // number is left out.
  const isRenumbered = encounterNumber && encounterNumber !== event.record['encounterNumber'];
  return {
    remoteRevision: String(revision),
    ...(isRenumbered && { canonicalEncounterNumber: encounterNumber }),
  };
}
