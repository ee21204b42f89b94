/*
 * Finds client ids that encounters, animals and charges mention but the clients table lacks, and
 * builds one row for each id from the names those records carry. The new rows are only returned,
 * so the caller has to add them to its own.
 */
import { groupBy } from '@/lib/group-by.ts';
import type { PlainObject } from '@/lib/values.ts';
import { chooseBackfillClientName, describeOrigin, rebuildClient } from '../repairs/missing-client.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { BackupRows } from './all-rows.ts';

const SOURCES = ['encounters', 'animals', 'charges'] as const;

/** The clients that other records name and the backup lacks. */
export function rebuildMissingClients(rows: BackupRows, now: string): PlainObject[] {
  // The empty string counts as known, so a record without a client id never yields a client.
  const known = new Set(['', ...rows.clients.map(({ id }) => textOr(id))]);
  const references = SOURCES.flatMap((source) =>
    rows[source]
      .map(({ id, clientId, clientName }) => ({
        clientId: textOr(clientId).trim(),
        clientName: textOr(clientName).trim(),
        source,
        sourceId: textOr(id),
      }))
      .filter(({ clientId, clientName }) => clientName !== '' && !known.has(clientId)),
  );
  return [...groupBy(references, ({ clientId }) => clientId)].flatMap(([clientId, group]) => {
    const name = chooseBackfillClientName(group);
    return name === '' ? [] : [{ ...rebuildClient(clientId, name, describeOrigin(group), now) }];
  });
}
