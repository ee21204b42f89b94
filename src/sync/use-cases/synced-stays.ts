import {
  isHospitalizationRecord,
  normalizeHospitalization,
} from '@/clinical/model/hospitalization-record.ts';
import { buildStayChange } from '@/clinical/model/stay-changes.ts';
import { keepWhatWasDone } from '@/clinical/model/stay-parts.ts';
import type { Stores } from '@/store/types.ts';
import type { OutboxWriter } from '../model/outbox.ts';
import { joinedRecords } from './joined-records.ts';
import { staysIn } from './keyed-records.ts';
import type { SyncedEntity } from './synced-entity.ts';

/** One person is at the stall, another at the desk: each writes into the same stay. */
export function syncedStays(stores: Stores, outbox: OutboxWriter): SyncedEntity {
  const records = joinedRecords(
    {
      table: 'appState',
      name: 'hospitalizations',
      store: staysIn(stores.appStateKV),
      read: normalizeHospitalization,
      complete: keepWhatWasDone,
      // It differs between two devices that know the same: they would send each other the stay for ever.
      readShared: ({ revisionNumber: _count, ...stay }) => stay,
      finish: (merged, { own, servers }) => ({
        ...merged,
        revisionNumber: Math.max(own.revisionNumber, servers.revisionNumber) + 1,
      }),
      buildChange: (stay, baseRevision) => buildStayChange('update', stay, baseRevision),
    },
    { stores, outbox },
  );
  return {
    ...records,
    onPulledDeletion: 'ignore',
    storePulled: (pulled) => records.storePulled(pulled.filter(isHospitalizationRecord)),
  };
}
