/*
 * Turns a picked image file into a cropped PNG in base64, ready to be kept with a user. The file
 * is checked, decoded and drawn at full size; its pixels give the box of the strokes, the box
 * gives the print size, and cutOut draws that part onto a second canvas. Any step that can't be
 * done throws a message meant for the person.
 */
import type { UserSignature } from '@/identity/model/user.ts';
import type { Box } from '@/lib/drawn-box.ts';
import { canvasToBlob, createCanvas2d, loadImageFromBlob } from '@/platform/images.ts';
import { bytesToBase64 } from '@/platform/web-crypto.ts';
import { findSignatureBounds, fitSignature } from './signature-bounds.ts';

/**
 * Inclusive: a file of exactly 8,388,608 bytes still passes.
 */
const SIGNATURE_SOURCE_MAX_BYTES = 8 * 1024 * 1024;
/**
 * Measured on the PNG, 256,000 bytes; as base64 it grows by about a third.
 */
const SIGNATURE_OUTPUT_MAX_BYTES = 250 * 1024;

export interface PreparedSignature {
  signature: UserSignature;
  /** Whether the picture was cropped, scaled down or packed tighter. */
  optimized: boolean;
}

/** Crops a scanned signature to its strokes and makes it small enough for every print and every device. */
export async function prepareSignatureImage(file: File): Promise<PreparedSignature> {
  assertSignatureSource(file);
  const image = await loadImageFromBlob(file);
  const width = image.naturalWidth || image.width;
  const height = image.naturalHeight || image.height;
  // A canvas without area has no pixels to read, and getImageData would throw an error of its own.
  if (width <= 0 || height <= 0) {
    throw new Error('Não foi possível identificar as dimensões da assinatura.');
  }
  const drawn = createCanvas2d(width, height, { willReadFrequently: true });
  if (!drawn) throw new Error('Não foi possível inicializar o processamento da assinatura.');
  drawn.context.drawImage(image, 0, 0);
  const box = findSignatureBounds(drawn.context.getImageData(0, 0, width, height));
  // A box of 1000 by 300 is scaled by min(1, 0.9, 0.8) = 0.8 to 800 by 240.
  const size = fitSignature(box);
  const png = await cutOut(drawn.canvas, box, size);
  const content = bytesToBase64(new Uint8Array(await png.arrayBuffer()));
  return {
    signature: { mimeType: 'image/png', content, uploadedAt: new Date().toISOString() },
    // A cropped or scaled picture never keeps both sides.
    optimized: png.size < file.size || size.width !== width || size.height !== height,
  };
}

/**
 * Runs before decoding, so an oversized file is turned away without being unpacked.
 */
function assertSignatureSource({ type, size }: File): void {
  if (!type.startsWith('image/')) throw new Error('Envie uma imagem válida para a assinatura.');
  if (size > SIGNATURE_SOURCE_MAX_BYTES) {
    throw new Error('Assinatura acima do limite técnico de origem. Envie uma imagem de até 8 MB.');
  }
}

/**
 * The box is in pixels of the source, the size in pixels of the result; drawing from one to the
 * other crops and scales in one step.
 */
async function cutOut(source: HTMLCanvasElement, box: Box, { width, height }: Pick<Box, 'width' | 'height'>) {
  const cut = createCanvas2d(width, height);
  if (!cut) throw new Error('Não foi possível criar a assinatura otimizada.');
  cut.context.drawImage(source, box.left, box.top, box.width, box.height, 0, 0, width, height);
  const png = await canvasToBlob(cut.canvas, 'image/png');
  if (png.size > SIGNATURE_OUTPUT_MAX_BYTES) {
    throw new Error(
      'Imagem de assinatura muito grande mesmo após otimização. Recorte a assinatura e tente novamente.',
    );
  }
  return png;
}
