/*
 * Writes notes into visits and products, and attaches files to some of them. The work itself runs
 * through workOnRecords and workOnNotes; what is added here is how one record changes. Files are
 * stored first, then a function is returned that builds the new record from the stored one. For
 * visits, openForms also keeps older copies, so that a later save can come from a form that others
 * have since overtaken. The single number `variety` decides every choice, its ranges and its later
 * digits each steering different ones.
 */
import { productAssetBlobKey } from '@/catalog/model/product-assets.ts';
import type { ProductAsset } from '@/catalog/model/product-record.ts';
import { isRootEncounter, splitEncounterByAnimal } from '@/encounters/domain/model/animal-group.ts';
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import {
  type Encounter,
  formatEncounterNumber,
  normalizeEncounter,
} from '@/encounters/domain/model/encounter.ts';
import { ENCOUNTER_PARTS } from '@/encounters/domain/model/encounter-parts.ts';
import { createEmptyVitalSigns } from '@/encounters/domain/model/vital-signs.ts';
import { createId } from '@/lib/ids.ts';
import { encounterAttachmentBlobKey, putBlob } from '@/store/blob-store.ts';
import type { RecordWriters } from '@/store/types.ts';
import { layChangesOver } from '@/sync/model/record-parts.ts';
import type { ClinicContainer } from '../../support/clinic-container.ts';
import { anEncounter, aProduct } from '../../support/records.ts';
import { readSigns, readTexts, SIGNS } from '../visit-texts.ts';
import { createNamedFile } from './named-file.ts';
import type { Work } from './work.ts';
import { workOnNotes, workOnRecords } from './written-records.ts';

/** Visits left open in this window, as they were when somebody opened them. */
const openForms = new Map<string, Encounter>();

/** What a save from such a form does: refused, its user has read the other text, and saves again. */
function saveOver(stored: Encounter, opened: Encounter, typed: Encounter): Encounter {
  // layChangesOver throws when it can't lay the typed changes over what is stored; only then does
  // the second attempt follow.
  try {
    return layChangesOver(stored, { opened, typed }, ENCOUNTER_PARTS);
  } catch {
    // With the stored texts as the opened ones, the typed texts count as changes made in full
    // knowledge of them.
    const seen = { ...opened, locationNote: stored.locationNote, clinicalRecord: stored.clinicalRecord };
    // A clinical record that the user left alone must follow the stored one, or it would now look
    // like an edit that puts the old text back. The second attempt isn't caught, so a conflict in
    // some other field still reaches the caller.
    const clinicalRecord =
      typed.clinicalRecord === opened.clinicalRecord ? stored.clinicalRecord : typed.clinicalRecord;
    return layChangesOver(stored, { opened: seen, typed: { ...typed, clinicalRecord } }, ENCOUNTER_PARTS);
  }
}

/** Notes in encounters; now and then a file is attached or the oldest one removed. */
export function workOnEncounters(
  writer: RecordWriters['encounters'],
  encounters: ClinicContainer['encounters'],
): Work {
  return workOnRecords({
    writer,
    // Nobody opens an animal's part of a visit.
    store: { list: async () => (await encounters.list()).filter(isRootEncounter) },
    readText: ({ locationNote }) => locationNote,
    readTexts: (visit) => [...readTexts(visit), ...readSigns(visit)],
    listFiles: (visit) => normalizeEncounter(visit).attachments.map(({ fileName }) => fileName),
    async prepareChange(id, text, variety) {
      const encounterNumber = formatEncounterNumber(2026, (await encounters.count()) + 1);
      const attached = variety > 0.5 && variety < 0.75 ? [await attach(id, text)] : [];
      return (stored) => {
        // The old form is used for about a third of the values, if there is one: a variety of
        // 0.12365 gives 1236, which 3 divides.
        const form = Math.floor(variety * 10_000) % 3 === 0 ? openForms.get(id) : undefined;
        const before = form ?? stored ?? anEncounter({ id, encounterNumber });
        // This check must come before the delete below. The other way round, a save that used up
        // its form would open the next one at once, with the stored visit from before that save.
        if (stored && !openForms.has(id)) openForms.set(id, stored);
        if (form) openForms.delete(id);
        const sign = SIGNS[Math.floor(variety * 10_000) % SIGNS.length] ?? 'pulso';
        // New attachments go to the end, so the first is the oldest. Attaching and removing need
        // different ranges of variety and don't meet in one save.
        const kept = variety > 0.9 ? before.attachments.slice(1) : before.attachments;
        const isNewHorse = variety > 0.2 && variety < 0.4;
        // Below 0.1 the visit is saved whole; otherwise it is split by animal and only its root is
        // kept.
        const store =
          variety < 0.1
            ? (encounter: Encounter) => encounter
            : (encounter: Encounter) => splitEncounterByAnimal(encounter).rootEncounter;
        // A variety of 0.34255, for example, adds a horse, and as 342 is even, it writes the
        // anamnesis too. It attaches and removes no file. The location note is written each time.
        const typed = store({
          ...before,
          ...(isNewHorse && {
            animalIds: [...before.animalIds, text],
            animalNames: [...before.animalNames, text],
          }),
          locationNote: text,
          ...(Math.floor(variety * 1000) % 2 === 0 && {
            clinicalRecord: { ...before.clinicalRecord, anamnesis: text },
          }),
          vitalSigns: {
            ...before.vitalSigns,
            [text]: { ...createEmptyVitalSigns(), pulso: text },
            // Not in a new visit: two people may then enter the first ones side by side.
            ...(stored && {
              estrela: { ...createEmptyVitalSigns(), ...before.vitalSigns['estrela'], [sign]: text },
            }),
          },
          attachments: [...kept, ...attached],
        });
        // Without an old form, the record was built on the stored one, so there is nothing to
        // reconcile.
        return stored && form ? saveOver(stored, form, typed) : typed;
      };
    },
  });
}

/** Notes on products; now and then a picture is added. */
export function workOnProducts(
  writer: RecordWriters['products'],
  products: ClinicContainer['products'],
): Work {
  return workOnNotes(writer, products, aProduct, {
    async prepareChange(id, notes, variety) {
      // About one save in five adds a picture. Its content is stored here, before the record that
      // refers to it is written.
      const pictures = variety > 0.8 ? [await addPicture(id, notes)] : [];
      return (stored) => {
        const before = stored ?? aProduct({ id });
        return { ...before, notes, assets: [...before.assets, ...pictures] };
      };
    },
  });
}

async function attach(encounterId: string, text: string): Promise<EncounterAttachment> {
  const file = createNamedFile(text, 'text/plain');
  const id = createId('attachment');
  const localBlobKey = encounterAttachmentBlobKey(encounterId, id);
  // The content is stored before the attachment is returned, so a failure here leaves no record
  // pointing at a missing file.
  await putBlob(localBlobKey, file);
  return {
    id,
    fileName: file.name,
    mimeType: file.type,
    size: file.size,
    description: '',
    animalId: null,
    contentHash: `sha256:${text}`,
    localBlobKey,
    uploadStatus: 'pending',
    createdAt: new Date().toISOString(),
  };
}

async function addPicture(productId: string, text: string): Promise<ProductAsset> {
  const file = createNamedFile(text, 'image/jpeg');
  const id = createId('asset');
  const localBlobId = productAssetBlobKey(productId, id);
  await putBlob(localBlobId, file);
  const now = new Date().toISOString();
  return {
    id,
    productId,
    kind: 'other',
    storageKey: localBlobId,
    localBlobId,
    fileNameOriginal: file.name,
    fileNameStored: file.name,
    mimeType: 'image/jpeg',
    sizeBytes: file.size,
    sha256: '',
    source: 'camera',
    rightsStatus: 'unknown',
    isPrimary: false,
    sortOrder: 0,
    createdAt: now,
    updatedAt: now,
    createdBy: '',
    syncStatus: 'pending',
  };
}
