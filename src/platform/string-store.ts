/*
 * The browser's string stores can be missing, full or forbidden by its settings. The clinic's work goes on
 * without them, so nothing here throws.
 */

export function readPersistentString(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export function writePersistentString(key: string, text: string): boolean {
  try {
    localStorage.setItem(key, text);
    return true;
  } catch {
    return false;
  }
}

export function removePersistentString(key: string): boolean {
  try {
    localStorage.removeItem(key);
    return true;
  } catch {
    return false;
  }
}

export function listPersistentKeys(prefix: string): string[] {
  try {
    return Object.keys(localStorage).filter((key) => key.startsWith(prefix));
  } catch {
    return [];
  }
}

export function readSessionString(key: string): string | null {
  try {
    return sessionStorage.getItem(key);
  } catch {
    return null;
  }
}

const memory = new Map<string, string>();

/** Keeps what it is given until the application restarts, even where the browser stores nothing. */
export const safePersistentStore = {
  /** The stored text comes first: another tab may have written it since. */
  getItem: (key: string): string | null => readPersistentString(key) ?? memory.get(key) ?? null,
  setItem(key: string, text: string): void {
    writePersistentString(key, text);
    memory.set(key, text);
  },
  removeItem(key: string): void {
    memory.delete(key);
    removePersistentString(key);
  },
};
