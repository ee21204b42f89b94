import { useEffect, useState } from 'react';

export interface ViewportLayout {
  viewport: 'mobile' | 'tabletPortrait' | 'tabletLandscape' | 'notebook' | 'desktop' | 'widescreen';
  /** The widest window of its class, in logical pixels. */
  maxWidth: number;
  /** The drawer slides over the content, the rail can be pinned open, the sidebar stands beside it. */
  navigationMode: 'drawer' | 'rail' | 'sidebar';
  /** The room around a page. How dense the tables are is the user's own choice. */
  densityMode: 'compact' | 'comfortable' | 'spacious';
  /** Whether the user may fold the sidebar: the widest screens always have room for it. */
  supportsUserCollapse: boolean;
}

const WIDESCREEN: ViewportLayout = {
  viewport: 'widescreen',
  maxWidth: Number.POSITIVE_INFINITY,
  navigationMode: 'sidebar',
  densityMode: 'spacious',
  supportsUserCollapse: false,
};

const drawer = { navigationMode: 'drawer', densityMode: 'compact', supportsUserCollapse: false } as const;
const rail = { navigationMode: 'rail', densityMode: 'compact', supportsUserCollapse: false } as const;
const sidebar = {
  navigationMode: 'sidebar',
  densityMode: 'comfortable',
  supportsUserCollapse: true,
} as const;

const VIEWPORT_LAYOUTS: readonly ViewportLayout[] = [
  { viewport: 'mobile', maxWidth: 767, ...drawer },
  { viewport: 'tabletPortrait', maxWidth: 1023, ...drawer },
  { viewport: 'tabletLandscape', maxWidth: 1279, ...rail },
  { viewport: 'notebook', maxWidth: 1439, ...rail },
  { viewport: 'desktop', maxWidth: 1919, ...sidebar },
];

export function resolveViewportLayout(width: number): ViewportLayout {
  return VIEWPORT_LAYOUTS.find((layout) => width <= layout.maxWidth) ?? WIDESCREEN;
}

/** Follows the window, at most once a frame. */
export function useViewportLayout(): ViewportLayout {
  const [layout, setLayout] = useState(() => resolveViewportLayout(window.innerWidth));
  useEffect(() => {
    let frame = 0;
    const measure = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(() => setLayout(resolveViewportLayout(window.innerWidth)));
    };
    // A tablet that is turned reports its new width as a resize too.
    window.addEventListener('resize', measure);
    return () => {
      cancelAnimationFrame(frame);
      window.removeEventListener('resize', measure);
    };
  }, []);
  return layout;
}
