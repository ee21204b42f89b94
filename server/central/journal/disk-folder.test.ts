/*
 * Checks on a real folder that a server started on an existing journal answers as the one before
 * it did. The first server is never closed, as after a kill, and each restart reads what the last
 * one left behind.
 */
import { appendFileSync, mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it } from 'vitest';
import { createCentralServer } from '../server.ts';
import { TestDevice } from '../test-device.ts';

/**
 * Made once for the file but removed after each test, so a second test would need a folder of its
 * own.
 */
const folder = mkdtempSync(join(tmpdir(), 'central-'));
afterEach(() => rmSync(folder, { recursive: true }));

it('opens again after a kill, with a torn line cut off and old versions cleared away', async () => {
  const office = new TestDevice(createCentralServer({ dataFolder: folder }), 'office');
  await office.registerClinic('haras');
  // About 13 kB for each of the 21 versions of e1. Once only the latest is kept, the journal must
  // fall below a tenth of its size.
  const notes = 'égua prenhe '.repeat(1000);
  const firstEvent = office.event('encounters', { id: 'e1', notes, updatedAt: '2026-03-05T11:00:00.000Z' });
  const firstReply = await office.call('/sync/push', { events: [firstEvent] });
  for (let minute = 10; minute < 30; minute++) {
    await office.push('encounters', {
      id: 'e1',
      notes,
      minute,
      updatedAt: `2026-03-05T11:${minute}:00.000Z`,
    });
  }
  await office.push('clients', { id: 'c1', updatedAt: '2026-03-05T11:00:00.000Z' });
  const feed = await office.pullAll();
  const { cursor } = await office.call('/sync/pull', { cursor: null, limit: 25, tenantId: office.tenantId });
  const journal = join(folder, 'journal.jsonl');
  const size = statSync(journal).size;
  // Half a line without its end, as a write cut short leaves it.
  appendFileSync(journal, '[["records of');

  for (const restart of ['compacts', 'reads the compacted journal']) {
    const restarted = office.facing(createCentralServer({ dataFolder: folder }));
    // The same event sent again gets its first reply, although e1 has been changed 20 times since.
    expect(await restarted.call('/sync/push', { events: [firstEvent] }), restart).toEqual(firstReply);
    expect(await restarted.pullAll(), restart).toEqual(feed);
    expect(statSync(journal).size, restart).toBeLessThan(size / 10);
  }
  const restarted = office.facing(createCentralServer({ dataFolder: folder }));
  await restarted.push('clients', { id: 'c2', updatedAt: '2026-03-05T12:00:00.000Z' });
  // The cursor was handed out before the restarts and must still mark the same place: only c2
  // comes after it.
  expect(await restarted.pullAll(cursor)).toMatchObject([{ record: { id: 'c2' } }]);
});
