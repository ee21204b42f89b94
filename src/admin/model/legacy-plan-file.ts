import { readRefusal, refuse } from '@/lib/refusal.ts';
import { parseJson } from '@/lib/stored-values.ts';
import { isNonBlankText, isPlainObject, type PlainObject } from '@/lib/values.ts';

export type PlanReading<Plan, Summary> =
  { ok: true; plan: Plan; summary: Summary } | { ok: false; reason: string };

/** Reads a plan to the first fault, which the person who chose the file is told. */
export function readToFirstFault<Plan, Summary>(
  read: () => Plan,
  summarize: (plan: Plan) => Summary,
): PlanReading<Plan, Summary> {
  try {
    const plan = read();
    return { ok: true, plan, summary: summarize(plan) };
  } catch (error) {
    const refusal = readRefusal(error);
    if (refusal) return { ok: false, reason: refusal.message };
    throw error;
  }
}

/** The plan in a file's text, of which nothing else has been checked yet. */
export function readPlanFile(text: string, notJson: string, noPlan: string): PlainObject {
  const plan = parseJson(text);
  if (plan === undefined) refuse(notJson);
  return isPlainObject(plan) ? plan : refuse(noPlan);
}

export function requireText(value: unknown, reason: string): string {
  return isNonBlankText(value) ? value : refuse(reason);
}

export function requireList(value: unknown, reason: string): unknown[] {
  return Array.isArray(value) ? value : refuse(reason);
}

export function requireTexts(value: unknown, reason: string): string[] {
  const list = requireList(value, reason);
  return list.every(isNonBlankText) ? list : refuse(reason);
}

export function requireRecord(value: unknown, reason: string): PlainObject {
  return isPlainObject(value) ? value : refuse(reason);
}
