import { foldSearchText } from '@/lib/search-text.ts';
import { isPlainObject, storedFields } from '@/lib/values.ts';
import { type AnimalPhoto, toAnimalPhotoEntity } from '@/patients/model/animal-photo.ts';
import type { Client } from '@/patients/model/client.ts';

/* How early versions kept what upgrades, repairs and old backups still find. */

const YES = ['1', 'true', 'yes', 'sim', 'active', 'ativo'];
const NO = ['0', 'false', 'no', 'nao', 'não', 'inactive', 'inativo'];

export function normalizeClientSearch(client: unknown): string {
  const stored = storedFields<Client>(client);
  const searchable = [
    stored.name,
    stored.documentDigits ?? stored.document,
    stored.phone,
    stored.email,
    stored.tradeName,
    stored.city,
    stored.stateCode,
  ];
  return foldSearchText(searchable.map((value) => String(value ?? '')).join(' ')).replace(/\s+/g, ' ');
}

export function normalizeBoolean(value: unknown, fallback: boolean): boolean {
  if (typeof value === 'boolean') return value;
  if (typeof value === 'number') return value !== 0;
  const word = typeof value === 'string' ? value.trim().toLowerCase() : '';
  if (YES.includes(word)) return true;
  return NO.includes(word) ? false : fallback;
}

/** Only the first comma becomes a point: "1.234,5" is no number here, but it is for `parseLocaleDecimal`. */
export function normalizeNullableNumber(value: unknown): number | null {
  const text = String(value ?? '').trim();
  const number = Number(text.replace(',', '.'));
  return text !== '' && Number.isFinite(number) ? number : null;
}

/** A photo that says nowhere where its picture lies is no photo. */
export function normalizePhotoRecord(value: unknown): AnimalPhoto | null {
  if (!isPlainObject(value)) return null;
  const photo = toAnimalPhotoEntity(value);
  if (!(photo.content || photo.localBlobKey || photo.storageKey || photo.publicUrl)) return null;
  return {
    ...photo,
    fileName: photo.fileName || 'animal',
    mimeType: photo.mimeType || 'application/octet-stream',
    updatedAt: photo.updatedAt || new Date().toISOString(),
  };
}
