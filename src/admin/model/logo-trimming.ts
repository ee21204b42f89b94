import { type Box, findDrawnBox, type Pixels } from '@/lib/drawn-box.ts';

/** What is this faint counts as background. */
const BACKGROUND_ALPHA = 12;
const COLOUR_TOLERANCE = 18;
const MARGIN_RATIO = 0.08;
const MIN_MARGIN_PX = 2;

type Colour = readonly [red: number, green: number, blue: number];

/** The mean of the four corners; clear ones say nothing while others are painted. */
export function estimateBackgroundColor(data: Uint8ClampedArray, width: number, height: number): Colour {
  const corners = [0, width - 1, (height - 1) * width, height * width - 1].map((pixel) => pixel * 4);
  const painted = corners.filter((at) => (data[at + 3] ?? 0) > BACKGROUND_ALPHA);
  const used = painted.length > 0 ? painted : corners;
  const mean = (channel: number) =>
    Math.round(used.reduce((sum, at) => sum + (data[at + channel] ?? 0), 0) / used.length);
  return [mean(0), mean(1), mean(2)];
}

/** The mark without the plain ground around it; null for a picture of a single colour. */
export function findContentBounds(picture: Pixels): Box | null {
  const { data, width, height } = picture;
  const background = estimateBackgroundColor(data, width, height);
  return findDrawnBox(
    picture,
    (at) =>
      (data[at + 3] ?? 0) > BACKGROUND_ALPHA &&
      background.some((level, channel) => Math.abs((data[at + channel] ?? 0) - level) > COLOUR_TOLERANCE),
  );
}

export function marginAround({ width, height }: Pick<Box, 'width' | 'height'>): number {
  return Math.max(MIN_MARGIN_PX, Math.round(Math.min(width, height) * MARGIN_RATIO));
}
