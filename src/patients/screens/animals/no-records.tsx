import { EmptyState, ErrorState } from '@/ui/index.ts';
import type { RecordsOfAnimal } from './use-records-of-animal.ts';

/** A record shows the newest; the rest stands in the module of its kind. */
export const SHOWN_RECORDS = 8;

interface StateTexts {
  title: string;
  description: string;
}

interface NoRecordsProps {
  reading: RecordsOfAnimal<unknown>;
  none: StateTexts;
  failed: StateTexts;
  /** Without it the block stays blank for the moment that reading takes. */
  loading?: StateTexts;
}

/** Stands for a list without rows: why there are none. */
export function NoRecords({ reading, none, failed, loading }: NoRecordsProps) {
  if (reading.hasFailed) return <ErrorState {...failed} />;
  if (reading.records) return <EmptyState {...none} />;
  return loading && <EmptyState {...loading} />;
}
