/*
 * Keeps the density of the tables in React state, on the root element and in persistent storage;
 * the returned setter changes all three together.
 */
import { useState } from 'react';
import { readPersistentString, writePersistentString } from '@/platform/string-store.ts';

/** The page's own script reads it too, before the first paint. */
const DENSITY_STORAGE_KEY = 'ost-density';
type TableDensity = 'comfortable' | 'compact';

function readDensityPreference(): TableDensity {
  return readPersistentString(DENSITY_STORAGE_KEY) === 'compact' ? 'compact' : 'comfortable';
}

/**
 * Comfortable is the default and is shown by the absence of the attribute, but it is stored like
 * the other.
 */
function applyDensityPreference(density: TableDensity): void {
  if (density === 'compact') document.documentElement.dataset['density'] = density;
  else delete document.documentElement.dataset['density'];
  writePersistentString(DENSITY_STORAGE_KEY, density);
}

export function useTableDensity() {
  const [density, setDensity] = useState(readDensityPreference);
  return {
    density,
    setDensity(next: TableDensity) {
      applyDensityPreference(next);
      setDensity(next);
    },
  };
}
