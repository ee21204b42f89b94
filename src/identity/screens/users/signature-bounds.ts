import { type Box, findDrawnBox, type Pixels } from '@/lib/drawn-box.ts';

const SIGNATURE_MAX_WIDTH = 900;
const SIGNATURE_MAX_HEIGHT = 240;
/** Kept around the strokes. */
const SIGNATURE_CROP_MARGIN = 24;
/** What is this faint counts as paper. */
const SIGNATURE_ALPHA_THRESHOLD = 12;

/** Where the strokes are; the whole picture when nothing is drawn on a transparent ground. */
export function findSignatureBounds(picture: Pixels): Box {
  const { data, width, height } = picture;
  const strokes = findDrawnBox(picture, (at) => (data[at + 3] ?? 0) > SIGNATURE_ALPHA_THRESHOLD);
  if (!strokes) return { left: 0, top: 0, width, height };
  const left = Math.max(0, strokes.left - SIGNATURE_CROP_MARGIN);
  const top = Math.max(0, strokes.top - SIGNATURE_CROP_MARGIN);
  const right = Math.min(width, strokes.left + strokes.width + SIGNATURE_CROP_MARGIN);
  const bottom = Math.min(height, strokes.top + strokes.height + SIGNATURE_CROP_MARGIN);
  return { left, top, width: right - left, height: bottom - top };
}

/** The size on prints; small signatures aren't blown up. */
export function fitSignature({ width, height }: Pick<Box, 'width' | 'height'>) {
  const scale = Math.min(1, SIGNATURE_MAX_WIDTH / width, SIGNATURE_MAX_HEIGHT / height);
  return {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  };
}
