import type { PlainObject } from '@/lib/values.ts';
import { DATABASE_VERSION, mapStores } from '../tables.ts';
import { UPGRADE_REPAIRS } from '../upgrade-repairs.ts';
import { SCHEMA_HISTORY } from '../upgrades/history.ts';
import { RowsInMemory } from '../upgrades/rows-in-memory.ts';
import type { BackupRows } from './all-rows.ts';

/** The tables that a database of this version had. */
export function listTablesAt(version: number): ReadonlySet<string> {
  const tables = new Set<string>();
  for (const { version: since, tables: changed = {} } of SCHEMA_HISTORY) {
    if (since > version) break;
    for (const [name, declaration] of Object.entries(changed)) {
      if (declaration === null) tables.delete(name);
      else tables.add(name);
    }
  }
  return tables;
}

/**
 * Brings the rows of an older backup to where the upgrade of its database would have brought them. What the repairs
 * queue for the server stays out: it may have newer versions.
 */
export async function upgradeRows(
  stores: Readonly<Record<string, readonly PlainObject[]>>,
  version: number,
): Promise<BackupRows> {
  const rows = new RowsInMemory();
  for (const [name, list] of Object.entries(stores)) rows.replace(name, list);
  for (const entry of listEntriesAbove(version)) {
    for (const [from, to] of entry.moves ?? []) {
      rows.replace(
        to,
        rows.list(from).map((row) => ({ ...row, id: row['key'] ?? row['id'] })),
      );
    }
    for (const step of entry.steps ?? []) await step(rows);
    await UPGRADE_REPAIRS[entry.version]?.(rows);
    for (const [name, declaration] of Object.entries(entry.tables ?? {})) {
      if (declaration === null) rows.drop(name);
    }
  }
  rows.drop('outbox');
  return mapStores((name) => rows.list(name));
}

function listEntriesAbove(version: number): typeof SCHEMA_HISTORY {
  const declared = new Set(SCHEMA_HISTORY.map((entry) => entry.version));
  const repairsAlone = Object.keys(UPGRADE_REPAIRS)
    .map(Number)
    .filter((repaired) => !declared.has(repaired))
    .map((repaired) => ({ version: repaired }));
  return [...SCHEMA_HISTORY, ...repairsAlone]
    .filter((entry) => entry.version > version && entry.version <= DATABASE_VERSION)
    .sort((a, b) => a.version - b.version);
}
