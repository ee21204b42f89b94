import { useMemo } from 'react';
import { useLiveRecords } from '@/app/live-records.ts';
import { nameFrom } from '@/patients/model/animal-names.ts';
import { clientDisplayName } from '@/patients/model/client.ts';
import { CLIENTS } from './live-patients.ts';

/** For records whose own copy of their owner's name no form corrects. */
export function useClientNames(): (clientId: string, nameOnRecord: string) => string {
  const { records } = useLiveRecords(CLIENTS);
  return useMemo(
    () => nameFrom((records ?? []).map((client) => ({ id: client.id, name: clientDisplayName(client) }))),
    [records],
  );
}
