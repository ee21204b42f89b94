/*
 * Checks the cropping and scaling of signatures on plain pixel data, without a canvas.
 */
import { expect, it } from 'vitest';
import { findSignatureBounds, fitSignature } from './signature-bounds.ts';

const WIDTH = 200;
const HEIGHT = 100;

/** A transparent picture with marks at these places. */
function drawMarks(marks: readonly (readonly [x: number, y: number, alpha: number])[]) {
  // Four bytes per pixel, alpha last: the mark at 100, 50 lands at (50 * 200 + 100) * 4 + 3 =
  // 40403.
  const data = new Uint8ClampedArray(WIDTH * HEIGHT * 4);
  for (const [x, y, alpha] of marks) data[(y * WIDTH + x) * 4 + 3] = alpha;
  return { data, width: WIDTH, height: HEIGHT };
}

// Alpha 13 counts, 12 doesn't. Left is 100 - 24 = 76 and right 121 + 24 = 145, so 69 wide; the
// bottom, 91 + 24, stops at 100.
it('crops to the strokes and their margin, within the picture', () => {
  const strokes = [
    [100, 50, 255],
    [120, 90, 13],
  ] as const;
  const faintSpot = [3, 3, 12] as const;
  expect(findSignatureBounds(drawMarks([...strokes, faintSpot]))).toEqual({
    left: 76,
    top: 26,
    width: 69,
    height: 74,
  });
  expect(findSignatureBounds(drawMarks([faintSpot]))).toEqual({
    left: 0,
    top: 0,
    width: WIDTH,
    height: HEIGHT,
  });
});

// 2000 by 600 is bound by height, 240 / 600 = 0.4; 1800 by 100 by width, 900 / 1800 = 0.5.
it('fits a signature into the space on prints', () => {
  expect(fitSignature({ width: 2000, height: 600 })).toEqual({ width: 800, height: 240 });
  expect(fitSignature({ width: 1800, height: 100 })).toEqual({ width: 900, height: 50 });
  expect(fitSignature({ width: 300, height: 80 })).toEqual({ width: 300, height: 80 });
});
