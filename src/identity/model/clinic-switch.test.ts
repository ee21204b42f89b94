/*
 * Runs `decideTenantSwitch` through a table that covers each of its four actions.
 */
import { expect, it } from 'vitest';
import { decideTenantSwitch } from './clinic-switch.ts';

// The columns are the case's name, stored clinic, incoming clinic, waiting changes and expected
// decision. One and three changes are separate cases because the message has a singular and a
// plural.
it.each([
  ['a reply without a clinic', 'a', ' ', 5, { action: 'keep' }],
  ['the same clinic, changes waiting', 'a', ' a ', 5, { action: 'keep' }],
  ['a device without a clinic, changes waiting', null, 'b', 5, { action: 'adopt' }],
  ['another clinic, nothing waiting', 'a', 'b', 0, { action: 'wipe', previousTenantId: 'a' }],
  [
    'another clinic, one change waiting',
    'a',
    'b',
    1,
    { action: 'blocked', message: expect.stringContaining(' tem 1 alteração ainda não sincronizada da ') },
  ],
  [
    'another clinic, three changes waiting',
    'a',
    'b',
    3,
    { action: 'blocked', message: expect.stringContaining(' tem 3 alterações ainda não sincronizadas da ') },
  ],
])('%s', (_, storedTenantId, incomingTenantId, pendingOutboxCount, decision) => {
  // `toMatchObject` compares only the fields that a case names, so the blocked cases check the
  // action and the message but not the count or the previous clinic.
  expect(decideTenantSwitch({ storedTenantId, incomingTenantId, pendingOutboxCount })).toMatchObject(
    decision,
  );
});
