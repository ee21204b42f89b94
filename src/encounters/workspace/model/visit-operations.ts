/*
 * Types for the calls by which a visit is saved, has its stock applied, loses a line and is
 * billed; nothing here runs. Most calls resolve to an `Answer`, so a caller has to rule out the
 * refusal before it reads the encounter that came back. Whoever acts is handed in with the input
 * where a call needs to know it.
 */
import type { VaccineRecord } from '@/clinical/model/vaccine-record.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import type { ResponsibleChangeRights } from '@/encounters/domain/model/responsible-change.ts';
import type { DiscountType, PlannedInstallment, SettlementMode } from '@/finance/model/charge.ts';
import type { PaidBefore } from '@/finance/model/paid-before.ts';
import type { PaymentMethod } from '@/finance/model/receivable-labels.ts';
import type { Refusal } from '@/lib/refusal.ts';
import type { OwnerShare } from '@/patients/model/animal.ts';

interface Actor {
  id: string;
  login?: string | undefined;
}

/**
 * What an operation gives back lies beside `success: true`, not below it: `Answer<{ encounter:
 * Encounter }>` is read as `answer.encounter`.
 */
type Answer<Result extends object = object> = Promise<({ success: true } & Result) | Refusal>;

/** What the workspace needs of the operations on visits. */
export interface VisitOperations {
  createEncounter: { reserveNumberForCommit(encounterId: string): Promise<string> };
  persistEncounterDraft: {
    execute(
      input: Partial<ResponsibleChangeRights> & {
        encounter: Encounter;
        /**
         * Required as well as `encounter`, so a caller has to keep the visit from which the
         * editing began.
         */
        editedFrom: Encounter;
        vaccineRecordsToUpsert?: readonly VaccineRecord[];
        actor: Actor;
      },
    ): Answer<{ encounter: Encounter }>;
  };
  applyEncounterItemInventory: { execute(input: { encounterId: string }): Answer };
  mutateEncounterItem: {
    deleteItem(input: {
      item: Pick<EncounterItem, 'id' | 'encounterId'>;
      actor: Actor;
      userPermissions: readonly string[];
    }): Answer;
  };
}

export interface BilledVisitInput {
  encounterId: string;
  installments: readonly PlannedInstallment[];
  ownerShares?: readonly OwnerShare[] | undefined;
  paymentMethod: PaymentMethod;
  paymentCondition: string;
  autoSettle: boolean;
  settlementMode: SettlementMode;
  notes: string;
  grossAmount: number;
  discountAmount: number;
  discountType: DiscountType;
  discountReason?: string | undefined;
  netAmount: number;
  actor: Actor;
  userPermissions: readonly string[];
}

/** What ending a visit needs of them. */
export interface BillingOperations {
  /**
   * No refusal in this type: a failure can reach the caller only as a rejected promise.
   */
  loadAlreadyPaid: { execute(encounterId: string, total: number): Promise<PaidBefore> };
  finalizeEncounter: {
    execute(input: BilledVisitInput): Answer<{ encounter: Encounter; stockAlerts: readonly string[] }>;
  };
}
