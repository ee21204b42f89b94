/*
 * Checks that a failed change counted in the summary leaves the visit at "Salvo local" under a
 * "conflict" status, until isGivenUp says the trouble is its own.
 */
import { expect, it } from 'vitest';
import { createEmptySyncSummary } from '@/sync/model/sync-summary.ts';
import { describeSyncIndicator } from './sync-indicator.ts';

it.each([
  [false, 'Salvo local'],
  [true, 'Não enviado'],
])('tells a visit what troubles it, not what troubles another record: %s', (isGivenUp, label) => {
  const summary = { ...createEmptySyncSummary(), failedCount: 1 };
  const situation = { isSaving: false, isOnline: true, status: 'conflict', summary, isGivenUp } as const;
  expect(describeSyncIndicator(situation)).toMatchObject({ label });
});
