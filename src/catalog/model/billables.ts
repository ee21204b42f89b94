import { parseMoneyInput } from '@/lib/money-input.ts';
import {
  keyOr,
  listOf,
  numberOr,
  oneOfOr,
  presentFields,
  textOr,
  textOrAbsent,
} from '@/lib/stored-values.ts';
import { isPlainObject, storedFields } from '@/lib/values.ts';
import { type RecordParts, WHOLE_FIELDS } from '@/sync/model/record-parts.ts';
import { RECORD_SYNC_STATUSES, type RecordSyncStatus } from '@/sync/model/record-sync-status.ts';
import { normalizeExamCode, normalizeServiceCode } from './billable-codes.ts';

export const EXAM_SCHEMA_VERSION = 1;

/** What two people can change in one service or exam without getting in each other's way. */
export const BILLABLE_PARTS: RecordParts = { ...WHOLE_FIELDS, joinedTexts: ['notes'] };

export const EXAM_TYPE_LABELS = {
  LABORATORIAL: 'Laboratorial',
  IMAGEM: 'Imagem',
} as const;
export type ExamType = keyof typeof EXAM_TYPE_LABELS;

export const EXAM_STATUS_LABELS = {
  ATIVO: 'Ativo',
  INATIVO: 'Inativo',
} as const;
export type BillableStatus = keyof typeof EXAM_STATUS_LABELS;

/** A service the clinic bills: a consultation, a procedure, the way to a stable. */
export interface ServiceRecord {
  id: string;
  schemaVersion: number;
  name: string;
  code: string;
  category: string;
  salePrice: number;
  /** "agendamento": the service starts from an appointment. */
  workflowGrid: 'default' | 'agendamento';
  status: BillableStatus;
  notes: string;
  syncStatus: RecordSyncStatus;
  createdAt: string;
  updatedAt: string;
  deletedAt?: string;
}

/** An exam the clinic offers; its results belong to an encounter. */
export interface Exam {
  id: string;
  schemaVersion: number;
  name: string;
  code: string;
  type: ExamType;
  /** What the exam costs the clinic. */
  baseCost: number;
  salePrice: number;
  status: BillableStatus;
  notes: string;
  syncStatus: RecordSyncStatus;
  createdAt: string;
  updatedAt: string;
  deletedAt?: string;
}

/** Rows of early versions lack fields: one of them would keep the whole list from opening. */
export function normalizeServiceRecord(value: object): ServiceRecord {
  const stored = storedFields<ServiceRecord>(value);
  return {
    id: textOr(stored.id),
    schemaVersion: numberOr(stored.schemaVersion, 1),
    name: textOr(stored.name),
    code: normalizeServiceCode(stored.code),
    category: textOr(stored.category),
    salePrice: parseMoneyInput(stored.salePrice),
    workflowGrid: stored.workflowGrid === 'agendamento' ? 'agendamento' : 'default',
    status: keyOr(EXAM_STATUS_LABELS, stored.status, 'ATIVO'),
    notes: textOr(stored.notes),
    syncStatus: oneOfOr(RECORD_SYNC_STATUSES, stored.syncStatus, 'synced'),
    createdAt: textOr(stored.createdAt),
    updatedAt: textOr(stored.updatedAt),
    ...presentFields({ deletedAt: textOrAbsent(stored.deletedAt) }),
  };
}

export function normalizeExamType(value: unknown): ExamType {
  return keyOr(EXAM_TYPE_LABELS, value, 'LABORATORIAL');
}

export function normalizeExamStatus(value: unknown): BillableStatus {
  return keyOr(EXAM_STATUS_LABELS, value, 'ATIVO');
}

export function normalizeExamSyncStatus(value: unknown): RecordSyncStatus {
  return oneOfOr(RECORD_SYNC_STATUSES, value, 'synced');
}

/** Null for what is no record. A record without an id is given with an empty one: callers drop it. */
export function normalizeExamRecord(value: unknown): Exam | null {
  if (!isPlainObject(value)) return null;
  const stored = storedFields<Exam>(value);
  const now = new Date().toISOString();
  return {
    id: textOrAbsent(stored.id) ?? '',
    schemaVersion: numberOr(stored.schemaVersion, EXAM_SCHEMA_VERSION),
    name: textOr(stored.name).trim(),
    code: normalizeExamCode(stored.code),
    type: normalizeExamType(stored.type),
    baseCost: parseMoneyInput(stored.baseCost),
    salePrice: parseMoneyInput(stored.salePrice),
    status: normalizeExamStatus(stored.status),
    notes: textOr(stored.notes).trim(),
    syncStatus: normalizeExamSyncStatus(stored.syncStatus),
    createdAt: textOrAbsent(stored.createdAt) || now,
    updatedAt: textOrAbsent(stored.updatedAt) || now,
    ...presentFields({ deletedAt: textOrAbsent(stored.deletedAt) }),
  };
}

export function normalizeExamRecords(values: unknown): Exam[] {
  return listOf(values, normalizeExamRecord)
    .filter((exam) => exam !== null)
    .filter((exam) => exam.id !== '');
}
