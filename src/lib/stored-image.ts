import { isNonBlankText, storedFields } from './values.ts';

/** A logo or a signature: `content` is a data URL, or base64 without its media type. */
export interface StoredImage {
  content: string;
  mimeType: string;
}

/** The image as an address that a document can show; null when there is none. */
export function imageAddressOf(image: unknown): string | null {
  const { content, mimeType } = storedFields<StoredImage>(image);
  if (!isNonBlankText(content)) return null;
  if (content.startsWith('data:')) return content;
  return isNonBlankText(mimeType) ? `data:${mimeType};base64,${content}` : null;
}
