/*
 * Stores one practice after another in a test clinic, loads each, and checks the word for an
 * animal's owner and how often subscribers are told.
 */
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it, vi } from 'vitest';
import {
  getTenantVerticalProfile,
  loadTenantVertical,
  subscribeTenantVertical,
  TENANT_CONTEXT_KEY,
} from './vertical.ts';

it('takes the words of the practice from the stored data, and those of a horse practice without them', async () => {
  const { appStateKV } = await openTestClinic();
  const onChange = vi.fn();
  subscribeTenantVertical(onChange);
  for (const [stored, ownerTerm] of [
    [{ vertical: 'avestruzes' }, 'Proprietário'],
    [{ vertical: 'misto' }, 'Tutor'],
    [{ vertical: '' }, 'Tutor'],
    [{ vertical: 'equino' }, 'Proprietário'],
  ]) {
    await appStateKV.put(TENANT_CONTEXT_KEY, stored);
    await loadTenantVertical();
    expect(getTenantVerticalProfile().ownerTerm).toBe(ownerTerm);
  }
  // "misto" replaces the horse profile and "equino" brings it back. The unknown "avestruzes" leads
  // to the horse profile that is already current, so it tells nobody.
  expect(onChange).toHaveBeenCalledTimes(2);
});
