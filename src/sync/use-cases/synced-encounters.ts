import { normalizeEncounter } from '@/encounters/domain/model/encounter.ts';
import type { PlainObject } from '@/lib/values.ts';
import type { Stores } from '@/store/types.ts';
import { completeSentEncounter } from '@/sync/model/attachment-upload.ts';
import type { OutboxWriter } from '@/sync/model/outbox.ts';
import { hasRecoveredServerKeys, mergePulledEncounter } from '@/sync/model/pulled-files.ts';
import { buildRecordUpsert } from '@/sync/model/record-upsert.ts';
import type { SyncedEntity } from './synced-entity.ts';
import { recordsOf } from './table-records.ts';

/** Attachments lie on the device that added them until they have been uploaded. */
export function syncedEncounters(encounters: Stores['encounters'], outbox: OutboxWriter): SyncedEntity {
  const records = recordsOf('encounters', encounters, normalizeEncounter);
  const merge = async (record: PlainObject, unsent: boolean): Promise<PlainObject> => {
    const pulled = normalizeEncounter(record);
    const own = await encounters.getById(pulled.id);
    if (!own) return record;
    const merged = mergePulledEncounter(pulled, own, unsent);
    // Nobody else may know where the server keeps the file. The revision of the pulled version is unknown.
    if (!unsent && hasRecoveredServerKeys(merged.attachments, pulled.attachments)) {
      await outbox.enqueue(buildRecordUpsert('encounters', merged));
    }
    return { ...merged };
  };
  return {
    ...records,
    whileUnsent: 'merge',
    merge,
    storeServerVersion: async (record) => records.storeServerVersion(await merge(record, false)),
    async completeFiles(queued) {
      const { id } = normalizeEncounter(queued);
      return completeSentEncounter(queued, await encounters.getById(id));
    },
  };
}
