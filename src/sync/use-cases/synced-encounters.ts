import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import {
  type Encounter,
  normalizeEncounter,
  splitEncounterByAnimal,
} from '@/encounters/domain/model/encounter.ts';
import { ENCOUNTER_PARTS } from '@/encounters/domain/model/encounter-parts.ts';
import { presentFields } from '@/lib/stored-values.ts';
import type { PlainObject } from '@/lib/values.ts';
import { getOrCreateDeviceId } from '@/platform/device-values.ts';
import type { Stores } from '@/store/types.ts';
import {
  attachmentHasNoSource,
  attachmentNeedsUpload,
  completeSentEncounter,
  isOnServer,
  isSameFile,
  toSentAttachment,
} from '@/sync/model/attachment-upload.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import type { OutboxWriter } from '@/sync/model/outbox.ts';
import { mergePulledEncounter } from '@/sync/model/pulled-files.ts';
import { listCrossedTexts, mergeVersions } from '@/sync/model/record-parts.ts';
import { buildRecordUpsert } from '@/sync/model/record-upsert.ts';
import type { SyncedEntity, VersionChoice } from './synced-entity.ts';
import { recordsOf } from './table-records.ts';

/** Attachments lie on the device that added them until they have been uploaded. */
export function syncedEncounters(
  { encounters, syncRecords, outbox: queue }: Stores,
  outbox: OutboxWriter,
): SyncedEntity {
  const records = recordsOf('encounters', encounters, normalizeEncounter);
  const merge = async (record: PlainObject, unsent: boolean): Promise<PlainObject> => {
    const own = await encounters.getById(String(record['id']));
    if (!own) return record;
    const pulled = readPulled(record, own);
    if (unsent && !hasOwnStamps(own)) return { ...mergePulledEncounter(pulled, own, unsent) };
    const revision = (await syncRecords.getByEntity('encounters', own.id))?.remoteRevision ?? '0';
    if (listCrossedTexts(own, pulled, ENCOUNTER_PARTS).length > 0) {
      // The server refuses it, and then both versions are put before the user.
      if (!unsent) await outbox.enqueue(buildRecordUpsert('encounters', own, revision));
      return { ...own };
    }
    const merged = join(own, pulled);
    if (!unsent && contentOf(merged) === contentOf(pulled)) return { ...merged, fieldHlc: pulled.fieldHlc };
    const items = await queue.listByAggregateId(own.id);
    if (items.some(({ status }) => status === 'conflict')) return { ...merged };
    merged.updatedAt = timeOfEdit(own.updatedAt > pulled.updatedAt ? own : pulled);
    await outbox.enqueue(buildRecordUpsert('encounters', merged, revision));
    return { ...merged };
  };
  return {
    ...records,
    whileUnsent: 'merge',
    isMergedAfterRefusal: true,
    tables: ['encounters', 'syncRecords'],
    merge,
    async findChoice(record) {
      const own = await encounters.getById(String(record['id']));
      return own && buildChoice(own, readPulled(record, own));
    },
    storeServerVersion: async (record) => records.storeServerVersion(await merge(record, false)),
    async completeFiles(queued) {
      const { id } = normalizeEncounter(queued);
      return completeSentEncounter(queued, await encounters.getById(id));
    },
  };
}

/** A deletion may carry little more than the id. */
function readPulled(record: PlainObject, own: Encounter): Encounter {
  return normalizeEncounter(record['deletedAt'] ? { ...own, ...record } : record);
}

function join(own: Encounter, pulled: Encounter): Encounter {
  const { deletedAt: _either, ...joined } = mergeVersions(own, pulled, ENCOUNTER_PARTS);
  const later = own.updatedAt > pulled.updatedAt ? own : pulled;
  const merged: Encounter = {
    ...joined,
    attachments: [...joined.attachments, ...listStayingFiles(own, pulled, joined.attachments)].map((file) =>
      joinFileStates(file, own, pulled),
    ),
    updatedAt: pulled.updatedAt,
    // Whoever edits a visit without knowing of its deletion brings it back.
    ...('deletedAt' in later && { deletedAt: later.deletedAt ?? null }),
  };
  return { ...merged, groupMeta: splitEncounterByAnimal(merged).rootEncounter.groupMeta };
}

/** Files of this device that the merged list lacks, and that nobody took out of it or that exist nowhere else. */
function listStayingFiles(
  own: Encounter,
  pulled: Encounter,
  joined: readonly EncounterAttachment[],
): EncounterAttachment[] {
  const others = own.attachments.filter(({ id }) => !joined.some((file) => file.id === id));
  // Some writers send a visit without its list, which the server then holds as empty.
  const wasLeftOut =
    pulled.attachments.length === 0 &&
    (pulled.fieldHlc?.['attachments'] ?? '') <= (own.fieldHlc?.['attachments'] ?? '');
  return wasLeftOut ? others : others.filter(isWaitingForUpload);
}

function isWaitingForUpload(file: EncounterAttachment): boolean {
  return attachmentNeedsUpload(file) && !attachmentHasNoSource(file);
}

/** An earlier program on this device left none: its change goes out whole, and the server judges it as such. */
function hasOwnStamps({ fieldHlc = {} }: Encounter): boolean {
  return `:${getOrCreateDeviceId()}` in fieldHlc;
}

/** Two versions that differ only in the texts that crossed, and both know of either. */
function buildChoice(own: Encounter, pulled: Encounter): VersionChoice | undefined {
  const crossed = listCrossedTexts(own, pulled, ENCOUNTER_PARTS);
  const yielding = ({ fieldHlc = {}, ...version }: Encounter): Encounter => ({
    ...version,
    fieldHlc: Object.fromEntries(Object.entries(fieldHlc).filter(([part]) => !crossed.includes(part))),
  });
  if (crossed.length === 0) return undefined;
  return {
    localRecord: { ...join(own, yielding(pulled)), updatedAt: own.updatedAt },
    remoteRecord: { ...join(yielding(own), pulled) },
  };
}

/** As the other devices would read it. */
function contentOf({
  updatedAt: _time,
  fieldHlc: _stamps,
  attachments,
  deletedAt,
  ...encounter
}: Encounter): string {
  const files = attachments.map((file) => {
    const {
      uploadAttempts: _attempts,
      lastUploadAttemptAt: _last,
      uploadStatus: _status,
      uploadError: _error,
      ...sent
    } = toSentAttachment(file);
    return sent;
  });
  return JSON.stringify([
    Boolean(deletedAt),
    Object.entries({ ...encounter }).sort(([a], [b]) => (a < b ? -1 : 1)),
    files,
  ]);
}

/** Who knows where the server keeps the file says so; where it lies on this device, only this device knows. */
function joinFileStates(file: EncounterAttachment, own: Encounter, pulled: Encounter): EncounterAttachment {
  const [here, there] = [own, pulled].map(({ attachments }) =>
    attachments.find((other) => isSameFile(other, file)),
  );
  const local = here && presentFields({ localBlobKey: here.localBlobKey, content: here.content });
  const known = [there, here].find((state) => state && isOnServer(state)) ?? here ?? there ?? file;
  const { content: _content, localBlobKey: _key, ...state } = known;
  return { ...file, ...state, description: file.description, ...local };
}
