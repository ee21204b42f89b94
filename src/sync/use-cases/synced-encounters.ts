import { splitEncounterByAnimal } from '@/encounters/domain/model/animal-group.ts';
import { toSentAttachment } from '@/encounters/domain/model/attachment-upload.ts';
import { type Encounter, normalizeEncounter } from '@/encounters/domain/model/encounter.ts';
import { FIELDS_OF_STATUS } from '@/encounters/domain/model/encounter-parts.ts';
import { joinFiles } from '@/encounters/domain/model/joined-files.ts';
import type { Stores } from '@/store/types.ts';
import type { OutboxWriter } from '../model/outbox.ts';
import { takeFrom } from '../model/record-parts.ts';
import { hasSeen, type StampedVersion } from '../model/version-stamps.ts';
import { joinedRecords } from './joined-records.ts';
import type { SyncedEntity } from './synced-entity.ts';

export function syncedEncounters(stores: Stores, outbox: OutboxWriter): SyncedEntity {
  return joinedRecords(
    {
      table: 'encounters',
      store: stores.encounters,
      read: normalizeEncounter,
      // Only copies of a visit's parts are deleted: its next change of status writes them anew.
      takesLaterDeletion: true,
      complete(merged, versions) {
        const visit = { ...keepBilled(merged, versions), attachments: joinFiles(merged, versions) };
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

type Versions = Record<'own' | 'servers', Encounter & StampedVersion>;

/**
 * Whoever moved or cancelled a visit without knowing that it was billed gives way to the bill: reopened, the visit can
 * still be cancelled, but a bill that lost its visit would be owed by nobody. A batch bills other visits too, and can't
 * give way.
 */
function keepBilled(merged: Encounter, { own, servers }: Versions): Encounter {
  const isKnownTo = (one: StampedVersion, other: StampedVersion) =>
    hasSeen(one.fieldHlc ?? {}, other.fieldHlc?.['status'] ?? '');
  if (isKnownTo(own, servers) || isKnownTo(servers, own) || rankOf(own) === rankOf(servers)) return merged;
  const billed = rankOf(own) > rankOf(servers) ? own : servers;
  return takeFrom(billed, merged, FIELDS_OF_STATUS);
}

function rankOf({ status }: Encounter): number {
  return ['completed', 'batch_finalized'].indexOf(status);
}
