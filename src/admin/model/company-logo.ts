import { isNonBlankText, isPlainObject, optionalString, storedFields } from '@/lib/values.ts';

export interface CompanyLogo {
  fileName: string;
  mimeType: string;
  size: number;
  /** The image as a data URL; empty while only the server's copy is known. */
  content: string;
  updatedAt: string;
  storageKey?: string;
  remoteUrl?: string;
}

/** A logo that names no image, neither here nor on the server, is none. */
export function normalizeCompanyLogo(value: unknown): CompanyLogo | null {
  if (!isPlainObject(value)) return null;
  const stored = storedFields<CompanyLogo>(value);
  const storageKey = trimmedText(stored.storageKey);
  const remoteUrl = trimmedText(stored.remoteUrl);
  const mimeType = trimmedText(stored.mimeType) || 'image/png';
  const content = toDataUrl(trimmedText(stored.content), mimeType);
  if (!(content || storageKey || remoteUrl)) return null;
  return {
    fileName: optionalString(stored.fileName) ?? 'logo',
    mimeType,
    size: typeof stored.size === 'number' && Number.isFinite(stored.size) ? stored.size : content.length,
    content,
    updatedAt: isNonBlankText(stored.updatedAt) ? stored.updatedAt : new Date().toISOString(),
    ...(storageKey && { storageKey }),
    ...(remoteUrl && { remoteUrl }),
  };
}

function toDataUrl(content: string, mimeType: string): string {
  return content === '' || /^data:/i.test(content) ? content : `data:${mimeType};base64,${content}`;
}

function trimmedText(value: unknown): string {
  return optionalString(value)?.trim() ?? '';
}
