import { useMemo } from 'react';
import { useLiveRecords } from '@/app/live-records.ts';
import { type NameAnimal, nameFrom } from '@/patients/model/animal-names.ts';
import { ANIMALS } from './live-patients.ts';

/** For records that keep the name that an animal had when they were written: a renamed one would have two. */
export function useAnimalNames(): NameAnimal {
  const { records } = useLiveRecords(ANIMALS);
  return useMemo(() => nameFrom(records ?? []), [records]);
}
