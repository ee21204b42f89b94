/*
 * Checks the contrast of the colour tokens in both themes. It reads the stylesheet as text,
 * collects the colours of each theme into a map, and looks up each pair of front and surface
 * there. `contrast` compares the luminance of the two, and the pairs below the required ratio are
 * gathered into one list.
 */
import { readFileSync } from 'node:fs';
import { describe, expect, it } from 'vitest';

const SURFACES = ['ground', 'sheet', 'raised', 'field', 'hover', 'selected'];
const TONES = ['neutral', 'info', 'success', 'warning', 'danger'];

/** Text that people read in the sun and in dark barns: at least 4.5 to 1. */
const TEXTS: [text: string, surfaces: string[]][] = [
  ['ink', SURFACES],
  ['ink-2', SURFACES],
  ['ink-3', SURFACES],
  ['link', SURFACES],
  ['on-action', ['action', 'action-hover', 'action-pressed']],
  ['on-danger', ['danger-solid', 'danger-hover']],
  ['on-toast', ['toast']],
  ['danger-text', ['sheet', 'raised', 'neutral-soft', 'field-invalid']],
  ...TONES.map((tone): [string, string[]] => [`${tone}-text`, [`${tone}-soft`]]),
];

/** What only has to be seen: lines of fields, marks and the focus, at least 3 to 1. */
const SHAPES: [shape: string, surfaces: string[]][] = [
  ['field-line', ['sheet', 'ground', 'raised']],
  ['focus', ['sheet', 'ground', 'raised']],
  ...TONES.map((tone): [string, string[]] => [`${tone}-solid`, ['sheet', 'ground', `${tone}-soft`]]),
];

const css = readFileSync(new URL('./tokens.css', import.meta.url), 'utf8');
const [lightCss = '', darkCss = ''] = css.split('@media screen');
const light = coloursOf(lightCss);
/**
 * Later entries win, so a colour that the dark part doesn't set again keeps its light value, as in
 * the cascade.
 */
const dark = new Map([...light, ...coloursOf(darkCss)]);

describe.each([
  ['light', light],
  ['dark', dark],
])('the %s theme', (_theme, colours) => {
  it.each([
    ['reads', TEXTS, 4.5],
    ['is seen', SHAPES, 3],
  ] as const)('%s on every surface', (_verb, pairs, least) => {
    // The negated comparison also catches NaN, which is what a token missing from the map leads
    // to; `contrast < least` would let it pass.
    const tooFaint = pairs.flatMap(([front, surfaces]) =>
      surfaces
        .map((surface) => ({ front, surface, contrast: contrast(colours.get(front), colours.get(surface)) }))
        .filter(({ contrast }) => !(contrast >= least)),
    );
    expect(tooFaint).toEqual([]);
  });
});

function coloursOf(source: string): Map<string, string> {
  // Only six lowercase hex digits directly followed by a semicolon count; a token written
  // otherwise is missing from the map.
  return new Map(
    [...source.matchAll(/--([\w-]+): #([0-9a-f]{6});/g)].map(([, name = '', hex = '']) => [name, hex]),
  );
}

function contrast(front = '', back = ''): number {
  // Sorted first, so the order of the arguments doesn't matter: white and black give (1 + 0.05) /
  // (0 + 0.05) = 21 either way.
  const [darker = 0, lighter = 0] = [luminance(front), luminance(back)].sort((a, b) => a - b);
  return (lighter + 0.05) / (darker + 0.05);
}

function luminance(hex: string): number {
  // The pairs of digits at 0, 2 and 4, each scaled to 0–1 and made linear before weighing.
  const [red = 0, green = 0, blue = 0] = [0, 2, 4].map((at) => {
    const channel = Number.parseInt(hex.slice(at, at + 2), 16) / 255;
    return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}
