import { bytesToBase64 } from './web-crypto.ts';

export interface Canvas2d {
  canvas: HTMLCanvasElement;
  context: CanvasRenderingContext2D;
}

export function createCanvas2d(
  width: number,
  height: number,
  options?: CanvasRenderingContext2DSettings,
): Canvas2d | null {
  if (typeof document === 'undefined') return null;
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d', options);
  return context ? { canvas, context } : null;
}

export function canvasToBlob(canvas: HTMLCanvasElement, type = 'image/png', quality?: number): Promise<Blob> {
  return new Promise((resolve, reject) => {
    canvas.toBlob(
      (blob) => (blob ? resolve(blob) : reject(new Error('Falha ao converter canvas para blob.'))),
      type,
      quality,
    );
  });
}

export async function blobToDataUrl(content: Blob): Promise<string> {
  const bytes = new Uint8Array(await content.arrayBuffer());
  return `data:${content.type || 'application/octet-stream'};base64,${bytesToBase64(bytes)}`;
}

/** Null where the platform decodes no bitmaps; the caller closes the bitmap. */
export async function decodeImageBitmap(content: Blob): Promise<ImageBitmap | null> {
  return typeof createImageBitmap === 'function' ? createImageBitmap(content) : null;
}

export async function loadImageFromBlob(content: Blob): Promise<HTMLImageElement> {
  if (typeof Image === 'undefined') throw new Error('API de imagem indisponível neste ambiente.');
  const image = new Image();
  const address = URL.createObjectURL(content);
  try {
    await new Promise<void>((resolve, reject) => {
      image.onload = () => resolve();
      image.onerror = () => reject(new Error('Falha ao carregar a imagem selecionada.'));
      image.src = address;
    });
    return image;
  } finally {
    URL.revokeObjectURL(address);
  }
}

const PICTURE_JPEG_QUALITY = 0.85;

/** The picture as a JPEG of at most that length; a smaller one stays as it is. Fails for what can't be shown. */
export async function shrinkPicture(picture: Blob, longestSidePx: number): Promise<Blob> {
  const image = await loadImageFromBlob(picture);
  if (Math.max(image.naturalWidth, image.naturalHeight) <= longestSidePx) return picture;
  return canvasToBlob(drawScaledDown(image, longestSidePx), 'image/jpeg', PICTURE_JPEG_QUALITY);
}

const PHOTO_MAX_SIDE_PX = 1600;
const PHOTO_JPEG_QUALITIES = [0.82, 0.74, 0.66, 0.58];

export interface CompressedPhoto {
  file: File;
  compressed: boolean;
}

/**
 * Makes a photo fit the limit. Smaller ones stay as they were taken; one that exceeds the limit even at the
 * lowest quality comes back all the same, for the caller to refuse. Fails for what can't be shown.
 */
export async function compressAnimalPhoto(file: File, maxBytes: number): Promise<CompressedPhoto> {
  const image = await loadImageFromBlob(file);
  if (file.size <= maxBytes) return { file, compressed: false };
  const canvas = drawScaledDown(image, PHOTO_MAX_SIDE_PX);
  let photo = new Blob();
  for (const quality of PHOTO_JPEG_QUALITIES) {
    photo = await canvasToBlob(canvas, 'image/jpeg', quality);
    if (photo.size <= maxBytes) break;
  }
  return { file: new File([photo], toJpegFileName(file.name), { type: 'image/jpeg' }), compressed: true };
}

function drawScaledDown(image: HTMLImageElement, longestSidePx: number): HTMLCanvasElement {
  const { naturalWidth, naturalHeight } = image;
  const scale = Math.min(1, longestSidePx / Math.max(naturalWidth, naturalHeight));
  const width = Math.max(1, Math.round(naturalWidth * scale));
  const height = Math.max(1, Math.round(naturalHeight * scale));
  const surface = createCanvas2d(width, height);
  if (!surface) throw new Error('Não foi possível inicializar o processamento da imagem.');
  // JPEG knows no transparency: without a ground, the clear parts of a cut-out picture turn black.
  surface.context.fillStyle = 'white';
  surface.context.fillRect(0, 0, width, height);
  surface.context.drawImage(image, 0, 0, width, height);
  return surface.canvas;
}

function toJpegFileName(fileName: string): string {
  return `${fileName.replace(/\.[^.]*$/, '') || 'animal-photo'}.jpg`;
}
