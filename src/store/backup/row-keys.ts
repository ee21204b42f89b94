import { refuse } from '@/lib/refusal.ts';
import { asPlainObject, isPlainObject, type PlainObject } from '@/lib/values.ts';
import { BACKUP_STORE_KEY_FIELD, isStoreName } from '../tables.ts';

/**
 * Early versions stored numbers as keys. All that names a record becomes text, as the keys of today: a 7 would
 * find no "7". Changes the rows themselves, which fill half the memory.
 */
export function giveTextKeys(name: string, rows: readonly unknown[]): PlainObject[] {
  const keyField = isStoreName(name) ? BACKUP_STORE_KEY_FIELD[name] : 'id';
  const otherField = keyField === 'id' ? 'key' : 'id';
  return rows.map((value, place) => {
    if (!isPlainObject(value)) {
      refuse(
        `Restore bloqueado na migração da store "${name}": Store "${name}": registro ${place} inválido (esperado objeto).`,
      );
    }
    const row = value;
    const key = row[keyField] ?? row[otherField] ?? row['uuid'] ?? row['codigo'] ?? row['code'] ?? '';
    row[keyField] = String(key).trim();
    writeReferencesAsText(row);
    return row;
  });
}

function writeReferencesAsText(value: unknown): void {
  if (Array.isArray(value)) {
    for (const entry of value) writeReferencesAsText(entry);
    return;
  }
  const record = asPlainObject(value);
  for (const field in record) {
    const held = record[field];
    if (typeof held === 'number') {
      if (field.endsWith('Id')) record[field] = String(held);
    } else if (typeof held === 'object' && held !== null) {
      if (field.endsWith('Ids') && Array.isArray(held)) {
        record[field] = held.map((id: unknown) => (typeof id === 'number' ? String(id) : id));
      } else writeReferencesAsText(held);
    }
  }
}
