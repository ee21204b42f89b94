import { codeOr, convertedNumberOr, textOr } from '@/lib/stored-values.ts';
import { optionalString, storedFields } from '@/lib/values.ts';
import type { StampedVersion } from '@/sync/model/version-stamps.ts';
import type { BillingType, ChargeStatus, PaymentMethod } from './receivable-labels.ts';
import type { Supersession } from './supersession.ts';

export const CHARGE_SCHEMA_VERSION = 3;

export type ChargeSource = 'encounter_finalize' | 'batch_finalize';
/** How an encounter's discount was given: in reais or as a percentage. */
export type DiscountType = 'value' | 'percent';
/** How a batch's discount was given. It is not `DiscountType`: both are stored, under different words. */
export type BatchDiscountMode = 'amount' | 'percent';
/** With `auto` the open installments are paid by themselves once they fall due. */
export type SettlementMode = 'manual' | 'auto';

/**
 * What a payer owes for an encounter or for a batch of them. It is never deleted, only cancelled or
 * superseded. Amounts are reais.
 */
export interface Charge extends Supersession, StampedVersion {
  id: string;
  schemaVersion: number;
  /** Null on a batch charge. */
  encounterId: string | null;
  /** Null on an encounter's own charge. */
  batchCloseId: string | null;
  /** The payer: the encounter's client, or one of the animal's owners. */
  clientId: string;
  clientName: string;
  /** Shared by the charges that bill one encounter to several owners. */
  ownerSplitGroupId?: string;
  idempotencyKey: string;
  source: ChargeSource;
  billingType: BillingType;
  installmentCount: number;
  /** Absent, like the net amount, on charges of early versions: `totalAmount` is all they say. */
  grossAmount?: number;
  /** In reais, however the discount was given. */
  discountAmount?: number;
  discountType?: DiscountType;
  discountMode?: BatchDiscountMode | null;
  discountValue?: number;
  discountReason?: string | null;
  netAmount?: number;
  /** What is owed: the net amount, until interest or a settlement discount changes it. */
  totalAmount: number;
  /** What each payment took on top, or let off (below 0). The total has it already; two devices' versions need it. */
  paymentDifferences?: Readonly<Record<string, number>>;
  paidAmount: number;
  status: ChargeStatus;
  dueAt: string | null;
  notes: string;
  cancelledAt?: string | null;
  createdAt: string;
  updatedAt: string;
}

/** One installment as the user plans it, before the charge exists. */
export interface PlannedInstallment {
  amount: number;
  /** A calendar date or an ISO time; only its first ten characters count. */
  dueAt: string;
  autoSettle?: boolean | undefined;
  /** Until now: what is paid of it is paid today, not on the day when it was due. */
  wasOwed?: boolean | undefined;
  /** Takes the place of the charge's method for this installment. */
  paymentMethod?: PaymentMethod | undefined;
  /** Comes on top of the amount. */
  feeAmount?: number | undefined;
}

export interface SnapshotParcel {
  installmentNumber: number;
  amount: number;
  dueAt: string;
  autoSettle: boolean;
  paymentMethod: PaymentMethod;
}

export interface OwnerSplitEntry {
  clientId: string;
  clientName: string;
  amount: number;
  paidAmount: number;
}

/** How an encounter was billed, kept on the encounter for its screens and printed pages. */
export interface EncounterFinancialSnapshot {
  source: ChargeSource;
  /** With several owners, the first one's charge. */
  chargeId: string | null;
  /** The encounter's client, even when somebody else pays. */
  clientId: string;
  clientName: string;
  totalAmount: number;
  amountReceivedNow: number;
  openAmount: number;
  receiveNow: boolean;
  /** What was paid since, and what payments let off or took on top. Only documents know it, which say what is owed now. */
  amountReceivedLater?: number;
  /** The visit's part of what its batch was let off. */
  batchDiscount?: number;
  settlementDiscount?: number;
  settlementInterest?: number;
  paymentMethod: PaymentMethod;
  paymentCondition: string;
  billingType: BillingType;
  titleGroupingMode: 'per_encounter' | 'consolidated';
  settlementMode: SettlementMode;
  installmentsCount: number;
  firstDueAt: string;
  installmentIntervalDays: number;
  parcels: SnapshotParcel[];
  notes: string;
  createdAt: string;
  ownerSplitGroupId?: string;
  ownerSplit?: OwnerSplitEntry[];
}

export function createEncounterFinancialSnapshot(
  clientId: string,
  clientName: string,
  source: ChargeSource,
): EncounterFinancialSnapshot {
  return {
    source,
    chargeId: null,
    clientId,
    clientName,
    totalAmount: 0,
    amountReceivedNow: 0,
    openAmount: 0,
    receiveNow: false,
    paymentMethod: 'pix',
    paymentCondition: '',
    billingType: 'single',
    titleGroupingMode: source === 'batch_finalize' ? 'consolidated' : 'per_encounter',
    settlementMode: 'manual',
    installmentsCount: 1,
    firstDueAt: '',
    installmentIntervalDays: 30,
    parcels: [],
    notes: '',
    createdAt: new Date().toISOString(),
  };
}

/** Charges of early versions lack these fields. They are filled on writing too: lookups go by them. */
export function normalizeCharge(value: unknown): Charge {
  const charge = storedFields<Charge>(value) as Charge;
  return {
    ...charge,
    clientId: textOr(charge.clientId),
    clientName: textOr(charge.clientName),
    totalAmount: convertedNumberOr(charge.totalAmount, 0),
    paidAmount: convertedNumberOr(charge.paidAmount, 0),
    // Without a status it is still owed, and must not vanish from the lists.
    status: codeOr(charge.status, 'pending'),
    encounterId: charge.encounterId ?? null,
    batchCloseId: charge.batchCloseId ?? null,
    idempotencyKey: textOr(charge.idempotencyKey),
    source: codeOr(charge.source, 'encounter_finalize'),
    billingType: codeOr(charge.billingType, 'single'),
    installmentCount: charge.installmentCount ?? 1,
    dueAt: optionalString(charge.dueAt),
    notes: textOr(charge.notes),
    createdAt: textOr(charge.createdAt),
    updatedAt: textOr(charge.updatedAt),
  };
}
