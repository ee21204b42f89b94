/*
 * Checks which class and navigation a window width gets. A limit belongs to the narrower class:
 * 767 is still mobile, 768 is tabletPortrait.
 */
import { expect, it } from 'vitest';
import { resolveViewportLayout } from './viewport.ts';

it.each([
  [767, 'mobile', 'drawer'],
  [768, 'tabletPortrait', 'drawer'],
  [1023, 'tabletPortrait', 'drawer'],
  [1024, 'tabletLandscape', 'rail'],
  [1280, 'notebook', 'rail'],
  [1439, 'notebook', 'rail'],
  [1440, 'desktop', 'sidebar'],
  [1919, 'desktop', 'sidebar'],
  [1920, 'widescreen', 'sidebar'],
])('a window of %i pixels is a %s with a %s', (width, viewport, navigationMode) => {
  expect(resolveViewportLayout(width)).toMatchObject({ viewport, navigationMode });
});
