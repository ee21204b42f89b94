/*
 * Turns a charge with its payments into the HTML page of a receipt. `buildChargeReceiptHtml` picks
 * the reference, has one helper build each section and hands the result to `buildOfficePage`
 * together with the styles. The sums and the status come from `detail.row`, and the history from
 * the payments themselves, so both must describe the same state of the charge. The class names in
 * the markup and the selectors in `RECEIPT_STYLES` have to change together.
 */
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { formatDueDay } from '@/finance/model/installment-texts.ts';
import { describePaymentNotes, type ReceivableDetail } from '@/finance/model/receivable-detail.ts';
import { RECEIVABLE_STATUS_LABELS } from '@/finance/model/receivable-labels.ts';
import { listEffectivePayments } from '@/finance/model/receivable-rules.ts';
import type { Payment } from '@/finance/model/receivables.ts';
import { showCrmv, type User } from '@/identity/model/user.ts';
import { formatCurrencyBRL, formatDateBR, formatDateTimeBR, MISSING_VALUE } from '@/lib/formats.ts';
import { html, type Markup } from '@/lib/markup.ts';
import { roundMoney } from '@/lib/money.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { imageAddressOf } from '@/lib/stored-image.ts';
import { markProvisionalNumber } from './document-names.ts';
import { buildOfficePage } from './office-page.ts';

/** Whoever signs for the visit. */
export type ResponsibleVeterinarian = Pick<User, 'fullName' | 'crmv' | 'signature'>;

export interface ChargeReceipt {
  detail: ReceivableDetail;
  /** False while another device may give the visit's number to another client. */
  isNumberConfirmed: boolean;
  company: CompanyProfile;
  /** The user who prints, and signs where no veterinarian does. */
  issuerName: string;
  /**
   * Null, or a veterinarian with a blank name, leaves the signature to `issuerName`.
   */
  veterinarian: ResponsibleVeterinarian | null;
  /** What the client paid above the charge. */
  creditAmount: number;
}

/** Headings and receipts write the ways of payment with capitals, unlike the screens. */
const METHOD_WORDS: Readonly<Record<string, string>> = {
  pix: 'PIX',
  cash: 'Dinheiro',
  credit_card: 'Cartão de Crédito',
  debit_card: 'Cartão de Débito',
  bank_transfer: 'Transferência Bancária',
  check: 'Cheque',
  client_credit: 'Haver do cliente',
  other: 'Outro',
};

/**
 * `now` is read once, so the time in the heading and the one in the footer line are the same; a
 * caller can pass a fixed one.
 */
export function buildChargeReceiptHtml(receipt: ChargeReceipt, now = new Date().toISOString()): string {
  const { detail, company, isNumberConfirmed } = receipt;
  const batchNumber = detail.batch?.batchClose.batchNumber.trim();
  // A missing batch and a blank batch number both fall back to the visit's number. Only that one
  // can be marked as provisional: an unconfirmed "ATD-7" reads "ATD-7 (provisório)", while a batch
  // number is printed as it is.
  const [kind, reference] = batchNumber
    ? ['Lote', `Fechamento em lote Nº ${batchNumber}`]
    : ['Atendimento', markProvisionalNumber(detail.row.encounterNumber, isNumberConfirmed)];
  // The stamp uses the raw status as its CSS class and `statusWord` as its text. `paid` and
  // `partial` have colours of their own; other statuses keep the basic one of `.stamp`.
  return buildOfficePage({
    company,
    title: `Recibo — ${reference} · ${detail.row.clientName}`,
    heading: 'Recibo de Cobrança',
    facts: [`${kind}: ${reference}`, `Emitido: ${formatDateTimeBR(now)}`],
    body: html`${buildChargeSection(detail)}
${buildHistorySection(listEffectivePayments(detail.payments))}
${buildSummary(receipt)}
<p class="stamp ${detail.row.status}">${statusWord(detail)}</p>
${buildSignature(receipt)}`,
    made: `Documento gerado em ${formatDateTimeBR(now)}`,
    styles: RECEIPT_STYLES,
  });
}

/**
 * A cancelled charge is printed with the word for a pending one. The stamp and the "Situação" line
 * both ask here, so they show the same word.
 */
function statusWord({ row }: ReceivableDetail): string {
  return row.status === 'cancelled' ? RECEIVABLE_STATUS_LABELS.pending : RECEIVABLE_STATUS_LABELS[row.status];
}

/**
 * The line for notes is left out when the charge has none, rather than printed empty.
 */
function buildChargeSection(detail: ReceivableDetail): Markup {
  const { row, charge } = detail;
  const facts = [
    ['Cliente', row.clientName],
    ['Vencimento', formatDueDay(row.dueAt)],
    ['Valor Total', formatCurrencyBRL(row.totalAmount)],
    ['Situação', statusWord(detail)],
    ...(charge.notes ? [['Observações', charge.notes]] : []),
  ];
  return html`<section><h3>Dados da Cobrança</h3>
<dl>${facts.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`)}</dl></section>`;
}

/** Neither what was taken back nor its reversal: the lines add up to what was received. */
function buildHistorySection(payments: readonly Payment[]): Markup {
  // `toSorted` leaves the caller's array as it was. The times are compared as text, which gives
  // their order as long as they are written with the year first, such as "2026-03-05".
  const byTime = payments.toSorted((a, b) => compareCodeUnits(a.receivedAt, b.receivedAt));
  // A method that has no entry in `METHOD_WORDS` is printed under its stored name, so that the
  // payment still appears.
  const rows = byTime.map(
    ({ receivedAt, method, amount, notes }) => html`<tr>
<td>${formatDateBR(receivedAt)}</td><td>${METHOD_WORDS[method] ?? method}</td>
<td class="amount">${formatCurrencyBRL(amount)}</td><td>${describePaymentNotes({ notes }) || MISSING_VALUE}</td></tr>`,
  );
  return html`<section><h3>Histórico de Pagamentos</h3>
<table><thead><tr><th>Data</th><th>Forma</th><th class="amount">Valor</th><th>Observação</th></tr></thead>
<tbody>${
    rows.length > 0 ? rows : html`<tr><td colspan="4" class="none">Nenhum pagamento registrado</td></tr>`
  }</tbody></table></section>`;
}

/**
 * `creditAmount` is added to what was received but doesn't enter the balance. A client who hands
 * over 120 for a charge of 100 has 100 in `paidAmount` and 20 as credit: the lines read 100
 * charged, 120 received and 20 credit, with no line for a debt.
 */
function buildSummary({ detail, creditAmount }: ChargeReceipt): Markup {
  const { totalAmount, paidAmount } = detail.row;
  // Subtracting decimal numbers leaves tiny remainders: 0.3 - 0.1 gives 0.19999999999999998.
  // Unrounded, such a remainder above zero could print a debt of 0,00.
  const due = roundMoney(totalAmount - paidAmount);
  // The first entry of each line is the CSS class of its row. Lines for credit and debt exist only
  // above zero, so a settled charge shows just the total and what was received.
  const lines = [
    ['total', 'Total cobrado', totalAmount],
    ['received', 'Total recebido', paidAmount + creditAmount],
    ...(creditAmount > 0 ? [['credit', 'Haver gerado (crédito ao cliente)', creditAmount]] : []),
    ...(due > 0 ? [['due', 'Saldo devedor', due]] : []),
  ] as const;
  return html`<table class="summary">${lines.map(
    ([name, label, amount]) =>
      html`<tr class="${name}"><th>${label}</th><td>${formatCurrencyBRL(amount)}</td></tr>`,
  )}</table>`;
}

/**
 * Name, caption and image are all chosen by the same test, so that the image of a veterinarian's
 * signature never stands above the issuer's name.
 */
function buildSignature({ veterinarian, issuerName }: ChargeReceipt): Markup {
  const registration = showCrmv(veterinarian?.crmv);
  // A name made of spaces counts as no veterinarian; otherwise the line would be printed without a
  // name.
  const isVeterinarian = veterinarian !== null && veterinarian.fullName.trim() !== '';
  const signature = isVeterinarian && imageAddressOf(veterinarian.signature);
  const name = isVeterinarian ? veterinarian.fullName : issuerName || 'Responsável Financeiro';
  // Without a registration to show, the caption is just "Médico Veterinário", with no separator in
  // front.
  const caption = isVeterinarian
    ? [registration, 'Médico Veterinário'].filter(Boolean).join(' · ')
    : 'Responsável Financeiro';
  // The box stays when there is no image: its fixed height and lower border leave a line to sign
  // by hand.
  return html`<div class="signature">
<div>${signature && html`<img src="${signature}" alt="Assinatura">`}</div>
<p><strong>${name}</strong></p><p>${caption}</p></div>`;
}

/**
 * A constant below the functions that use it works because it is read when a receipt is built,
 * after the module has loaded. `print-color-adjust` asks the browser to keep the colours on paper.
 */
const RECEIPT_STYLES = `
@page { size: A4; margin: 1.5cm 2cm; }
* { box-sizing: border-box; print-color-adjust: exact; -webkit-print-color-adjust: exact; }
body { max-width: 720px; margin: 0 auto; color: #1d2939; font: 11pt 'Segoe UI', Arial, sans-serif; }
h1, h2, h3, p, dl, dd { margin: 0; }
header { display: flex; justify-content: space-between; gap: 24px; padding: 16px 0 12px; border-bottom: 2px solid #0f8a5f; }
header p, footer { color: #475467; font-size: 9pt; }
h1 { font-size: 15pt; }
h2 { color: #0f8a5f; font-size: 12pt; text-transform: uppercase; }
.logo { display: block; max-height: 80px; max-width: 260px; margin-bottom: 6px; }
.document { text-align: right; }
section { margin-top: 20px; }
h3, dt, thead th { color: #475467; font-size: 9pt; font-weight: 600; text-transform: uppercase; }
dl { display: grid; grid-template-columns: 1fr 1fr; gap: 8px 24px; margin-top: 8px; }
table { width: 100%; margin-top: 8px; border-collapse: collapse; }
th, td { padding: 6px 8px; border-bottom: 1px solid #eaecf0; text-align: left; vertical-align: top; }
.amount, .summary td { text-align: right; white-space: nowrap; }
td.amount { color: #067647; font-weight: 700; }
.none { color: #667085; font-style: italic; text-align: center; }
.summary { width: auto; min-width: 300px; margin: 20px 0 0 auto; }
.summary th { font-weight: 400; }
.total > * { border-top: 2px solid #0f8a5f; font-size: 13pt; font-weight: 700; }
.received { color: #067647; }
.credit { color: #1d4ed8; }
.due { color: #b42318; }
.stamp { width: max-content; margin: 28px auto 0; padding: 6px 22px; border: 3px solid; border-radius: 6px; color: #b54708; font-size: 16pt; font-weight: 700; text-transform: uppercase; transform: rotate(-5deg); opacity: 0.75; }
.stamp.paid { color: #067647; }
.stamp.partial { color: #175cd3; }
.signature { margin-top: 48px; padding-top: 12px; border-top: 1px dashed #d0d5dd; text-align: center; break-inside: avoid; }
.signature > div { display: flex; align-items: flex-end; justify-content: center; width: 300px; height: 84px; margin: 0 auto 6px; border-bottom: 1px solid #1d2939; }
.signature img { max-width: 300px; max-height: 82px; }
footer { margin-top: 28px; text-align: center; }
`;
