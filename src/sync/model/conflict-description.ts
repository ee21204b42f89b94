import { MISSING_VALUE } from '@/lib/formats.ts';
import type { SyncConflictRecord } from './conflict.ts';

/** These differ at every save and tell nobody anything. */
const BOOKKEEPING_FIELDS = ['updatedAt', 'createdAt', 'hlcUpdatedAt', 'schemaVersion', 'normalizedSearch'];
const MAX_LINES = 6;
const MAX_VALUE_LENGTH = 60;

/** `name: "Trovão" → "Trovão II"`, for the first fields in which the two versions differ. */
export function describeConflictFieldDiffs({
  localRecord,
  remoteRecord,
}: Pick<SyncConflictRecord, 'localRecord' | 'remoteRecord'>): string[] {
  const remote = remoteRecord ?? {};
  return [...new Set([...Object.keys(localRecord), ...Object.keys(remote)])]
    .filter((field) => !BOOKKEEPING_FIELDS.includes(field))
    .filter((field) => JSON.stringify(localRecord[field] ?? null) !== JSON.stringify(remote[field] ?? null))
    .sort()
    .slice(0, MAX_LINES)
    .map((field) => `${field}: "${describeValue(localRecord[field])}" → "${describeValue(remote[field])}"`);
}

function describeValue(value: unknown): string {
  const text =
    typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value ?? MISSING_VALUE);
  return text.length > MAX_VALUE_LENGTH ? `${text.slice(0, MAX_VALUE_LENGTH - 3)}…` : text;
}
