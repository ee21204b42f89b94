import type { LiveResult } from '@/app/live-query.ts';
import { EmptyState, ErrorState } from '@/ui/index.ts';

/** A record shows the newest; the rest stands in the module of its kind. */
export const SHOWN_RECORDS = 8;

interface StateTexts {
  title: string;
  description: string;
}

interface NoRecordsProps {
  reading: LiveResult<unknown>;
  none: StateTexts;
  failed: StateTexts;
  /** Without it the block stays blank for the moment that reading takes. */
  loading?: StateTexts;
}

/** Stands for a list without rows: why there are none. */
export function NoRecords({ reading, none, failed, loading }: NoRecordsProps) {
  if (reading.hasFailed) return <ErrorState {...failed} />;
  if (reading.result) return <EmptyState {...none} />;
  return loading && <EmptyState {...loading} />;
}
