import { takeFrom } from '@/sync/model/record-parts.ts';
import { hasSeen } from '@/sync/model/version-stamps.ts';
import { splitEncounterByAnimal } from './animal-group.ts';
import { toSentAttachment } from './attachment-upload.ts';
import type { Encounter } from './encounter.ts';
import { FIELDS_OF_STATUS } from './encounter-parts.ts';
import { joinAnimals } from './joined-animals.ts';
import { joinFiles } from './joined-files.ts';

type Versions = Readonly<Record<'own' | 'servers', Encounter>>;

export function joinEncounterVersions(merged: Encounter, versions: Versions): Encounter {
  const joined = joinAnimals(keepBilled(merged, versions), [versions.servers, versions.own]);
  const visit = { ...joined, attachments: joinFiles(merged, versions) };
  // It follows from the animals, which may have come from either.
  return { ...visit, groupMeta: splitEncounterByAnimal(visit).rootEncounter.groupMeta };
}

/** Without how the upload of its files goes on this device. */
export function asOthersReadEncounter({ attachments, ...visit }: Encounter) {
  return {
    ...visit,
    attachments: attachments.map((file) => {
      const { uploadAttempts, lastUploadAttemptAt, uploadStatus, uploadError, ...sent } =
        toSentAttachment(file);
      return sent;
    }),
  };
}

/**
 * Whoever moved or cancelled a visit without knowing that it was billed gives way to the bill: reopened, the visit can
 * still be cancelled, but a bill that lost its visit would be owed by nobody. A batch bills other visits too, and can't
 * give way.
 */
function keepBilled(merged: Encounter, { own, servers }: Versions): Encounter {
  const isKnownTo = (one: Encounter, other: Encounter) =>
    hasSeen(one.fieldHlc ?? {}, other.fieldHlc?.['status'] ?? '');
  if (isKnownTo(own, servers) || isKnownTo(servers, own) || rankOf(own) === rankOf(servers)) return merged;
  const billed = rankOf(own) > rankOf(servers) ? own : servers;
  return takeFrom(billed, merged, FIELDS_OF_STATUS);
}

function rankOf({ status }: Encounter): number {
  return ['completed', 'batch_finalized'].indexOf(status);
}
