/*
 * Runs the audit service over the audit store of a test clinic, so that both halves of an entry
 * are seen: the fields that capture fills in, and the numbers that the store adds on append. Each
 * test opens its own clinic, so its numbering starts from nothing.
 */
import { openTestClinic, TEST_NOW } from '@tests/support/test-clinic.ts';
import { expect, it } from 'vitest';
import { AuditService } from './audit-service.ts';

const actor = { id: 'system.local' };

it('writes entries that need no more than what happened to whom', async () => {
  const { audit } = await openTestClinic();

  const event = await new AuditService(audit).capture({
    entityName: 'clients',
    entityId: 'ana',
    eventType: 'clients.merge',
    actor,
  });

  expect(event).toEqual({
    id: expect.stringMatching(/^audit_/),
    entityName: 'clients',
    entityId: 'ana',
    eventType: 'clients.merge',
    actorId: 'system.local',
    payload: {},
    occurredAt: TEST_NOW,
    origin: 'web',
    outcome: 'success',
    syncStatus: 'not_applicable',
    sensitivity: 'internal',
    retentionClass: 'standard',
  });
  // The event that capture returned has no numbers; the stored entry alone carries them, here from
  // '0' to '1'.
  expect(await audit.list()).toEqual([{ ...event, baseRevision: '0', revision: '1', newRevision: '1' }]);
});

it('numbers the entries of each entity without gap or repetition, also when they come at once', async () => {
  const { audit } = await openTestClinic();
  const service = new AuditService(audit);
  const write = (entityName: string, revision?: string) =>
    service.capture({ entityName, entityId: 'ana', eventType: 'x', actor, ...(revision && { revision }) });

  await Promise.all([write('clients'), write('clients'), write('animals'), write('clients')]);
  // A given revision stands even when it leaves a gap. The 'x' after it is no number, so that
  // entry gets the next one, 8 after 7.
  await write('clients', '7');
  await write('clients', 'x');

  const revisions = (await audit.list())
    .filter((event) => event.entityName === 'clients')
    .map((event) => event.revision);
  expect(revisions.sort()).toEqual(['1', '2', '3', '7', '8']);
});
