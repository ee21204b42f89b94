import { productAssetBlobKey } from '@/catalog/model/product.ts';
import type { ProductAsset } from '@/catalog/model/types.ts';
import type { FoundationContainer } from '@/container/foundation-container.ts';
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import { type Encounter, formatEncounterNumber } from '@/encounters/domain/model/encounter.ts';
import { createId } from '@/lib/ids.ts';
import { computeFieldHlc } from '@/platform/clock.ts';
import { encounterAttachmentBlobKey, putBlob } from '@/store/blob-store.ts';
import { anEncounter, aProduct } from '../../support/records.ts';
import { createNamedFile } from './named-file.ts';
import type { Work } from './work.ts';
import { workOnNotes, workOnRecords } from './written-records.ts';

/** Notes in encounters; now and then a file is attached or the oldest one removed. */
export function workOnEncounters(container: FoundationContainer): Work {
  const { encounters } = container;
  return workOnRecords(container, {
    name: 'encounters',
    store: encounters,
    isBased: true,
    readText: ({ locationNote }) => locationNote,
    async prepareChange(id, text, variety) {
      const encounterNumber = formatEncounterNumber(2026, (await encounters.count()) + 1);
      const attached = variety > 0.5 && variety < 0.75 ? [await attach(id, text)] : [];
      return (stored) => {
        const before = stored ?? anEncounter({ id, encounterNumber });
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

/** Notes on products; now and then a picture is added. */
export function workOnProducts(container: FoundationContainer): Work {
  return workOnNotes(container, 'products', container.products, aProduct, {
    isBased: true,
    async prepareChange(id, notes, variety) {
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

function withFieldStamps(stored: Encounter | undefined, changed: Encounter): Encounter {
  const { fieldHlc: previousFieldHlc = {}, ...previousRecord }: Partial<Encounter> = stored ?? {};
  const { fieldHlc: _outdated, ...nextRecord } = changed;
  return { ...nextRecord, fieldHlc: computeFieldHlc({ previousRecord, previousFieldHlc, nextRecord }) };
}
