import { vi } from 'vitest';

/** Gives the code under test an empty `localStorage`; another tab would write to what is returned. */
export function stubStringStorage(): Map<string, string> {
  const texts = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => texts.get(key) ?? null,
    setItem: (key: string, text: string) => texts.set(key, text),
    removeItem: (key: string) => texts.delete(key),
  });
  return texts;
}
