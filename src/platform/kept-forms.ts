import {
  listPersistentKeys,
  readPersistentString,
  removePersistentString,
  writePersistentString,
} from './string-store.ts';

/*
 * What somebody is typing. The string store takes each letter at once, but the browser may write it to the disk a
 * whole minute later: a phone whose battery dies would lose that minute. A database beside it holds the same texts
 * within milliseconds. It counts only where the string store has fallen behind it.
 */

const PREFIX = 'erp:form:';
/** When this device last kept or forgot a text. */
const LAST_CHANGE_KEY = 'erp:forms-changed-at';
const DATABASE_NAME = 'OstrelVidoda_Forms';
const STORE_NAME = 'forms';
const MS_PER_DAY = 86_400_000;

interface Copy {
  key: string;
  /** Null once it is forgotten: the string store may come back with it. */
  text: string | null;
  changedAt: number;
}

export function keptFormPrefix(name: string, userId: string): string {
  return `${PREFIX}${name}:${userId}:`;
}

export function keepForm(key: string, text: string): void {
  writePersistentString(key, text);
  copy(key, text);
}

export function forgetForm(key: string): void {
  if (readPersistentString(key) === null) return;
  removePersistentString(key);
  copy(key, null);
}

/** Forms that somebody left unsaved. */
export async function listKeptForms(prefix = PREFIX): Promise<string[]> {
  recovery ??= recoverForms().catch(() => {});
  await recovery;
  return listPersistentKeys(prefix);
}

/** For somebody who goes on under another account. */
export async function handOverForms(formerUserId: string, userId: string): Promise<void> {
  for (const key of await listKeptForms()) {
    const text = readPersistentString(key);
    if (text === null || !key.includes(`:${formerUserId}:`)) continue;
    keepForm(key.replace(`:${formerUserId}:`, `:${userId}:`), text);
    forgetForm(key);
  }
}

export async function removeKeptForms(): Promise<void> {
  for (const key of await listKeptForms()) forgetForm(key);
}

function copy(key: string, text: string | null): void {
  // Later than the one before, also where somebody sets the clock back.
  const changedAt = Math.max(Date.now(), readLastChange() + 1);
  writePersistentString(LAST_CHANGE_KEY, String(changedAt));
  ask('readwrite', (store) => store.put({ key, text, changedAt } satisfies Copy)).catch(() => {});
}

function readLastChange(): number {
  return Number(readPersistentString(LAST_CHANGE_KEY)) || 0;
}

let recovery: Promise<void> | undefined;

async function recoverForms(): Promise<void> {
  const copies = await ask<Copy[]>('readonly', (store) => store.getAll());
  // What is being typed in another window is newer than its copy.
  const { held = [] } = await navigator.locks.query();
  const lastChange = readLastChange();
  for (const { key, text, changedAt } of copies) {
    if (changedAt > lastChange && !held.some(({ name }) => name === key)) {
      if (text === null) removePersistentString(key);
      else writePersistentString(key, text);
    } else if (changedAt < lastChange - MS_PER_DAY && readPersistentString(key) === null) {
      await ask('readwrite', (store) => store.delete(key));
    }
  }
}

let opening: Promise<IDBDatabase> | undefined;

async function ask<Result>(
  mode: IDBTransactionMode,
  request: (store: IDBObjectStore) => IDBRequest,
): Promise<Result> {
  opening ??= open();
  const transaction = (await opening).transaction(STORE_NAME, mode);
  return new Promise((resolve, reject) => {
    const asked = request(transaction.objectStore(STORE_NAME));
    transaction.oncomplete = () => resolve(asked.result);
    transaction.onabort = () => reject(transaction.error);
    // The browser need not hear first that nothing follows: by then the page may be gone.
    transaction.commit();
  });
}

function open(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(DATABASE_NAME, 1);
    request.onupgradeneeded = () => request.result.createObjectStore(STORE_NAME, { keyPath: 'key' });
    const openAnew = () => {
      opening = undefined;
    };
    request.onerror = () => {
      openAnew();
      reject(request.error);
    };
    request.onsuccess = () => {
      // Phones close the connections of an application in the background.
      request.result.onclose = openAnew;
      resolve(request.result);
    };
  });
}
