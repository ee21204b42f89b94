import type { LocalDatabase } from './database.ts';
import { mapStores, type StoreName } from './tables.ts';

/** A table as it stands in the open database; a restore checks its records against it. */
export interface RuntimeStoreSchema {
  name: StoreName;
  keyPath: string | null;
  autoIncrement: boolean;
  indexes: string[];
}

export function describeLocalDatabaseRuntimeSchema(
  database: LocalDatabase,
): Readonly<Record<StoreName, RuntimeStoreSchema>> {
  return mapStores((name) => {
    const { primKey, indexes } = database.table(name).schema;
    return {
      name,
      keyPath: typeof primKey.keyPath === 'string' ? primKey.keyPath : null,
      autoIncrement: primKey.auto === true,
      indexes: indexes.map((index) => index.name),
    };
  });
}
