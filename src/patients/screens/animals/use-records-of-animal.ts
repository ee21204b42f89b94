import { useEffect, useState } from 'react';
import { subscribeLocalQuery } from '@/app/live-query.ts';

export interface RecordsOfAnimal<Entry> {
  /** Undefined until they are read. */
  records: readonly Entry[] | undefined;
  /** Then an empty list would say what nobody knows. */
  hasFailed: boolean;
}

const UNREAD = { records: undefined, hasFailed: false };

/** What the clinic wrote down about one animal, kept current. `list` must stay the same function. */
export function useRecordsOfAnimal<Entry>(
  animalId: string,
  list: (animalId: string) => Promise<readonly Entry[]>,
): RecordsOfAnimal<Entry> {
  const [reading, setReading] = useState<RecordsOfAnimal<Entry>>(UNREAD);
  useEffect(() => {
    const subscription = subscribeLocalQuery(() => list(animalId), {
      next: (records) => setReading({ records, hasFailed: false }),
      error: () => setReading({ records: undefined, hasFailed: true }),
    });
    return subscription.unsubscribe;
  }, [animalId, list]);
  return reading;
}
