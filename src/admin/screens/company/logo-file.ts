import type { CompanyLogo } from '@/admin/model/company-logo.ts';
import { findContentBounds, marginAround } from '@/admin/model/logo-trimming.ts';
import { refuse } from '@/lib/refusal.ts';
import { isOneOf } from '@/lib/values.ts';
import {
  blobToDataUrl,
  canvasToBlob,
  createCanvas2d,
  decodeImageBitmap,
  loadImageFromBlob,
} from '@/platform/images.ts';
import { logger } from '@/platform/log.ts';

export const LOGO_FILE_TYPES = '.png,.jpg,.jpeg,.webp,.svg';
const LOGO_MIME_TYPES = ['image/png', 'image/jpeg', 'image/webp', 'image/svg+xml'] as const;
const LOGO_MAX_BYTES = 2 * 1024 * 1024;
const PNG_QUALITY = 0.92;

const log = logger.module('company-logo');

/** For the small place in the top bar a logo loses the plain ground around it. */
export async function readCompanyLogoFile(file: File, isForTopBar: boolean): Promise<CompanyLogo> {
  if (!isOneOf(LOGO_MIME_TYPES, file.type)) refuse('Formato inválido. Use PNG, JPG, WEBP ou SVG.');
  if (file.size > LOGO_MAX_BYTES) refuse('Arquivo acima do limite de 2 MB.');
  // Fails for what only bears a picture's name.
  await loadImageFromBlob(file);
  // A drawing has no pixels, and its page is as large as its author wanted it.
  const isTrimmed = isForTopBar && file.type !== 'image/svg+xml';
  return (isTrimmed && (await trimLogoForTopbar(file))) || toLogo(file, file.name);
}

/** Null for what can't be trimmed, which is then taken as it was chosen. */
async function trimLogoForTopbar(file: File): Promise<CompanyLogo | null> {
  try {
    const trimmed = await cutOutContent(file);
    return trimmed && (await toLogo(trimmed, `${file.name.replace(/\.[^.]*$/, '') || 'logo'}.png`));
  } catch (error) {
    log.warn('A logo was taken untrimmed', { reason: String(error) });
    return null;
  }
}

async function cutOutContent(file: File): Promise<Blob | null> {
  const image = await decodeImageBitmap(file);
  if (!image) return null;
  try {
    const { width, height } = image;
    const whole = createCanvas2d(width, height, { willReadFrequently: true });
    if (!whole) return null;
    whole.context.drawImage(image, 0, 0);
    const content = findContentBounds(whole.context.getImageData(0, 0, width, height));
    if (!content) return null;
    const margin = marginAround(content);
    const cut = createCanvas2d(content.width + 2 * margin, content.height + 2 * margin);
    if (!cut) return null;
    const size = [content.width, content.height] as const;
    cut.context.drawImage(whole.canvas, content.left, content.top, ...size, margin, margin, ...size);
    return await canvasToBlob(cut.canvas, 'image/png', PNG_QUALITY);
  } finally {
    image.close();
  }
}

async function toLogo(content: Blob, fileName: string): Promise<CompanyLogo> {
  return {
    fileName,
    mimeType: content.type,
    size: content.size,
    content: await blobToDataUrl(content),
    updatedAt: new Date().toISOString(),
  };
}
