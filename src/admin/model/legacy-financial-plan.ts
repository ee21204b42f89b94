/*
 * Reads a financial plan from the text of a file and checks it before a bill can be built from it.
 * Entries are read in order, and the first broken rule throws a refusal, which `readToFirstFault`
 * turns into a reason in place of the plan; other errors pass through. Within an entry the amounts
 * are checked before the installments, since these must add up to them. The summary is worked out
 * only from a plan that has passed.
 */
import { sumMoney, toCents } from '@/lib/money.ts';
import { refuse } from '@/lib/refusal.ts';
import { nonBlankOrAbsent, parseJson, presentFields } from '@/lib/stored-values.ts';
import { isFiniteNumber, isOneOf, isPlainObject } from '@/lib/values.ts';
import {
  type PlanReading,
  readPlanFile,
  readToFirstFault,
  requireRecord,
  requireText,
} from './legacy-plan-file.ts';

/** What clients owed, or had paid, for visits that were imported from the clinic's earlier system. */
export interface LegacyFinancialPlan {
  /**
   * Joined with the encounter's id it forms the charge's `idempotencyKey`.
   */
  planId: string;
  entries: LegacyReceivable[];
}

export interface LegacyReceivable {
  encounterId: string;
  encounterNumber: string;
  clientId: string;
  clientName: string;
  /**
   * What is left after the discount: a total of 80 with a discount of 20 gives the charge a gross
   * amount of 100.
   */
  totalAmount: number;
  /**
   * At most the total; equal to it when the status is paid, and zero when it is open.
   */
  paidAmount: number;
  status: 'paid' | 'partial' | 'open';
  dueAt: string;
  /** Known whenever something was paid. */
  paidAt?: string;
  /**
   * Also stands for the paid installments that name no method of their own.
   */
  paymentMethod?: string;
  discountAmount?: number;
  notes?: string;
  /**
   * Either absent or a list with at least one member, whose amounts add up to the total.
   */
  installments?: LegacyInstallment[];
}

export interface LegacyInstallment {
  amount: number;
  dueAt: string;
  paid: boolean;
  /**
   * Required once the installment is paid.
   */
  paidAt?: string;
  method?: string;
}

export interface LegacyFinancialPlanSummary {
  planId: string;
  entries: number;
  totalAmount: number;
  totalPaid: number;
  paid: number;
  partial: number;
  open: number;
  /**
   * Entries with more than one installment; a list of one counts as a plain bill.
   */
  installmentPlans: number;
  plannedInstallments: number;
}

export interface LegacyFinancialEntryResult {
  encounterId: string;
  encounterNumber: string;
  action: 'create' | 'update' | 'skipped_already_valid' | 'error';
  chargeId?: string;
  amount: number;
  reason?: string;
}

export interface LegacyFinancialPlanResult {
  dryRun: boolean;
  created: number;
  updated: number;
  skipped: number;
  errors: number;
  /** Of what was created and updated. */
  totalApplied: number;
  entries: LegacyFinancialEntryResult[];
}

/** Any other file is taken for a repair plan, whose reading says what is wrong with it. */
export function isLegacyFinancialPlanText(text: string): boolean {
  // Text that is no JSON gives false here rather than an error. An empty list of entries still
  // counts as a financial plan, and is refused only when the plan is read.
  const file = parseJson(text);
  return isPlainObject(file) && Array.isArray(file['entries']);
}

export function validateLegacyFinancialPlan(
  text: string,
): PlanReading<LegacyFinancialPlan, LegacyFinancialPlanSummary> {
  return readToFirstFault(() => readFinancialPlan(text), summarize);
}

function readFinancialPlan(text: string): LegacyFinancialPlan {
  const file = readPlanFile(
    text,
    'O arquivo não é um JSON válido.',
    'O arquivo não contém um plano financeiro.',
  );
  const planId = requireText(file['planId'], 'O plano não tem "planId".');
  const { entries } = file;
  if (!Array.isArray(entries) || entries.length === 0) refuse('O plano não tem nenhum título para aplicar.');
  // Labels count from 1, as the reader of the message would.
  return { planId, entries: entries.map((entry, index) => readReceivable(entry, `Título ${index + 1}`)) };
}

function readReceivable(value: unknown, label: string): LegacyReceivable {
  const entry = requireRecord(value, `${label}: formato inválido.`);
  const text = (name: string) => requireText(entry[name], `${label}: sem "${name}".`);
  const [encounterId, clientId, clientName] = [text('encounterId'), text('clientId'), text('clientName')];
  const { totalAmount, paidAmount, status, dueAt, paidAt } = entry;
  // Checked in cents as well, because 0.001 is above zero and yet rounds to nothing.
  if (!isAmount(totalAmount) || toCents(totalAmount) <= 0)
    refuse(`${label}: "totalAmount" ausente ou não positivo.`);
  if (!isAmount(paidAmount)) refuse(`${label}: "paidAmount" inválido.`);
  if (!isOneOf(['paid', 'partial', 'open'], status))
    refuse(`${label}: "status" deve ser paid, partial ou open.`);
  if (!isIsoDate(dueAt)) refuse(`${label}: "dueAt" ausente ou fora do formato ISO.`);
  // From here on whole cents are compared, as decimal sums can be off by a tiny fraction.
  const [totalCents, paidCents] = [toCents(totalAmount), toCents(paidAmount)];
  if (paidCents > totalCents)
    refuse(`${label}: recebido (${inReais(paidAmount)}) maior que o total (${inReais(totalAmount)}).`);
  if (status === 'paid' && paidCents !== totalCents)
    refuse(`${label}: marcado como pago mas o recebido não fecha com o total.`);
  if (status === 'open' && paidCents !== 0) refuse(`${label}: marcado em aberto mas tem valor recebido.`);
  // The payment built from this entry is dated by it, so money received needs a date. With nothing
  // received, the date may be missing.
  if (paidCents > 0 && !isIsoDate(paidAt)) refuse(`${label}: tem valor recebido mas não tem "paidAt".`);
  const installments = readInstallments(entry['installments'], label, { totalAmount, paidAmount });
  // Built member by member, so that anything else in the file's entry is left behind. Optional
  // members without a usable value are left out instead of being refused.
  return {
    encounterId,
    encounterNumber: nonBlankOrAbsent(entry['encounterNumber']) ?? '',
    clientId,
    clientName,
    totalAmount,
    paidAmount,
    status,
    dueAt,
    ...presentFields({
      paidAt: nonBlankOrAbsent(paidAt),
      paymentMethod: nonBlankOrAbsent(entry['paymentMethod']),
      discountAmount: isFiniteNumber(entry['discountAmount']) ? entry['discountAmount'] : undefined,
      notes: nonBlankOrAbsent(entry['notes']),
      installments,
    }),
  };
}

function readInstallments(
  value: unknown,
  label: string,
  { totalAmount, paidAmount }: Pick<LegacyReceivable, 'totalAmount' | 'paidAmount'>,
): LegacyInstallment[] | undefined {
  // No list means a bill with a single due date. An empty list is a fault, not the same as none.
  if (value === undefined || value === null) return undefined;
  if (!Array.isArray(value) || value.length === 0)
    refuse(`${label}: "installments" existe mas não é uma lista de parcelas.`);
  const installments = value.map((each, index) => readInstallment(each, `${label}, parcela ${index + 1}`));
  const sum = sumAmounts(installments);
  // Three installments of 33.33 make 99.99 and are refused for a total of 100.00; the last has to
  // be 33.34.
  if (toCents(sum) !== toCents(totalAmount))
    refuse(`${label}: as parcelas somam ${inReais(sum)} e o título é ${inReais(totalAmount)}.`);
  const received = sumAmounts(installments.filter(({ paid }) => paid));
  // An installment in a list is received whole or not at all. With two of 50, a paid amount of 30
  // matches no choice of flags and is refused.
  if (toCents(received) !== toCents(paidAmount))
    refuse(
      `${label}: as parcelas recebidas somam ${inReais(received)} e o título registra ${inReais(paidAmount)} recebidos.`,
    );
  return installments;
}

function readInstallment(value: unknown, label: string): LegacyInstallment {
  const installment = requireRecord(value, `${label}: formato inválido.`);
  const { amount, dueAt, paid, paidAt } = installment;
  if (!isAmount(amount) || toCents(amount) <= 0) refuse(`${label}: valor ausente ou não positivo.`);
  if (!isIsoDate(dueAt)) refuse(`${label}: "dueAt" ausente ou fora do formato ISO.`);
  // A missing flag or the text "true" is refused, since guessing wrong would change what the
  // client owes.
  if (typeof paid !== 'boolean') refuse(`${label}: "paid" deve dizer se a parcela foi recebida.`);
  if (paid && !isIsoDate(paidAt)) refuse(`${label}: marcada como recebida mas não tem "paidAt".`);
  const method = nonBlankOrAbsent(installment['method']);
  return { amount, dueAt, paid, ...presentFields({ paidAt: nonBlankOrAbsent(paidAt), method }) };
}

function summarize({ planId, entries }: LegacyFinancialPlan): LegacyFinancialPlanSummary {
  const count = (status: LegacyReceivable['status']) =>
    entries.filter((entry) => entry.status === status).length;
  // An entry without a list counts as one installment, just as the bill will have one.
  const installments = entries.map((entry) => entry.installments?.length ?? 1);
  return {
    planId,
    entries: entries.length,
    totalAmount: sumMoney(entries.map(({ totalAmount }) => totalAmount)),
    totalPaid: sumMoney(entries.map(({ paidAmount }) => paidAmount)),
    paid: count('paid'),
    partial: count('partial'),
    open: count('open'),
    installmentPlans: installments.filter((number) => number > 1).length,
    plannedInstallments: installments.reduce((sum, number) => sum + number, 0),
  };
}

function sumAmounts(parts: readonly { readonly amount: number }[]): number {
  return sumMoney(parts.map(({ amount }) => amount));
}

/**
 * Zero passes, as an open entry has received nothing. Totals and installments, which must be
 * positive, add their own check in cents.
 */
function isAmount(value: unknown): value is number {
  return isFiniteNumber(value) && value >= 0;
}

/**
 * Only the beginning is matched, so a time may follow the day.
 */
function isIsoDate(value: unknown): value is string {
  return typeof value === 'string' && /^\d{4}-\d{2}-\d{2}/.test(value);
}

function inReais(amount: number): string {
  return `R$ ${amount.toFixed(2)}`;
}
