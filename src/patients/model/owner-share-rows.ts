import { formatNumberInput } from '@/lib/money-input.ts';
import { isFiniteNumber } from '@/lib/values.ts';
import type { OwnerShare } from './animal.ts';
import type { Client } from './client.ts';
import { isWholeSplit, sumOwnerPercents, validateOwnerSplit } from './owner-split.ts';

/** A co-owner as the animal form edits it. */
export interface OwnerShareRow {
  clientId: string;
  percent: string;
}

/** The first press splits the bill between the main owner and somebody else. */
export function addOwnerShareRow(rows: readonly OwnerShareRow[], mainOwnerId: string): OwnerShareRow[] {
  const added = { clientId: '', percent: '' };
  return rows.length === 0 ? [{ clientId: mainOwnerId, percent: '' }, added] : [...rows, added];
}

/**
 * The first row is the main owner's and goes with them, unless somebody else was put there, or the new owner has a row
 * already. Otherwise the bills would go on to whoever sold the horse.
 */
export function followMainOwner(
  rows: readonly OwnerShareRow[],
  { from, to }: { from: string; to: string },
): OwnerShareRow[] {
  const [first, ...others] = rows;
  const isTheirs = first?.clientId === from || first?.clientId === '';
  if (!first || !isTheirs || others.some(({ clientId }) => clientId === to)) return [...rows];
  return [{ ...first, clientId: to }, ...others];
}

/**
 * Whoever has the main owner's row without being that owner. They may have sold, or only changed places with a partner:
 * nobody but the user knows.
 */
export function findFormerOwner(rows: readonly OwnerShareRow[], mainOwnerId: string): string | undefined {
  const first = rows[0]?.clientId;
  return first && mainOwnerId && first !== mainOwnerId ? first : undefined;
}

/** The first row, sold to the main owner, who may have had a share before. One owner left is no split. */
export function passShareOn(rows: readonly OwnerShareRow[], mainOwnerId: string): OwnerShareRow[] {
  const [sold, ...others] = rows;
  const held = others.find(({ clientId }) => clientId === mainOwnerId);
  if (!sold) return [];
  if (!held) return [{ ...sold, clientId: mainOwnerId }, ...others];
  const { total } = sumOwnerShareRows([sold, held]);
  const joined = { ...held, percent: formatNumberInput(total) };
  return others.length > 1 ? [joined, ...others.filter((row) => row !== held)] : [];
}

export interface OwnerShareTotal {
  total: number;
  isWhole: boolean;
}

/** For the running total under the rows; what can't be read yet counts as 0. */
export function sumOwnerShareRows(rows: readonly OwnerShareRow[]): OwnerShareTotal {
  const total = sumOwnerPercents(rows.map(({ percent }) => ({ percent: readPercent(percent) || 0 })));
  return { total, isWhole: isWholeSplit(total) };
}

export function findOwnerSharesError(rows: readonly OwnerShareRow[], mainOwnerId: string): string | null {
  const [first, ...others] = rows;
  if (!first) return null;
  const validation = validateOwnerSplit(rows.map((row) => readRow(row)));
  if (!validation.valid) return validation.error;
  // One payer is no split: the bills of a horse that a company pays for would go to its rider.
  return others.length > 0 || first.clientId === mainOwnerId
    ? null
    : 'Quem paga a conta inteira deve estar em “Proprietário”. Para dividir, adicione outro.';
}

/** Absent unless two or more owners share the bills. */
export function ownerSharesFromRows(
  rows: readonly OwnerShareRow[],
  clients: readonly Client[],
): { ownerShares?: OwnerShare[] } {
  const shares = rows
    .map((row) => readRow(row, clients))
    .filter(({ clientId, percent }) => clientId !== '' && isFiniteNumber(percent));
  return shares.length > 1 ? { ownerShares: shares } : {};
}

function readRow(row: OwnerShareRow, clients: readonly Client[] = []): OwnerShare {
  const clientId = row.clientId.trim();
  const clientName = clients.find(({ id }) => id === clientId)?.name ?? '';
  return { clientId, clientName, percent: readPercent(row.percent) };
}

function readPercent(text: string): number {
  return Number(text.replace(',', '.'));
}
