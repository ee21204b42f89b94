/*
 * Keeps the user's choice of theme in storage and React state, and puts the resulting light or
 * dark on the root element. The setter shows a fixed choice at once; "system" is left to the
 * effect, which follows the browser's setting until the choice changes or the component goes.
 */
import { useEffect, useState } from 'react';
import { isOneOf } from '@/lib/values.ts';
import { readPersistentString, writePersistentString } from '@/platform/string-store.ts';

/** The page's own script reads it too, before the first paint. */
const THEME_STORAGE_KEY = 'ost-theme';
const THEME_PREFERENCES = ['system', 'light', 'dark'] as const;
export type ThemePreference = (typeof THEME_PREFERENCES)[number];

function readThemePreference(): ThemePreference {
  const stored = readPersistentString(THEME_STORAGE_KEY);
  // Nothing stored, or an unknown word, gives light and not system.
  return isOneOf(THEME_PREFERENCES, stored) ? stored : 'light';
}

/** The page's own script has applied the stored theme already; this follows what changes afterwards. */
export function useThemePreference() {
  const [preference, setPreference] = useState(readThemePreference);

  useEffect(() => {
    if (preference !== 'system') return;
    const system = matchMedia('(prefers-color-scheme: dark)');
    const follow = () => showTheme(system.matches ? 'dark' : 'light');
    // The listener hears only of later changes, so the present setting is applied here.
    follow();
    system.addEventListener('change', follow);
    return () => system.removeEventListener('change', follow);
  }, [preference]);

  return {
    preference,
    setPreference(next: ThemePreference) {
      writePersistentString(THEME_STORAGE_KEY, next);
      setPreference(next);
      if (next !== 'system') showTheme(next);
    },
  };
}

function showTheme(theme: 'light' | 'dark'): void {
  document.documentElement.dataset['theme'] = theme;
}
