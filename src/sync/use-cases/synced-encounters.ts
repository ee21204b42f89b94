import { splitEncounterByAnimal } from '@/encounters/domain/model/animal-group.ts';
import { toSentAttachment } from '@/encounters/domain/model/attachment-upload.ts';
import { normalizeEncounter } from '@/encounters/domain/model/encounter.ts';
import { joinFiles } from '@/encounters/domain/model/joined-files.ts';
import type { Stores } from '@/store/types.ts';
import type { OutboxWriter } from '../model/outbox.ts';
import { joinedRecords } from './joined-records.ts';
import type { SyncedEntity } from './synced-entity.ts';

export function syncedEncounters(stores: Stores, outbox: OutboxWriter): SyncedEntity {
  return joinedRecords(
    {
      table: 'encounters',
      store: stores.encounters,
      read: normalizeEncounter,
      complete(merged, versions) {
        const visit = { ...merged, attachments: joinFiles(merged, versions) };
        // It follows from the animals, which may have come from either.
        return { ...visit, groupMeta: splitEncounterByAnimal(visit).rootEncounter.groupMeta };
      },
      readShared: ({ attachments, ...visit }) => ({
        ...visit,
        attachments: attachments.map((file) => {
          const { uploadAttempts, lastUploadAttemptAt, uploadStatus, uploadError, ...sent } =
            toSentAttachment(file);
          return sent;
        }),
      }),
    },
    { stores, outbox },
  );
}
