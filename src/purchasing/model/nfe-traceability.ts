import { roundQuantity, sumQuantities } from '@/catalog/model/quantity.ts';
import { isCalendarDate } from '@/lib/dates.ts';
import { findElements, readText, type XmlElement } from '@/lib/xml-elements.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import { beginsWithDate } from './nfe-elements.ts';
import { digitsOnly, parseDecimal } from './values.ts';

/** A lot as the supplier's file tells of it, in the file's own words. */
interface RastroGroup {
  nLote: string;
  qLote: string;
  dFab: string;
  dVal: string;
  cAgreg: string;
}

interface LineOfFile {
  det: XmlElement;
  lineNumber: number;
  quantity: number;
  /** As taxes count it. */
  taxedQuantity: number;
  accessKey: string;
  /** When the invoice was issued, in the file's words. */
  issued: string;
}

const TEN_YEARS_MS = 10 * 31_557_600_000;

/**
 * The lots of a line, and how much of it each is. They stand together, under their earliest expiry, where the file
 * doesn't tell how much came of each.
 */
export function readTraceability(line: LineOfFile) {
  const { det, quantity, taxedQuantity, issued } = line;
  const groups = findElements(det, 'rastro').map(readGroup);
  const valid = groups.filter((group) => !isPlaceholderRastro(group, issued, quantity));
  const total = sumQuantities(valid.map(({ qLote }) => parseDecimal(qLote)));
  const isCounted = [quantity, taxedQuantity].map(roundQuantity).includes(total);
  if (valid.length < 2 || !isCounted) return [{ count: 1, ...describeTraces(groups, line) }];
  return valid.map((group) => ({ count: parseDecimal(group.qLote), ...describeTraces([group], line) }));
}

/** Where the supplier only filled in something, the line gets a number that says so. */
function describeTraces(
  groups: readonly RastroGroup[],
  { lineNumber, quantity, accessKey, issued }: LineOfFile,
) {
  const isPlaceholder = (group: RastroGroup) => isPlaceholderRastro(group, issued, quantity);
  const valid = groups.filter((group) => !isPlaceholder(group));
  const isMadeUp = groups.length > 0 && valid.length === 0;
  const syntheticLot = isMadeUp ? buildPlaceholderLotNumber(accessKey, lineNumber) : '';
  const taken = isMadeUp ? groups : valid;
  const lots = isMadeUp ? [syntheticLot] : taken.map(({ nLote }) => nLote).filter(Boolean);
  const manufactured = datesOf(taken, 'dFab');
  const expiring = datesOf(taken, 'dVal');
  return {
    remark: describeLots(lots, syntheticLot),
    fields: {
      lotNumber: lots.join(' / '),
      manufacturingDate: isMadeUp ? '' : (manufactured[0] ?? ''),
      expiryDate: isMadeUp ? '' : (expiring[0] ?? ''),
      requiresLotTracking: groups.length > 0,
      // One that can't be read is asked for: the goods would never expire.
      requiresExpiryTracking: taken.some(({ dVal }) => dVal !== ''),
      rotationPolicy: rotationOf(groups, expiring),
    },
    payload: {
      rastroLotNumbers: lots,
      rastroLotQuantities: taken.map(({ qLote }) => qLote).filter(Boolean),
      rastroMfgDates: manufactured,
      rastroExpiryDates: expiring,
      rastroPayload: groups,
      rastroPayloadClassified: groups.map((group) => ({ ...group, isPlaceholder: isPlaceholder(group) })),
      rastroIsPlaceholder: isMadeUp,
      rastroPlaceholderRastroCount: groups.length - valid.length,
      rastroSyntheticBatchNumber: syntheticLot,
    },
  };
}

/** Whether the supplier's system filled the lot in because the file needs one: nothing in it, or dates long past. */
export function isPlaceholderRastro(
  { qLote, dVal, dFab }: Pick<RastroGroup, 'qLote' | 'dVal' | 'dFab'>,
  issued: string,
  quantity: number,
): boolean {
  if (parseDecimal(qLote) <= 0 && quantity > 0) return true;
  const issuedAt = Date.parse(issued);
  // Compared with what is no date, neither is earlier.
  return timeOf(dVal) < issuedAt || issuedAt - timeOf(dFab) > TEN_YEARS_MS;
}

/** "SEM-LOTE-NFE-84420915-IT026" */
export function buildPlaceholderLotNumber(accessKey: string, lineNumber: number): string {
  const digits = digitsOnly(accessKey).slice(-8) || 'UNKNOWN';
  return `SEM-LOTE-NFE-${digits}-IT${String(lineNumber).padStart(3, '0')}`;
}

function readGroup(group: XmlElement): RastroGroup {
  const read = (name: string) => readText(group, name);
  return {
    nLote: read('nLote'),
    qLote: read('qLote'),
    dFab: read('dFab'),
    dVal: read('dVal'),
    cAgreg: read('cAgreg'),
  };
}

function datesOf(groups: readonly RastroGroup[], field: 'dFab' | 'dVal'): string[] {
  return groups
    .map((group) => group[field].slice(0, 10))
    .filter(isCalendarDate)
    .sort();
}

function rotationOf(
  groups: readonly RastroGroup[],
  expiring: readonly string[],
): PurchaseDocumentItem['rotationPolicy'] {
  if (expiring.length > 0) return 'FEFO';
  return groups.length > 0 ? 'FIFO' : 'NAO_APLICAVEL';
}

function describeLots(lots: readonly string[], syntheticLot: string): string {
  if (syntheticLot) return ` [lote sintético: ${syntheticLot} — identificar manualmente]`;
  return lots.length > 1 ? ` [${lots.length} lotes: ${lots.join(', ')}]` : '';
}

function timeOf(date: string): number {
  return beginsWithDate(date) ? Date.parse(date) : Number.NaN;
}
