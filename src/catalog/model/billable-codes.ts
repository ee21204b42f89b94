/*
 * Reads, writes and continues the numbered codes of services and exams. Both kinds share one
 * parser and one search for the highest number, and differ in prefix and in which records the
 * caller must pass. Nothing is stored here, so two calls with the same list give the same next
 * code.
 */
import { textOr } from '@/lib/stored-values.ts';

export const SERVICE_CODE_PREFIX = 'SERV';
export const SERVICE_CODE_DIGITS = 6;
export const EXAM_CODE_PREFIX = 'EXAM';
export const EXAM_CODE_DIGITS = 6;

interface Coded {
  code: string;
}

export function normalizeServiceCode(code: unknown): string {
  return textOr(code).trim().toUpperCase();
}

export const normalizeExamCode = normalizeServiceCode;

export function parseServiceCodeNumber(code: unknown): number | null {
  return parseCodeNumber(SERVICE_CODE_PREFIX, code);
}

export function parseExamCodeNumber(code: unknown): number | null {
  return parseCodeNumber(EXAM_CODE_PREFIX, code);
}

export function formatServiceCode(number: number): string {
  // Padding never shortens: 31 gives SERV-000031, while 1000000 keeps its seven digits.
  return `${SERVICE_CODE_PREFIX}-${String(number).padStart(SERVICE_CODE_DIGITS, '0')}`;
}

export function formatExamCode(number: number): string {
  return `${EXAM_CODE_PREFIX}-${String(number).padStart(EXAM_CODE_DIGITS, '0')}`;
}

/** Takes the live services alone, so the number of a deleted service may be given again. */
export function nextServiceCode(liveServices: readonly Coded[]): string {
  return formatServiceCode(highestNumber(liveServices, parseServiceCodeNumber) + 1);
}

/** Takes the deleted exams as well: the number of an exam is never given twice. */
export function nextExamCode(allExams: readonly Coded[]): string {
  return formatExamCode(highestNumber(allExams, parseExamCodeNumber) + 1);
}

export function resolveExamCode(code: unknown, allExams: readonly Coded[]): string {
  // Any code that is not blank wins, even one without the EXAM prefix.
  return normalizeExamCode(code) || nextExamCode(allExams);
}

/**
 * " exam-1 " is normalized to "EXAM-1" and gives 1. Without a match, Number(undefined) is NaN,
 * which fails the test below like 0 does, so both give null.
 */
function parseCodeNumber(prefix: string, code: unknown): number | null {
  const digits = new RegExp(`^${prefix}-(\\d+)$`).exec(normalizeServiceCode(code))?.[1];
  const number = Number(digits);
  return Number.isSafeInteger(number) && number > 0 ? number : null;
}

function highestNumber(records: readonly Coded[], parseNumber: (code: string) => number | null): number {
  // Unreadable codes count as 0, and the leading 0 keeps an empty list from giving -Infinity: its
  // next number is 1.
  return Math.max(0, ...records.map((record) => parseNumber(record.code) ?? 0));
}
