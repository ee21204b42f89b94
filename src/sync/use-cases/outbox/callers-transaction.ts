import type { TransactionRunner } from '@/store/types.ts';

/** For whoever only writes inside the transaction of another change. */
export const CALLERS_TRANSACTION: TransactionRunner = { run: (work) => work() };
