/*
 * Works out what a visit costs and what has been paid, and prints it as a table, followed by the
 * shares when several owners split the bill. Two sources meet here: the lines as they stand now
 * and the snapshot taken at billing. The lines give the subtotal, while the snapshot, once it
 * holds an amount, decides the total; travel, discount and unbilled amount are then fitted so that
 * the rows lead to that total.
 */
import { computeEncounterTotals, sumLineTotals } from '@/encounters/domain/model/amounts.ts';
import { findUnbilledAmount, SMALLEST_UNBILLED_AMOUNT } from '@/encounters/domain/model/batch-amounts.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import type { OwnerSplitEntry } from '@/finance/model/charge.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { html, type Markup } from '@/lib/markup.ts';
import { fromCents, sumMoney, toCents } from '@/lib/money.ts';
import { numberOr } from '@/lib/stored-values.ts';
import { roundTo } from '@/lib/values.ts';

interface FinancialSummary {
  subtotal: number;
  discount: number;
  travel: number;
  /** Of the lines above it. */
  unbilled: number;
  total: number;
  receivedNow: number;
  receivedLater: number;
  open: number;
  batchDiscount: number;
  settlementDiscount: number;
  settlementInterest: number;
}

export function buildFinancialSummarySection(
  encounter: Encounter,
  items: readonly EncounterItem[],
  kmRate = 0,
): Markup | null {
  const { discountType, discountAmount, financialSnapshot } = encounter;
  const summary = summarize(encounter, items, kmRate);
  if (!summary) return null;
  const { subtotal, discount, travel, unbilled, total, receivedNow, receivedLater, open } = summary;
  const { batchDiscount, settlementDiscount, settlementInterest } = summary;
  // The label shows the percentage as entered, while the row itself shows the money it came to.
  const discountLabel = discountType === 'percent' ? `Desconto (${discountAmount}%)` : 'Desconto (R$)';
  // Subtotal and total are printed in any case; a row between them appears only with an amount
  // above zero.
  return html`<section class="print-section">
<h2>Resumo Financeiro</h2>
<table class="print-financial-table"><tbody>
${amountRow('Subtotal', subtotal)}
${discount > 0 && discountRow(discountLabel, discount)}
${travel > 0 && amountRow('Deslocamento', travel)}
${unbilled > 0 && discountRow('Ainda sem cobrança', unbilled)}
${receivedNow > 0 && amountRow('Recebido no ato', receivedNow)}
${receivedLater > 0 && amountRow('Recebido depois', receivedLater)}
${batchDiscount > 0 && discountRow('Desconto do lote', batchDiscount)}
${settlementDiscount > 0 && discountRow('Desconto na baixa', settlementDiscount)}
${settlementInterest > 0 && amountRow('Juros na baixa', settlementInterest)}
${open > 0 && amountRow('Saldo em aberto', open)}
<tr class="print-total-row"><th>Total</th><td class="print-num">${formatCurrencyBRL(total)}</td></tr>
</tbody></table>
${buildOwnerSplitBlock(financialSnapshot?.ownerSplit ?? [])}
</section>`;
}

/** Null when there is nothing to pay for. */
function summarize(
  encounter: Encounter,
  items: readonly EncounterItem[],
  kmRate: number,
): FinancialSummary | null {
  const { discountType, discountAmount, financialSnapshot: billed } = encounter;
  const itemsTotal = sumLineTotals(items.map(({ totalPrice }) => numberOr(totalPrice, 0)));
  const billedTotal = numberOr(billed?.totalAmount, 0);
  // When the lines add up to nothing, the billed total stands in as subtotal, so that an old bill
  // still prints.
  const subtotal = itemsTotal > 0 ? itemsTotal : billedTotal;
  if (subtotal === 0 && billedTotal === 0) return null;
  // The visit's own rate goes first; a missing one or 0 gives way to the rate passed in.
  const rate = encounter.kmRateApplied || kmRate;
  const { discountApplied: discount, kmCharge } = computeEncounterTotals(
    subtotal,
    discountAmount,
    discountType,
    encounter.kmRidden,
    rate,
  );
  // A discount larger than the subtotal brings the goods down to 0, not below.
  const goods = Math.max(0, subtotal - discount);
  // A colleague went on adding lines while the visit was closed: the paper would ask for less than it lists, or name
  // fewer kilometres.
  const unbilled = Math.max(0, findUnbilledAmount(encounter, items));
  // Once billed, the rate may have changed: whatever the goods don't explain was the road.
  const travelBilled = encounter.kmRidden > 0 ? roundTo(Math.max(0, billedTotal + unbilled - goods), 2) : 0;
  // With a snapshot, travel is the remainder. Take lines of 230, of which 30 are unbilled, no
  // discount and a bill of 250: 250 + 30 − 230 = 50 of travel. Left out of the sum, the unbilled
  // 30 would shrink it to 20. Without a snapshot, the charge computed from kilometres and rate
  // applies.
  const travel = billed ? travelBilled : kmCharge;
  const total = billedTotal > 0 ? billedTotal : roundTo(goods + travel, 2);
  // What the rows have over the total. With a subtotal of 10.01, a discount of 5.01 and a bill of
  // 5.01, the goods are 5.00 and this is −0.01; added to the discount it gives 5.00, and 10.01 −
  // 5.00 matches the bill. From SMALLEST_UNBILLED_AMOUNT upwards the discount is left alone, since
  // such a gap can come from unbilled lines.
  const odd = sumMoney([goods, travel, -total]);
  return {
    subtotal,
    // Earlier versions rounded half a cent the other way: the paper has to add up to its bill.
    discount: discount > 0 && Math.abs(odd) < SMALLEST_UNBILLED_AMOUNT ? sumMoney([discount, odd]) : discount,
    travel,
    unbilled,
    total,
    receivedNow: numberOr(billed?.amountReceivedNow, 0),
    receivedLater: billed?.amountReceivedLater ?? 0,
    open: numberOr(billed?.openAmount, 0),
    batchDiscount: billed?.batchDiscount ?? 0,
    settlementDiscount: billed?.settlementDiscount ?? 0,
    settlementInterest: billed?.settlementInterest ?? 0,
  };
}

function amountRow(label: string, amount: number): Markup {
  return html`<tr><th>${label}</th><td class="print-num">${formatCurrencyBRL(amount)}</td></tr>`;
}

/**
 * The minus sign is written here, so amounts must be passed in as positive numbers.
 */
function discountRow(label: string, amount: number): Markup {
  return html`<tr><th class="print-discount">${label}</th><td class="print-num print-discount">− ${formatCurrencyBRL(amount)}</td></tr>`;
}

function buildOwnerSplitBlock(owners: readonly OwnerSplitEntry[]): Markup | null {
  // A single owner pays the whole bill, which the table above already shows.
  if (owners.length < 2) return null;
  return html`<div class="print-owner-split">
<h3>Cobrança Dividida por Dono</h3>
<table class="print-items-table">
<thead><tr><th>Dono / Responsável</th><th class="print-num">Valor da nota</th><th>Situação</th></tr></thead>
<tbody>${owners.map(
    (owner) =>
      html`<tr><td>${owner.clientName || owner.clientId}</td><td class="print-num">${formatCurrencyBRL(owner.amount)}</td><td>${describeShare(owner)}</td></tr>`,
  )}</tbody>
</table>
<p class="print-muted">Cada dono recebe um título próprio no contas a receber e paga a sua parte.</p>
</div>`;
}

/**
 * The comparison runs in whole cents, because decimal fractions can leave a tiny rest that would
 * keep a paid share open. Of 100 with 40 paid, 6000 cents remain and the share reads "Parcial"
 * with 60 open. Paying too much counts as 0 open, hence "Quitado".
 */
function describeShare({ amount, paidAmount }: OwnerSplitEntry): string {
  const openCents = Math.max(0, toCents(amount) - toCents(paidAmount));
  if (openCents === 0 && amount > 0) return 'Quitado';
  return paidAmount > 0 ? `Parcial · em aberto ${formatCurrencyBRL(fromCents(openCents))}` : 'Em aberto';
}
