/** In pixels of the picture. */
export interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

const SIGNATURE_MAX_WIDTH = 900;
const SIGNATURE_MAX_HEIGHT = 240;
/** Kept around the strokes. */
const SIGNATURE_CROP_MARGIN = 24;
/** What is this faint counts as paper. */
const SIGNATURE_ALPHA_THRESHOLD = 12;

/** Where the strokes are; the whole picture when nothing is drawn on a transparent ground. */
export function findSignatureBounds({
  data,
  width,
  height,
}: Pick<ImageData, 'data' | 'width' | 'height'>): Box {
  let [left, top, right, bottom] = [width, height, -1, -1];
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      if ((data[(y * width + x) * 4 + 3] ?? 0) <= SIGNATURE_ALPHA_THRESHOLD) continue;
      left = Math.min(left, x);
      right = Math.max(right, x);
      top = Math.min(top, y);
      bottom = y;
    }
  }
  if (right < 0) return { left: 0, top: 0, width, height };
  left = Math.max(0, left - SIGNATURE_CROP_MARGIN);
  top = Math.max(0, top - SIGNATURE_CROP_MARGIN);
  right = Math.min(width - 1, right + SIGNATURE_CROP_MARGIN);
  bottom = Math.min(height - 1, bottom + SIGNATURE_CROP_MARGIN);
  return { left, top, width: right - left + 1, height: bottom - top + 1 };
}

/** The size on prints; small signatures aren't blown up. */
export function fitSignature({ width, height }: Pick<Box, 'width' | 'height'>) {
  const scale = Math.min(1, SIGNATURE_MAX_WIDTH / width, SIGNATURE_MAX_HEIGHT / height);
  return {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  };
}
