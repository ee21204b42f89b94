/*
 * Supplies the edits of encounters that workOnRecords carries out. Slow steps, such as counting
 * and storing a file, come first; the function that is returned then builds the new record from
 * whatever is stored at that moment and stamps its fields.
 */
import type { FoundationContainer } from '@/container/foundation-container.ts';
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import { type Encounter, formatEncounterNumber } from '@/encounters/domain/model/encounter.ts';
import { createId } from '@/lib/ids.ts';
import { computeFieldHlc } from '@/platform/clock.ts';
import { encounterAttachmentBlobKey, putBlob } from '@/store/blob-store.ts';
import { anEncounter } from '../support/records.ts';
import type { Work } from './edit.ts';
import { workOnRecords } from './written-records.ts';

/** Notes in an encounter; now and then a file is attached or the oldest one removed. */
export function workOnEncounters(container: FoundationContainer): Work {
  const { encounters } = container;
  return workOnRecords(container, {
    name: 'encounters',
    store: encounters,
    isBased: true,
    readText: ({ locationNote }) => locationNote,
    async prepareChange(id, text, variety) {
      // Used only where no encounter is stored yet; an existing one keeps its number.
      const encounterNumber = formatEncounterNumber(2026, (await encounters.count()) + 1);
      // The bounds are exclusive: 0.6 attaches a file, 0.5 does not. Removal needs more than 0.9,
      // so one change never does both.
      const attached = variety > 0.5 && variety < 0.75 ? [await attach(id, text)] : [];
      return (stored) => {
        const before = stored ?? anEncounter({ id, encounterNumber });
        // New files are added at the end, so the first is the oldest. An empty list stays empty.
        const kept = variety > 0.9 ? before.attachments.slice(1) : before.attachments;
        return withFieldStamps(stored, {
          ...before,
          locationNote: text,
          attachments: [...kept, ...attached],
        });
      };
    },
  });
}

/** The file says its own name, so that a wrong one is found out. */
async function attach(encounterId: string, text: string): Promise<EncounterAttachment> {
  const id = createId('attachment');
  const localBlobKey = encounterAttachmentBlobKey(encounterId, id);
  // Stored before the record names its key, so that no encounter points to a file that is not
  // there yet.
  await putBlob(localBlobKey, new Blob([text], { type: 'text/plain' }));
  return {
    id,
    fileName: `${text}.txt`,
    mimeType: 'text/plain',
    size: text.length,
    description: '',
    animalId: null,
    contentHash: `sha256:${text}`,
    localBlobKey,
    uploadStatus: 'pending',
    createdAt: new Date().toISOString(),
  };
}

function withFieldStamps(stored: Encounter | undefined, changed: Encounter): Encounter {
  // A new encounter starts from an empty record without stamps.
  const { fieldHlc: previousFieldHlc = {}, ...previousRecord }: Partial<Encounter> = stored ?? {};
  const { fieldHlc: _outdated, ...nextRecord } = changed;
  // The stamps are kept out of both records, so that they are not compared as if they were a field
  // themselves.
  return { ...nextRecord, fieldHlc: computeFieldHlc({ previousRecord, previousFieldHlc, nextRecord }) };
}
