/*
 * Lays the management report out as a printable HTML page. buildBillingPrintHtml puts the sections
 * together and leaves the frame around them to buildOfficePage. The tables go through buildTable,
 * which takes cells already formatted, while the totals are a grid of their own. Revenue by type
 * comes from the same list as in the spreadsheet, so both name the same types. Texts from records
 * reach the page through the html template, which escapes them.
 */
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { formatCount, formatCurrencyBRL, MISSING_VALUE } from '@/lib/formats.ts';
import { html, type Markup } from '@/lib/markup.ts';
import { buildOfficePage } from '@/printing/model/office-page.ts';
import { listRevenueByType } from './billing-csv.ts';
import { CASH_SOURCE_LABELS, nameMethod } from './cash-book.ts';
import type { DayRange } from './day-keys.ts';
import { formatDay, formatMoment, formatPercent, formatPeriod } from './figure-texts.ts';
import { BASIS_LABELS, ITEM_TYPE_LABELS, type ManagementReport } from './report.ts';

/**
 * Names the document with its period; the heading printed on the page is shorter, as the period
 * stands among the facts there.
 */
export function titleBillingDocument(period: DayRange): string {
  return `Relatório de Faturamento — ${formatPeriod(period, 'a')}`;
}

/** The report for the accountant on paper, whole whatever the screen shows of it. It opens the print dialogue itself. */
export function buildBillingPrintHtml(
  report: ManagementReport,
  company: CompanyProfile,
  exportedAt = new Date().toISOString(),
): string {
  const { period, consistencyNotes } = report;
  // Formatted once, so that the facts and the closing line give the same moment.
  const printedAt = formatMoment(exportedAt);
  return buildOfficePage({
    company,
    title: titleBillingDocument(period),
    heading: 'Relatório de Faturamento',
    facts: [
      `Período: ${formatPeriod(period, 'a')}`,
      `Regime: ${BASIS_LABELS[period.basis]}`,
      `Gerado em ${printedAt}`,
    ],
    body: html`${buildTotals(report)}
${buildRevenueByType(report)}
${buildCashBookSummary(report)}
${buildCashBookEntries(report)}
${buildItems(report)}
${
  consistencyNotes.length > 0 &&
  html`<section><h3>Observações de consistência</h3>
<ul>${consistencyNotes.map((note) => html`<li>${note}</li>`)}</ul></section>`
}`,
    made: `Relatório gerado em ${printedAt}`,
    styles: BILLING_STYLES,
  });
}

function buildTotals({ summary }: ManagementReport): Markup {
  // Marks an amount only while something is outstanding: 0 gets no class, 0.01 gets warn.
  const warnAbove = (amount: number) => (amount > 0 ? 'warn' : '');
  const figures = [
    ['Receita bruta', formatCurrencyBRL(summary.grossRevenue), ''],
    ['Descontos', formatCurrencyBRL(summary.discountAmount), ''],
    ['Receita líquida', formatCurrencyBRL(summary.netRevenue), 'good'],
    ['Recebido no período', formatCurrencyBRL(summary.receivedAmount), 'good'],
    [
      'Faturado em aberto',
      formatCurrencyBRL(summary.openReceivableAmount),
      warnAbove(summary.openReceivableAmount),
    ],
    ['Sem cobrança', formatCurrencyBRL(summary.unbilledAmount), warnAbove(summary.unbilledAmount)],
    ['Nº de vendas', formatCount(summary.salesCount), ''],
    ['Ticket médio', formatCurrencyBRL(summary.averageTicket), ''],
    ['Lucro bruto', formatCurrencyBRL(summary.grossProfit), ''],
  ];
  return html`<section><h3>Totais do período</h3><dl>${figures.map(
    ([label, value, tone]) => html`<div class="${tone}"><dt>${label}</dt><dd>${value}</dd></div>`,
  )}</dl></section>`;
}

/**
 * A string is escaped when it enters the template; Markup, as from withNote, goes in as it is.
 */
type Cell = string | Markup;

interface PrintedTable {
  title: string;
  /** Figures follow after so many columns of text. */
  texts: number;
  /**
   * Empty for a table without a head. Otherwise there must be as many as cells in a row, and their
   * count is also the width of the line that stands in for missing rows.
   */
  columns: readonly string[];
  rows: readonly (readonly Cell[])[];
  total?: readonly string[];
  /** Stands in a table without rows. */
  empty?: string;
}

function buildTable({ title, texts, columns, rows, total, empty = '' }: PrintedTable): Markup {
  // Shared by rows and foot, so that both align alike: with texts at 1, cell 0 is text and cells 1
  // and 2 are figures, set to the right.
  const toCells = (cells: readonly Cell[]) =>
    cells.map((cell, index) => html`<td class="${index < texts ? '' : 'figure'}">${cell}</td>`);
  // Relies on html writing nothing for false or undefined, which is what the conditions give when
  // there is no head or foot.
  return html`<section><h3>${title}</h3><table>
${
  columns.length > 0 &&
  html`<thead><tr>${columns.map(
    (column, index) => html`<th class="${index < texts ? '' : 'figure'}">${column}</th>`,
  )}</tr></thead>`
}
<tbody>${
    rows.length > 0
      ? rows.map((cells) => html`<tr>${toCells(cells)}</tr>`)
      : html`<tr><td class="none" colspan="${columns.length}">${empty}</td></tr>`
  }</tbody>
${total && html`<tfoot><tr>${toCells(total)}</tr></tfoot>`}
</table></section>`;
}

function buildRevenueByType({ summary }: ManagementReport): Markup {
  // The foot is read from the summary, not added up from the rows above it.
  return buildTable({
    title: 'Receita líquida por tipo',
    texts: 1,
    columns: ['Tipo', 'Receita líquida', 'Lucro'],
    rows: listRevenueByType(summary).map(({ label, revenue, profit }) => [
      label,
      formatCurrencyBRL(revenue),
      formatCurrencyBRL(profit),
    ]),
    total: ['Total', formatCurrencyBRL(summary.netRevenue), formatCurrencyBRL(summary.grossProfit)],
  });
}

function buildCashBookSummary({ cashBook: { summary } }: ManagementReport): Markup {
  // Pairs of name and amount go without a head, hence no columns. The rows are fixed, so the line
  // for an empty table cannot appear.
  return buildTable({
    title: 'Livro Caixa (regime de caixa)',
    texts: 1,
    columns: [],
    rows: [
      ['Saldo inicial', formatCurrencyBRL(summary.openingBalance)],
      ['Entradas', formatCurrencyBRL(summary.totalInflow)],
      ['Saídas', formatCurrencyBRL(summary.totalOutflow)],
      ['Fluxo líquido', formatCurrencyBRL(summary.netCashFlow)],
    ],
    total: ['Saldo final', formatCurrencyBRL(summary.closingBalance)],
  });
}

function buildCashBookEntries({ cashBook: { entries } }: ManagementReport): Markup {
  // The first four columns are text and the last three figures; another text column among them has
  // to raise texts too. The document has no column of its own and stands as a note behind the
  // origin.
  return buildTable({
    title: 'Livro Caixa — lançamentos (recebimentos e baixas do período)',
    texts: 4,
    columns: ['Data', 'Contraparte', 'Origem', 'Forma', 'Entrada', 'Saída', 'Saldo'],
    rows: entries.map((entry) => {
      // The side on which no money moved gets the sign for a missing value, where the spreadsheet
      // leaves the cell empty.
      const amount = formatCurrencyBRL(entry.amount);
      return [
        formatDay(entry.dateKey),
        entry.counterpartyName,
        withNote(CASH_SOURCE_LABELS[entry.sourceType], entry.documentLabel),
        nameMethod(entry),
        entry.direction === 'in' ? amount : MISSING_VALUE,
        entry.direction === 'out' ? amount : MISSING_VALUE,
        formatCurrencyBRL(entry.runningBalance),
      ];
    }),
    empty: 'Nenhum lançamento de caixa no período',
  });
}

function buildItems({ rows, period }: ManagementReport): Markup {
  // Any basis but cash is titled as competence. Unlike the spreadsheet, this table has no cost
  // column and puts the item's code behind its name.
  return buildTable({
    title: `Detalhamento por item (${period.basis === 'cash' ? 'por caixa' : 'por competência'})`,
    texts: 2,
    columns: ['Tipo', 'Item', 'Qtd', 'Receita líquida', 'Lucro', 'Margem'],
    rows: rows.map((row) => [
      ITEM_TYPE_LABELS[row.itemType],
      withNote(row.itemName, row.itemCode),
      formatCount(row.quantity),
      formatCurrencyBRL(row.netRevenue),
      formatCurrencyBRL(row.grossProfit),
      formatPercent(row.marginPercent),
    ]),
    empty: 'Nenhum item lançado no período',
  });
}

function withNote(text: string, note: string): Markup {
  // Without a note the brackets go too: Sutura with SRV-001 gives Sutura (SRV-001), with an empty
  // note just Sutura.
  return html`${text}${note && html` <small>(${note})</small>`}`;
}

/**
 * The classes good, warn, figure and none are written by the functions above, so a rename has to
 * be made on both sides. In print, table-header-group lets a table's head repeat on each page it
 * runs over, while table-row-group makes the foot an ordinary last row, so the total appears once,
 * at the end.
 */
const BILLING_STYLES = `
@page { size: A4; margin: 1.5cm 1.8cm; }
* { box-sizing: border-box; print-color-adjust: exact; -webkit-print-color-adjust: exact; }
body { max-width: 820px; margin: 0 auto; padding: 24px; color: #1d2939; font: 10.5pt 'Segoe UI', Arial, sans-serif; }
h1, h2, h3, p, dl, dd, ul { margin: 0; }
header { display: flex; justify-content: space-between; gap: 24px; padding-bottom: 12px; border-bottom: 2px solid #0f8a5f; }
header p, footer, small { color: #475467; font-size: 9pt; }
small { white-space: nowrap; }
h1 { font-size: 14pt; }
h2 { color: #0f8a5f; font-size: 11pt; text-transform: uppercase; }
.logo { display: block; max-width: 260px; max-height: 80px; margin-bottom: 6px; }
.document { flex: none; text-align: right; }
section { margin-top: 18px; }
h3 { padding-bottom: 4px; border-bottom: 1px solid #d0d5dd; color: #475467; font-size: 9pt; text-transform: uppercase; break-after: avoid; }
dl { display: grid; grid-template-columns: repeat(3, 1fr); gap: 8px; margin-top: 8px; }
dl div { padding: 8px 10px; border: 1px solid #eaecf0; border-radius: 6px; break-inside: avoid; }
dt { color: #475467; font-size: 8.5pt; }
dd { font-size: 12pt; font-weight: 700; }
.good dd { color: #067647; }
.warn dd { color: #b54708; }
table { width: 100%; margin-top: 4px; border-collapse: collapse; }
thead { display: table-header-group; }
tfoot { display: table-row-group; }
tr { break-inside: avoid; }
th, td { padding: 4px 6px; border-bottom: 1px solid #eaecf0; text-align: left; vertical-align: top; }
th { color: #475467; font-size: 8pt; font-weight: 600; text-transform: uppercase; }
.figure { text-align: right; white-space: nowrap; }
tfoot td { border-top: 1px solid #98a2b3; font-weight: 700; }
.none { color: #667085; font-style: italic; text-align: center; }
ul { padding: 6px 0 0 18px; }
footer { margin-top: 24px; text-align: center; }
@media print { body { max-width: none; padding: 0; } }
`;
