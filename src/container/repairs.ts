export { backfillMissingClients } from '@/store/repairs/backfill-missing-clients.ts';
export { repairReactivatedChargeState } from '@/store/repairs/repair-reactivated-charge-state.ts';
export { repairReferenceCostScaleAgain } from '@/store/repairs/repair-reference-cost-scale.ts';
