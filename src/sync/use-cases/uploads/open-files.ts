import { normalizeProduct } from '@/catalog/model/product.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { type Encounter, normalizeEncounter } from '@/encounters/domain/model/encounter.ts';
import { isPlainObject, type PlainObject, storedFields } from '@/lib/values.ts';
import { type Animal, normalizeAnimal } from '@/patients/model/animal.ts';
import { toAnimalPhotoEntity } from '@/patients/model/animal-photo.ts';
import { photoNeedsUpload } from '@/patients/model/photo-upload.ts';
import type { WatchedRows } from '@/store/types.ts';

export type WatchRows = (
  name: 'animals' | 'encounters' | 'products',
  isWanted: (row: PlainObject) => boolean,
) => WatchedRows;

/**
 * The records with a file that the server lacks, among them those whose file lies on another device. Every sync
 * asks for them, and a clinic has tens of thousands of encounters: only the few found here are read as records.
 */
export class OpenFiles {
  private readonly animals: WatchedRows;
  private readonly products: WatchedRows;
  private readonly encounters: WatchedRows;

  constructor(watchRows: WatchRows) {
    this.animals = watchRows('animals', hasOpenPhoto);
    this.products = watchRows('products', hasOpenImage);
    this.encounters = watchRows('encounters', hasOpenAttachment);
  }

  async listAnimals(): Promise<Animal[]> {
    return (await this.animals.list()).map(normalizeAnimal);
  }

  async listProducts(): Promise<Product[]> {
    return (await this.products.list()).map(normalizeProduct);
  }

  /** Drafts without a number, deleted encounters and each animal's part of a shared visit have files too. */
  async listEncounters(): Promise<Encounter[]> {
    return (await this.encounters.list()).map(normalizeEncounter);
  }
}

function hasOpenPhoto(row: PlainObject): boolean {
  const { photo } = storedFields<Animal>(row);
  return isPlainObject(photo) && photoNeedsUpload(toAnimalPhotoEntity(photo), Number.POSITIVE_INFINITY);
}

function hasOpenImage(row: PlainObject): boolean {
  const { assets } = storedFields<Product>(row);
  return Array.isArray(assets) && assets.some((asset) => isPlainObject(asset) && !asset['remoteUrl']);
}

function hasOpenAttachment(row: PlainObject): boolean {
  const { attachments } = storedFields<Encounter>(row);
  return (
    Array.isArray(attachments) &&
    attachments.some((attachment) => isPlainObject(attachment) && attachment['uploadStatus'] !== 'uploaded')
  );
}
